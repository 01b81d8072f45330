/*
 * Divides the page's save state requests among three services: the running game saves and loads a
 * state, the slot service lists and deletes slots, and the library service looks after its own
 * entries. Copying a slot into the library is the library's work, not the slot service's. Requests
 * and results pass through unchanged, except where noted below.
 */
import { explainFailure } from "@retrovane/node-kit/system-reason";
import { unwrittenStateProblem } from "@retrovane/shared/emulation";
import type { DesktopSaveStateLibraryService } from "../library/save-states/save-state-library.ts";
import type { DesktopSaveStateSlotService } from "../library/save-states/save-state-slots.ts";
import type { RunnerProcessManager } from "../runner/runner-process-manager.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";

export function createSaveStateHandlers({
  desktopSaveStateLibraryService: library,
  desktopSaveStateSlotService: slots,
  runnerProcessManager,
}: {
  desktopSaveStateLibraryService: DesktopSaveStateLibraryService;
  desktopSaveStateSlotService: DesktopSaveStateSlotService;
  runnerProcessManager: RunnerProcessManager;
}): PageRequestHandlers<"saveStates"> {
  return {
    copySaveStateSlotToLibrary: (request) => library.copySaveStateSlotToLibrary(request),
    deleteSaveState: (request) => slots.deleteSaveState(request),
    deleteSaveStateLibraryEntry: (request) => library.deleteSaveStateLibraryEntry(request),
    exportSaveStateLibraryEntry: (request) => library.exportSaveStateLibraryEntry(request),
    importSaveStateLibraryEntry: () => library.importSaveStateLibraryEntry(),
    // The page may leave out the request; the library then gets an empty object, so it needn't
    // deal with a missing one.
    listSaveStateLibrary: (request) => library.listSaveStateLibrary(request ?? {}),
    listSaveStates: (request) => slots.listSaveStates(request),
    loadState: (request) => runnerProcessManager.loadState(request),
    revealSaveStateLibraryEntry: (request) => library.revealSaveStateLibraryEntry(request),
    saveState: (request) =>
      runnerProcessManager.saveState(request).catch((error) => {
        // Thrown again, not returned, so the page's request still fails, but with the error that
        // `explainFailure` makes from the cause and the shared problem text.
        throw explainFailure(error, unwrittenStateProblem);
      }),
    updateSaveStateLibraryEntry: (request) => library.updateSaveStateLibraryEntry(request),
  };
}
