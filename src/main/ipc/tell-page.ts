/*
 * Forwards changes in the main-process services to the windows as named messages. Simple changes
 * are sent on with the payload they came with, while lobby changes pass through a NewestState and
 * frames through a delivery scheduler. Runner status has two subscriptions: one reports it to the
 * windows, the other drops frames that are still queued. No subscription is ended here, so the
 * function is meant to run once per set of services.
 */
import type { FrameReadyEventPayload, RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import type { DesktopServices } from "../create-services.ts";
import { isRunnerDebugLoggingEnabled } from "../runner/diagnostics/debug-logging.ts";
import { FrameIpcDeliveryScheduler } from "./frame-delivery.ts";
import { NewestState } from "./newest-state.ts";
import { sendToAllWindows } from "./send-to-windows.ts";

/** Tells the page of everything that changes without its doing. */
export function tellPage({
  desktopBackupProgressService,
  desktopClipCaptureStatusService,
  desktopLibraryEnrichmentService,
  desktopLibrarySnapshotService,
  desktopNetplayCoordinator,
  desktopNetplayLobbyCoordinator,
  desktopPublicLobbyDirectory,
  runnerProcessManager,
}: DesktopServices): void {
  desktopLibrarySnapshotService.subscribeToChanges(() =>
    sendToAllWindows("librarySnapshotChanged"),
  );
  desktopLibraryEnrichmentService.subscribeToProgress((progress) =>
    sendToAllWindows("libraryMetadataEnrichmentProgressChanged", progress),
  );
  desktopBackupProgressService.subscribe((progress) =>
    sendToAllWindows("desktopBackupProgressChanged", progress),
  );
  desktopClipCaptureStatusService.subscribe((status) =>
    sendToAllWindows("clipCaptureStatusChanged", status),
  );
  runnerProcessManager.subscribe((status) => sendToAllWindows("runnerStatusChanged", status));
  desktopNetplayCoordinator.subscribe((room) =>
    sendToAllWindows("desktopNetplayStateChanged", room),
  );
  // The test holds only for an error message that is new. Going from null to "x" passes, "x"
  // followed by "x" does not, and neither does "x" followed by null. Before the first lobby there
  // is nothing to compare with, so any message counts.
  const shownLobby = new NewestState(
    "desktopNetplayLobbyStateChanged",
    ([{ errorMessage }], before) =>
      errorMessage !== null && errorMessage !== before?.[0].errorMessage,
  );
  desktopNetplayLobbyCoordinator.subscribe((lobby) => shownLobby.tell(lobby));
  desktopPublicLobbyDirectory.subscribe((lobbies) =>
    sendToAllWindows("desktopNetplayPublicLobbiesChanged", lobbies),
  );

  const frameScheduler = new FrameIpcDeliveryScheduler(undefined, isRunnerDebugLoggingEnabled());
  runnerProcessManager.subscribe((status) => {
    // Without this, frames queued for a game that ended or is being replaced could outlast it.
    if (!status.activeSession || status.phase === "loading") frameScheduler.clear();
  });
  runnerProcessManager.subscribeToFrames((frame) => {
    // The status is read anew for each frame, so a late frame is judged by the session that is
    // active now.
    if (isFrameOfActiveGame(frame, runnerProcessManager.getStatusSnapshot())) {
      frameScheduler.enqueue(frame);
    } else {
      frameScheduler.clear();
    }
  });
}

function isFrameOfActiveGame(frame: FrameReadyEventPayload, status: RunnerStatusSnapshot): boolean {
  // With no active session the left side is undefined, which matches no session id.
  return status.activeSession?.sessionId === frame.sessionId;
}
