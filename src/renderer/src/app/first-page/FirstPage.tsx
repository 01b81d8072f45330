import type { RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import type { LibraryGame } from "@retrovane/shared/library";
import { useCallback, useEffect, useState } from "react";
import { desktop } from "../../desktop.ts";
import { AppBody, AppShell, Toast } from "../../ui-kit/index.ts";
import styles from "./first-page.module.css";
import { findPlatform, GameList } from "./GameList.tsx";
import { PlayScreen } from "./PlayScreen.tsx";
import { TitleBar } from "./TitleBar.tsx";

/** The library as a list and the game that runs, until the real screens take its place. */
export function FirstPage() {
  const [status, setStatus] = useState<RunnerStatusSnapshot | null>(null);
  const [failure, setFailure] = useState<string | null>(null);
  const session = status?.activeSession;

  const attempt = useCallback(async (action: () => Promise<unknown>) => {
    try {
      await action();
    } catch (error) {
      setFailure(describeFailure(error));
    }
  }, []);

  useEffect(() => {
    const unsubscribe = [
      desktop.onRunnerStatusChanged(setStatus),
      desktop.onWindowCloseRequested(() => desktop.closeWindow()),
    ];
    attempt(async () => setStatus(await desktop.getRunnerStatusSnapshot()));
    return () => {
      for (const end of unsubscribe) end();
    };
  }, [attempt]);

  const play = (game: LibraryGame) =>
    attempt(async () => {
      const platform = findPlatform(game);
      if (!platform) return;
      setFailure(null);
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
        {session ? (
          <PlayScreen key={session.sessionId} attempt={attempt} session={session} />
        ) : (
          <GameList attempt={attempt} onPlay={play} />
        )}
      </AppBody>
      <div className={styles.toasts}>
        {status?.phase === "loading" && <Toast title="Loading" message={status.detail} />}
        {failure && (
          <Toast
            tone="danger"
            title="That didn't work"
            message={failure}
            onClose={() => setFailure(null)}
          />
        )}
      </div>
    </AppShell>
  );
}

/** The handler's own sentence, without what the bridge puts in front of it. */
function describeFailure(error: unknown): string {
  const message = error instanceof Error ? error.message : String(error);
  return message.replace(/^Error invoking remote method '[^']*':\s*(Error:\s*)?/, "");
}
