/*
 * Starts the work that goes on beside the windows, in two parts that are called separately. The
 * first connects the runner and netplay to presence, telemetry, clips and error reports, mostly by
 * subscriptions that last as long as the process. The second prepares the library's folders,
 * clears leftovers and begins watching and enrichment. Neither waits for its work to end, so
 * failures of the library's folder steps are logged and don't reach the caller.
 */
import { idleClipCaptureStatusSnapshot } from "@retrovane/shared/emulation";
import { app } from "electron";
import type { DesktopServices } from "../create-services.ts";
import { keepClips, keepClipsAtQuit } from "../library/clips/clip-capture.ts";
import {
  updateDesktopSentryLobbyScope,
  updateDesktopSentryNetplayScope,
  updateDesktopSentryRunnerScope,
} from "../observability/process-scope.ts";
import { recordPlay } from "../telemetry/play-telemetry.ts";

/** What the back end does on its own account, from its start to its end. */
export function startBackgroundWork(services: DesktopServices): void {
  const {
    desktopClipCaptureStatusService,
    desktopNetplayCoordinator,
    desktopNetplayDiagnosticsService,
    desktopNetplayLobbyCoordinator,
    desktopPresenceService,
    desktopTelemetryService,
    library,
    runnerProcessManager,
  } = services;
  desktopTelemetryService.recordEvent("app_launch", { launchSource: "main-process" });
  desktopPresenceService.start();
  // Once is enough: a repeated event must not leave the lobby a second time. The handler waits for
  // neither call.
  app.once("will-quit", () => {
    desktopPresenceService.stop();
    desktopNetplayLobbyCoordinator.leaveLobby({ reason: "appClosing" });
  });
  keepClipsAtQuit(services);
  // Clips are dealt with before a session ends, while the session is still there.
  runnerProcessManager.beforeSessionEnds(() => keepClips(services));
  runnerProcessManager.subscribe((status) => {
    updateDesktopSentryRunnerScope(status);
    library.playMetricsTracker.handleRunnerStatusSnapshot(status);
    // Without an active session no capture can be running, so the status goes back to idle at each
    // such report.
    if (!status.activeSession)
      desktopClipCaptureStatusService.update(idleClipCaptureStatusSnapshot);
  });
  recordPlay(runnerProcessManager, desktopTelemetryService);
  desktopNetplayCoordinator.subscribe(updateDesktopSentryNetplayScope);
  desktopNetplayLobbyCoordinator.subscribe(updateDesktopSentryLobbyScope);
  desktopNetplayDiagnosticsService.start();
}

/** Takes the processor for a moment when the library is large. */
export function startLibraryWork({
  borrowedGameData,
  desktopLibraryEnrichmentService,
  desktopNetplayTemporaryRomStorageService,
  library,
}: DesktopServices): void {
  // The steps run in this order because the clean-up needs the folders to be ready. If one fails,
  // the later ones are skipped and the error is logged once.
  library.directoryService
    .ensureReady()
    .then(() => desktopNetplayTemporaryRomStorageService.cleanupStaleTransfers())
    .then(() => borrowedGameData.clear())
    .catch((error) => console.error("Failed to prepare managed library directories.", error));
  // Doesn't wait for the chain above, and a failure here stops neither that chain nor the
  // enrichment.
  library.snapshotService
    .initializeWatching()
    .catch((error) => console.warn("Failed to watch the library's folders.", error));
  desktopLibraryEnrichmentService.start();
}
