/*
 * Mounts the dialogs and toasts of the application in one place and decides which of them may
 * exist at the moment. The game settings, the welcome and the update notice are held back while a
 * game runs or is being launched; the others stay mounted and are left to decide for themselves
 * whether they show.
 */
import { useStore } from "zustand";
import { RomSettingsModal } from "../game-settings/index.ts";
import { ClipLibraryModal } from "../media/ClipLibraryModal.tsx";
import { SaveStateLibraryModal } from "../media/SaveStateLibraryModal.tsx";
import { ScreenshotLibraryModal } from "../media/ScreenshotLibraryModal.tsx";
import { selectActiveSession } from "../player/frames/runner-status.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { AutosaveResumeModal } from "../session/AutosaveResumeModal.tsx";
import { CloseProblemModal } from "../session/CloseProblemModal.tsx";
import { AppSettingsModal } from "../settings/AppSettingsModal.tsx";
import { DesktopToastPortal } from "../toasts/DesktopToastPortal.tsx";
import { UpdateNotificationModal } from "../updates/UpdateNotificationModal.tsx";
import { FirstRunModal } from "./FirstRunModal.tsx";

/** What may lie over the library and the game; the later lies above the earlier. */
export function DesktopAppOverlays() {
  const { modals, runnerStatus, session } = useApplication();
  // The selectors reduce to booleans, so a change within a running session doesn't draw this whole
  // tree again.
  const isPlaying = useStore(runnerStatus.store, (state) => Boolean(selectActiveSession(state)));
  const isLaunching = useStore(session.store, (state) => Boolean(state.pendingLaunchGameId));
  // The welcome dialog sets this store, so on a first visit the update notice waits until
  // activeModalId is undefined again.
  const hasModal = useStore(modals.store, ({ activeModalId }) => Boolean(activeModalId));
  const isInLibrary = !isPlaying && !isLaunching;
  return (
    <>
      {isInLibrary && <RomSettingsModal />}
      <ClipLibraryModal />
      <SaveStateLibraryModal />
      <ScreenshotLibraryModal />
      <AppSettingsModal />
      <AutosaveResumeModal />
      <CloseProblemModal />
      {isInLibrary && <FirstRunModal />}
      {isInLibrary && !hasModal && <UpdateNotificationModal />}
      <DesktopToastPortal />
    </>
  );
}
