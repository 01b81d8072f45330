/*
 * Maps a page's clip requests onto the capture status, the clip library and the runner. Library
 * requests pass straight through, while saving a replay and stopping a recording go to shared
 * functions that get the whole set of services. Starting is handled here, as the runner's answer
 * must also reach the capture status.
 */
import {
  type ClipCaptureServices,
  saveReplayClip,
  stopClipRecording,
} from "../library/clips/clip-capture.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";

export function createClipHandlers(services: ClipCaptureServices): PageRequestHandlers<"clips"> {
  const {
    desktopClipCaptureStatusService: captureStatus,
    desktopClipLibraryService: library,
    runnerProcessManager,
  } = services;

  return {
    deleteClipLibraryEntry: (request) => library.deleteClipLibraryEntry(request),
    exportClipLibraryEntry: (request) => library.exportClipLibraryEntry(request),
    getClipCaptureStatusSnapshot: () => captureStatus.getSnapshot(),
    // A request without a payload becomes an empty object, so the library never gets null or
    // undefined.
    listClipLibrary: (request) => library.listClipLibrary(request ?? {}),
    openClipsFolder: () => library.openClipsFolder(),
    revealClipLibraryEntry: (request) => library.revealClipLibraryEntry(request),
    saveReplayClip: (request) => saveReplayClip(services, request),
    startClipRecording: async (request) => {
      const status = await runnerProcessManager.startClipRecording(request);
      // Runs only once the runner has answered. If the start rejects, this update is skipped and
      // the caller gets the error.
      captureStatus.update(status);
      return status;
    },
    stopClipRecording: (request) => stopClipRecording(services, request),
    updateClipLibraryEntry: (request) => library.updateClipLibraryEntry(request),
  };
}
