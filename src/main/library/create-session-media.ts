/*
 * Creates the services for clips, save states and screenshots, and returns them under fixed names.
 * Those that store files get the same path resolver, while the clip capture status and the
 * GStreamer resolver are built without one.
 */
import { DesktopClipCaptureStatusService } from "./clips/clip-capture-status.ts";
import { DesktopClipLibraryService } from "./clips/clip-library.ts";
import { DesktopClipGStreamerRuntimeResolver } from "./clips/gstreamer-runtime.ts";
import type { DesktopManagedLibraryPathResolver } from "./managed/managed-library-paths.ts";
import { DesktopSaveStateLibraryService } from "./save-states/save-state-library.ts";
import { DesktopSaveStateSlotService } from "./save-states/save-state-slots.ts";
import { DesktopScreenshotLibraryService } from "./screenshots/screenshot-library.ts";

/** What keeps the things that play leaves behind. */
export function createSessionMedia(pathResolver: DesktopManagedLibraryPathResolver) {
  // Built ahead of the object because the save state library needs it too. Both it and the callers
  // must hold this one instance, not one each.
  const desktopSaveStateSlotService = new DesktopSaveStateSlotService(pathResolver);
  return {
    desktopClipCaptureStatusService: new DesktopClipCaptureStatusService(),
    desktopClipGStreamerRuntimeResolver: new DesktopClipGStreamerRuntimeResolver(),
    desktopClipLibraryService: new DesktopClipLibraryService(pathResolver),
    desktopSaveStateLibraryService: new DesktopSaveStateLibraryService(
      pathResolver,
      desktopSaveStateSlotService,
    ),
    desktopSaveStateSlotService,
    desktopScreenshotLibraryService: new DesktopScreenshotLibraryService(pathResolver),
  };
}
