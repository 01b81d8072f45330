import { useCallback, useSyncExternalStore } from "react";
import { createPortal } from "react-dom";
import { useStore } from "zustand";
import { selectActiveSession } from "../player/frames/runner-status.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { InGamePauseMenu } from "./InGamePauseMenu.tsx";
import styles from "./pause-menu.module.css";

/** The pause menu over the running game, while there is reason to show it. */
export function DesktopGameplayToolsPortal() {
  const isVisible = useIsPauseMenuVisible();
  const session = useStore(useApplication().runnerStatus.store, selectActiveSession);
  if (!isVisible || !session) return null;
  return createPortal(
    <div className={styles.scene}>
      <InGamePauseMenu session={session} />
    </div>,
    document.body,
  );
}

export function useIsPauseMenuVisible(): boolean {
  const { pauseMenu, pauseMenuActions, room, runnerStatus, session } = useApplication();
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
