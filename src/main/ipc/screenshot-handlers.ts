/*
 * Answers the page's screenshot requests: taking a picture needs the running game and goes to the
 * runner manager, while everything about stored pictures goes to the library service.
 */
import type { DesktopScreenshotLibraryService } from "../library/screenshots/screenshot-library.ts";
import type { RunnerProcessManager } from "../runner/runner-process-manager.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";

export function createScreenshotHandlers({
  desktopScreenshotLibraryService: library,
  runnerProcessManager,
}: {
  desktopScreenshotLibraryService: DesktopScreenshotLibraryService;
  runnerProcessManager: RunnerProcessManager;
}): PageRequestHandlers<"screenshots"> {
  return {
    captureScreenshot: (request) => runnerProcessManager.captureScreenshot(request),
    deleteScreenshot: (request) => library.deleteScreenshot(request),
    exportScreenshot: (request) => library.exportScreenshot(request),
    // A request left out becomes an empty object, so the library is asked in the same way with and
    // without one.
    listScreenshots: (request) => library.listScreenshots(request ?? {}),
    openScreenshotsFolder: () => library.openScreenshotsFolder(),
    revealScreenshotInFolder: (request) => library.revealScreenshotInFolder(request),
  };
}
