/*
 * Draws the pause menu into the document's body, outside the place where the component is mounted.
 * Visibility is worked out from four stores together, and a session must be active as well, since
 * the menu is drawn from it.
 */
import { useCallback, useState, useSyncExternalStore } from "react";
import { createPortal } from "react-dom";
import { useStore } from "zustand";
import { classNames } from "../../ui-kit/index.ts";
import { selectActiveSession } from "../player/frames/runner-status.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { hasFastGraphics } from "./has-fast-graphics.ts";
import { InGamePauseMenu } from "./InGamePauseMenu.tsx";
import styles from "./pause-menu.module.css";

/** The pause menu over the running game, while there is reason to show it. */
export function DesktopGameplayToolsPortal() {
  const isVisible = useIsPauseMenuVisible();
  // Passed as a function, not called: React runs it for the first render and keeps the answer, so
  // later renders don't create another WebGL context.
  const [isBlurred] = useState(hasFastGraphics);
  const session = useStore(useApplication().runnerStatus.store, selectActiveSession);
  if (!isVisible || !session) return null;
  return createPortal(
    <div className={classNames(styles.scene, isBlurred && styles.blurred)}>
      <InGamePauseMenu session={session} />
    </div>,
    document.body,
  );
}

export function useIsPauseMenuVisible(): boolean {
  const { pauseMenu, pauseMenuActions, room, runnerStatus, session } = useApplication();
  // Joins the four stores into one subscription. The callback must stay the same between renders,
  // or React would unsubscribe and subscribe again each time.
  const subscribe = useCallback(
    (notice: () => void) => {
      const stores = [pauseMenu.store, room.store, runnerStatus.store, session.store];
      const subscriptions = stores.map((store) => store.subscribe(notice));
      return () => {
        for (const end of subscriptions) end();
      };
    },
    [pauseMenu, room, runnerStatus, session],
  );
  return useSyncExternalStore(subscribe, pauseMenuActions.isMenuVisible);
}
