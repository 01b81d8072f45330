/*
 * Lays the buttons over the game's picture and decides when they are seen. Mouse moves, focus and
 * a new session push a hiding time forward, and a timer clears it once it has passed. Recording or
 * focus inside the panel keeps the buttons visible whatever the timer does. While the pause menu
 * is open the whole panel is inert.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import { Gamepad2 } from "lucide-react";
import { type FocusEvent, useCallback, useEffect, useState } from "react";
import { useStore } from "zustand";
import { classNames, GameStreamSurface } from "../../ui-kit/index.ts";
import { useIsPauseMenuVisible } from "../pause-menu/DesktopGameplayToolsPortal.tsx";
import { useApplication } from "../root/ApplicationContext.ts";
import { GameFrame } from "./GameFrame.tsx";
import { PlayerActions } from "./PlayerActions.tsx";
import styles from "./PlayerPanel.module.css";

const actionsHideDelayMs = 2200;

/** The play screen: the running game, and the buttons that show while the mouse moves. */
export function PlayerPanel({ session }: { session: RunnerActiveSession }) {
  const { clips, runnerStatus } = useApplication();
  const { sessionId, title } = session;
  const isMenuVisible = useIsPauseMenuVisible();
  const isRecording = useStore(clips.store, ({ status }) => status.manualRecordingActive);
  // Comparing the session keeps a frame of another game from being shown here. As the result is a
  // boolean, new frames of the same game don't render the panel again.
  const hasFrame = useStore(
    runnerStatus.store,
    ({ latestFrame }) => latestFrame?.sessionId === sessionId,
  );

  // A time on the clock of performance.now(), or 0 when the time to show the buttons is over.
  const [hideAt, setHideAt] = useState(0);
  const [hasFocus, setHasFocus] = useState(false);
  const showActions = useCallback(() => setHideAt(performance.now() + actionsHideDelayMs), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: shown anew for each game
  useEffect(showActions, [sessionId, showActions]);
  // Each new hiding time cancels the timer before it. A move at 1000 ms sets 3200; another at 2000
  // sets 4200, and only that later timer is left to hide the buttons.
  useEffect(() => {
    if (hideAt === 0) return;
    const timer = setTimeout(() => setHideAt(0), hideAt - performance.now());
    return () => clearTimeout(timer);
  }, [hideAt]);

  const noteFocus = (event: FocusEvent<HTMLElement>) => {
    // On blur, relatedTarget is the element that gets the focus next. Going from one button to
    // another therefore counts as still inside, while null, when nothing in the page takes over,
    // counts as outside.
    setHasFocus(event.type === "focus" || event.currentTarget.contains(event.relatedTarget));
    if (event.type === "focus") showActions();
  };

  return (
    <main
      className={styles.panel}
      aria-label={title}
      inert={isMenuVisible}
      onMouseMove={showActions}
      onFocus={noteFocus}
      onBlur={noteFocus}
    >
      <div
        className={classNames(styles.actions, isRecording && styles.recording)}
        data-visible={hideAt > 0 || isRecording || hasFocus}
      >
        <PlayerActions session={session} />
      </div>
      <GameStreamSurface
        aria-label="Game"
        showBadge={false}
        placeholder={<Gamepad2 size={48} aria-hidden="true" />}
        status="streaming"
      >
        {hasFrame && <GameFrame session={session} />}
      </GameStreamSurface>
    </main>
  );
}
