import type { RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import type { LibraryGame } from "@retrovane/shared/library";
import { Activity, useCallback, useEffect, useState } from "react";
import { desktop } from "../../desktop.ts";
import { AppBody, AppShell, Toast } from "../../ui-kit/index.ts";
import { useSmoothWheelScroll } from "../smooth-scroll/useSmoothWheelScroll.ts";
import styles from "./first-page.module.css";
import { findPlatform, GameList } from "./GameList.tsx";
import { PlayScreen } from "./PlayScreen.tsx";
import { TitleBar } from "./TitleBar.tsx";

interface Notice {
  tone: "danger" | "success";
  title: string;
  message?: string;
}

/** Runs an action, and says that it failed or, where it leaves nothing to see, that it is done. */
export type Attempt = (action: () => Promise<unknown>, done?: string) => Promise<void>;

const successNoticeMs = 2200;

/** The library as a list and the game that runs, until the real screens take its place. */
export function FirstPage() {
  useSmoothWheelScroll();
  const [status, setStatus] = useState<RunnerStatusSnapshot | null>(null);
  const [notice, setNotice] = useState<Notice | null>(null);
  const session = status?.activeSession;

  const attempt: Attempt = useCallback(async (action, done) => {
    try {
      await action();
      if (done) setNotice({ tone: "success", title: done });
    } catch (error) {
      setNotice({ tone: "danger", title: "That didn't work", message: describeFailure(error) });
    }
  }, []);

  useEffect(() => {
    if (notice?.tone !== "success") return;
    const timer = setTimeout(() => setNotice(null), successNoticeMs);
    return () => clearTimeout(timer);
  }, [notice]);

  useEffect(() => {
    let last: RunnerStatusSnapshot | null = null;
    const showStatus = (next: RunnerStatusSnapshot) => {
      const isExpected = next.activeSession || next.phase === "ready" || next.phase === "loading";
      if (last?.activeSession && !isExpected) {
        setNotice({ tone: "danger", title: "The game has ended", message: next.detail });
      } else if (next.activeSession && next.phase === "error" && last?.phase !== "error") {
        setNotice({ tone: "danger", title: "The game has a problem", message: next.detail });
      }
      last = next;
      setStatus(next);
    };
    const unsubscribe = [
      desktop.onRunnerStatusChanged(showStatus),
      desktop.onWindowCloseRequested(() => desktop.closeWindow()),
    ];
    attempt(async () => showStatus(await desktop.getRunnerStatusSnapshot()));
    return () => {
      for (const end of unsubscribe) end();
    };
  }, [attempt]);

  const play = (game: LibraryGame) =>
    attempt(async () => {
      const platform = findPlatform(game);
      if (!platform) return;
      setNotice(null);
      await desktop.loadRom({
        coreId: platform.defaultCoreId,
        gameId: game.id,
        platformId: game.systemId,
        source: game.source,
        title: game.title,
      });
    });

  return (
    <AppShell titleBar={<TitleBar />}>
      <AppBody>
        {/* Only hidden while a game runs, so that the list is found again as it was left. */}
        <Activity mode={session ? "hidden" : "visible"}>
          <GameList attempt={attempt} onPlay={play} />
        </Activity>
        {session && <PlayScreen key={session.sessionId} attempt={attempt} session={session} />}
      </AppBody>
      <div className={styles.toasts}>
        {status?.phase === "loading" && <Toast title="Loading" message={status.detail} />}
        {notice && <Toast {...notice} onClose={() => setNotice(null)} />}
      </div>
    </AppShell>
  );
}

/** The handler's own sentence, without what the bridge puts in front of it. */
function describeFailure(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error);
  return message.replace(/^Error invoking remote method '[^']*':\s*(Error:\s*)?/, "");
}
