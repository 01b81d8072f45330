/*
 * Switches between the library and the running game according to the runner's active session. The
 * library stays mounted behind a game, while the player exists only as long as its session. The
 * dialogs stand beside both, so hiding the library doesn't hide them.
 */
import { Activity } from "react";
import { useStore } from "zustand";
import { MultiplayerLobbyModal } from "../lobby/MultiplayerLobbyModal.tsx";
import { MultiplayerGamerTagGateModal } from "../netplay/MultiplayerGamerTagGateModal.tsx";
import { selectActiveSession } from "../player/frames/runner-status.ts";
import { PlayerPanel } from "../player/PlayerPanel.tsx";
import { useApplication } from "../root/ApplicationContext.ts";
import { BiosRequiredPrompt, MacCompatibilityPrompt } from "./LaunchPrompts.tsx";
import { LibraryBrowserPanel } from "./LibraryBrowserPanel.tsx";
import { LibraryDropZone } from "./LibraryDropZone.tsx";
import { LibraryGameHoverTooltip } from "./LibraryGameHoverTooltip.tsx";
import { LibrarySidebar } from "./LibrarySidebar.tsx";
import { LibraryTopbar } from "./LibraryTopbar.tsx";
import styles from "./library.module.css";

/** The library, or the game that runs. */
export function DesktopLibrarySurface() {
  const { runnerStatus } = useApplication();
  // A session decides three things at once: it hides the library, shows the player, and removes
  // the tooltip and the Mac prompt. Those two lie outside the Activity, so hiding the library
  // wouldn't take them away.
  const session = useStore(runnerStatus.store, selectActiveSession);
  return (
    <>
      {/* Only hidden while a game runs, so that the library is found again as it was left. */}
      <Activity mode={session ? "hidden" : "visible"}>
        <Library />
      </Activity>
      {session ? <PlayerPanel session={session} /> : <LibraryGameHoverTooltip />}
      {!session && <MacCompatibilityPrompt />}
      <BiosRequiredPrompt />
      <MultiplayerLobbyModal />
      <MultiplayerGamerTagGateModal />
    </>
  );
}

/**
 * The drop zone wraps the bar and both columns, so that files can be dropped on any of them.
 */
function Library() {
  return (
    <LibraryDropZone>
      <LibraryTopbar />
      <div className={styles.columns}>
        <LibrarySidebar />
        <LibraryBrowserPanel />
      </div>
    </LibraryDropZone>
  );
}
