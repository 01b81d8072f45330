/*
 * Carries what the runner and the library report to the windows, and hands one set of shared
 * services to the groups of request handlers. A status change passes through a single listener,
 * which brings the Sentry scope, the play metrics, the waiting frames and the clip status up to
 * date before the page hears of it. A frame is checked against the runner's present session and
 * then queued, so both streams meet in the same frame scheduler. The setup itself is one
 * synchronous run; the folder work it starts goes on afterwards.
 */
import type { FrameReadyEventPayload, RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import { idleClipCaptureStatusSnapshot } from "@retrovane/shared/emulation";
import {
  defaultPlatformDescriptors,
  filterDesktopPlatformDescriptorsForRuntime,
} from "@retrovane/shared/platform";
import { DesktopServiceConfigurationSnapshotService } from "../backend/service-configuration.ts";
import { keepClipsAtQuit } from "../library/clips/clip-capture.ts";
import { DesktopClipCaptureStatusService } from "../library/clips/clip-capture-status.ts";
import { DesktopClipLibraryService } from "../library/clips/clip-library.ts";
import { DesktopClipGStreamerRuntimeResolver } from "../library/clips/gstreamer-runtime.ts";
import { createDesktopLibrary } from "../library/create-library.ts";
import type { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import { DesktopSaveStateLibraryService } from "../library/save-states/save-state-library.ts";
import { DesktopSaveStateSlotService } from "../library/save-states/save-state-slots.ts";
import { DesktopScreenshotLibraryService } from "../library/screenshots/screenshot-library.ts";
import { updateDesktopSentryRunnerScope } from "../observability/crash-reporting.ts";
import { isRunnerDebugLoggingEnabled } from "../runner/diagnostics/debug-logging.ts";
import type { RunnerProcessManager } from "../runner/runner-process-manager.ts";
import { DesktopAppSettingsService } from "../settings/app-settings.ts";
import { DesktopAudioVideoSettingsService } from "../settings/audio-video-settings.ts";
import { DesktopControllerSettingsService } from "../settings/controller-settings.ts";
import { DesktopDisplayModeService } from "../settings/display-mode.ts";
import { DesktopInputMappingProfileService } from "../settings/input-mapping-profile.ts";
import { DesktopSettingsFile } from "../settings/settings-file.ts";
import { registerDesktopAccountIpcHandlers } from "./application-handlers.ts";
import { registerDesktopClipIpcHandlers } from "./clip-handlers.ts";
import { FrameIpcDeliveryScheduler } from "./frame-delivery.ts";
import { registerDesktopLibraryIpcHandlers } from "./library-handlers.ts";
import { registerDesktopRunnerIpcHandlers } from "./runner-handlers.ts";
import { registerDesktopSaveStateIpcHandlers } from "./save-state-handlers.ts";
import { registerDesktopScreenshotIpcHandlers } from "./screenshot-handlers.ts";
import { sendToAllWindows } from "./send-to-windows.ts";
import { registerDesktopSettingsIpcHandlers } from "./settings-handlers.ts";
import { registerDesktopWindowIpcHandlers } from "./window-handlers.ts";

/**
 * The composition root: builds every service once, starts the background work, tells the page of each
 * change, and answers its requests.
 *
 * Request families that wait for their services: `gamerTag`, `updateCheck`, `feedback`, `metadata`,
 * `bios`, `cheats`, `backup`, `netplay` and `crashReporting`. Each gets its services in `services`,
 * its pushed events under "Events", and its handlers under "Requests".
 */
export function registerDesktopIpcHandlers(
  runnerProcessManager: RunnerProcessManager,
  desktopManagedLibraryPathResolver: DesktopManagedLibraryPathResolver,
): void {
  const platforms = filterDesktopPlatformDescriptorsForRuntime(defaultPlatformDescriptors, process);
  // The library and the settings services share this one instance, so they all go through the same
  // object to the stored settings.
  const settingsFile = new DesktopSettingsFile();
  const library = createDesktopLibrary(desktopManagedLibraryPathResolver, settingsFile, platforms);
  // The debug flag is read once, here, so the scheduler keeps the value it had at registration.
  const frameScheduler = new FrameIpcDeliveryScheduler(undefined, isRunnerDebugLoggingEnabled());

  // The handlers pick their services from this object by key, so a renamed key must be renamed in
  // their parameters too. They get the same instances that the listeners below use: the clip
  // status a handler sees is the one the runner listener resets.
  const services = {
    desktopAppSettingsService: new DesktopAppSettingsService(settingsFile),
    desktopAudioVideoSettingsService: new DesktopAudioVideoSettingsService(settingsFile),
    desktopClipCaptureStatusService: new DesktopClipCaptureStatusService(),
    desktopClipGStreamerRuntimeResolver: new DesktopClipGStreamerRuntimeResolver(),
    desktopClipLibraryService: new DesktopClipLibraryService(desktopManagedLibraryPathResolver),
    desktopControllerSettingsService: new DesktopControllerSettingsService(settingsFile),
    desktopDisplayModeService: new DesktopDisplayModeService(),
    desktopInputMappingProfileService: new DesktopInputMappingProfileService(settingsFile),
    desktopLibrarySnapshotService: library.snapshotService,
    desktopLibraryWatchService: library.watchService,
    desktopManagedLibraryPathResolver,
    desktopSaveStateLibraryService: new DesktopSaveStateLibraryService(
      desktopManagedLibraryPathResolver,
    ),
    desktopSaveStateSlotService: new DesktopSaveStateSlotService(desktopManagedLibraryPathResolver),
    desktopScreenshotLibraryService: new DesktopScreenshotLibraryService(
      desktopManagedLibraryPathResolver,
    ),
    desktopServiceConfigurationSnapshotService: new DesktopServiceConfigurationSnapshotService(),
    runnerProcessManager,
  };

  // Background work
  library.directoryService
    .ensureReady()
    .catch((error) => console.error("Failed to prepare managed library directories.", error));
  // Starts without waiting for the folders above to be ready. Each promise has its own `catch`, so
  // a failure is logged, leaves the other one running and doesn't keep the requests below from
  // being registered.
  library.snapshotService
    .initializeWatching()
    .catch((error) => console.warn("Failed to watch the library's folders.", error));

  keepClipsAtQuit(services);

  // Events
  library.snapshotService.subscribeToChanges(() => sendToAllWindows("librarySnapshotChanged"));
  // The order of the steps matters. The page is told last, so when it reacts to the new status,
  // the metrics have been handed that status, outdated frames are gone and an ended capture has
  // been announced.
  runnerProcessManager.subscribe((status) => {
    updateDesktopSentryRunnerScope(status);
    library.playMetricsTracker.handleRunnerStatusSnapshot(status);
    // Frames still waiting belong to a game that has ended or to the time before a launch. Without
    // this, a frame queued just before the phase turned to "loading" would be sent after the page
    // had heard of the launch.
    if (!status.activeSession || status.phase === "loading") frameScheduler.clear();
    if (!status.activeSession) {
      // Goes out through the subscription below, before `runnerStatusChanged`: when a game ends,
      // the page first hears that the capture is idle and then that no session is active.
      services.desktopClipCaptureStatusService.update(idleClipCaptureStatusSnapshot);
    }
    sendToAllWindows("runnerStatusChanged", status);
  });
  services.desktopClipCaptureStatusService.subscribe((status) =>
    sendToAllWindows("clipCaptureStatusChanged", status),
  );
  runnerProcessManager.subscribeToFrames((frame) => {
    // Asks for the status anew with each frame instead of keeping the last one told, so a frame
    // that arrives after its session has ended is recognised as late.
    if (isFrameOfActiveGame(frame, runnerProcessManager.getStatusSnapshot())) {
      frameScheduler.enqueue(frame);
    } else {
      // Drops the late frame and also whatever was waiting. If frame 1 of the running session
      // waits and a frame of an earlier session comes in, neither is shown; the next frame of the
      // running session starts the queue again.
      frameScheduler.clear();
    }
  });

  // Requests
  registerDesktopAccountIpcHandlers(services);
  registerDesktopWindowIpcHandlers();
  registerDesktopSettingsIpcHandlers(services);
  registerDesktopLibraryIpcHandlers(services);
  registerDesktopScreenshotIpcHandlers(services);
  registerDesktopClipIpcHandlers(services);
  registerDesktopSaveStateIpcHandlers(services);
  registerDesktopRunnerIpcHandlers(services);
}

function isFrameOfActiveGame(frame: FrameReadyEventPayload, status: RunnerStatusSnapshot): boolean {
  // Without an active session the left side is undefined, which equals no session id, so frames
  // that come in while no game runs are turned down.
  return status.activeSession?.sessionId === frame.sessionId;
}
