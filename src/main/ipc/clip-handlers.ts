import type {
  ClipCaptureStatusSnapshot,
  ClipLibraryEntry,
  ClipMode,
  ClipRecordingResult,
  SessionRequest,
} from "@retrovane/shared/emulation";
import type { DesktopClipCaptureStatusService } from "../library/clips/clip-capture-status.ts";
import type {
  DesktopClipLibraryService,
  PendingClipLibraryEntry,
} from "../library/clips/clip-library.ts";
import type { RunnerProcessManager } from "../runner/runner-process-manager.ts";
import { handleRequests } from "./handle-requests.ts";

interface ClipServices {
  desktopClipCaptureStatusService: DesktopClipCaptureStatusService;
  desktopClipLibraryService: DesktopClipLibraryService;
  runnerProcessManager: RunnerProcessManager;
}

export function registerDesktopClipIpcHandlers(services: ClipServices): void {
  const {
    desktopClipCaptureStatusService: captureStatus,
    desktopClipLibraryService: library,
    runnerProcessManager,
  } = services;

  handleRequests("clips", {
    deleteClipLibraryEntry: (request) => library.deleteClipLibraryEntry(request),
    exportClipLibraryEntry: (request) => library.exportClipLibraryEntry(request),
    getClipCaptureStatusSnapshot: () => captureStatus.getSnapshot(),
    listClipLibrary: (request) => library.listClipLibrary(request ?? {}),
    openClipsFolder: () => library.openClipsFolder(),
    revealClipLibraryEntry: (request) => library.revealClipLibraryEntry(request),
    saveReplayClip: (request) => saveReplayClip(services, request),
    startClipRecording: async (request) => {
      const status = await runnerProcessManager.startClipRecording(request);
      captureStatus.update(status);
      return status;
    },
    stopClipRecording: (request) => stopClipRecording(services, request),
    updateClipLibraryEntry: (request) => library.updateClipLibraryEntry(request),
  });
}

async function saveReplayClip(services: ClipServices, { sessionId }: SessionRequest) {
  const status = await readCaptureStatus(services);
  if (!status) return { entry: null };
  if (!status.replayBufferActive) {
    throw new Error("Replay buffer is not active for this session.");
  }
  return captureClip(services, "replay", ({ outputFilePath, thumbnailFilePath }) =>
    services.runnerProcessManager.saveReplayClipToFile({
      outputFilePath,
      replayLengthSeconds: status.replayLengthSeconds,
      sessionId,
      thumbnailFilePath,
    }),
  );
}

async function stopClipRecording(services: ClipServices, { sessionId }: SessionRequest) {
  const status = await readCaptureStatus(services);
  if (!status?.manualRecordingActive) return { entry: null };
  return captureClip(services, "manual", ({ outputFilePath, thumbnailFilePath }) =>
    services.runnerProcessManager.stopClipRecordingToFile({
      outputFilePath,
      sessionId,
      thumbnailFilePath,
    }),
  );
}

/** Null without a game to record. */
async function readCaptureStatus({
  runnerProcessManager,
}: ClipServices): Promise<ClipCaptureStatusSnapshot | null> {
  if (!runnerProcessManager.getStatusSnapshot().activeSession) return null;
  const status = await runnerProcessManager.getClipCaptureStatusSnapshot();
  if (!status.encoderAvailable) throw new Error("Clip encoder is not available for recording.");
  return status;
}

async function captureClip(
  services: ClipServices,
  mode: ClipMode,
  write: (entry: PendingClipLibraryEntry) => Promise<ClipRecordingResult>,
): Promise<{ entry: ClipLibraryEntry | null }> {
  const session = services.runnerProcessManager.getStatusSnapshot().activeSession;
  if (!session) return { entry: null };
  const pendingEntry = await services.desktopClipLibraryService.createPendingEntry(session, mode);
  try {
    const { durationSeconds } = await write(pendingEntry);
    return { entry: await pendingEntry.writeMetadata(durationSeconds) };
  } catch (error) {
    await pendingEntry.discard().catch(() => {});
    throw error;
  } finally {
    await refreshCaptureStatus(services);
  }
}

async function refreshCaptureStatus(services: ClipServices): Promise<void> {
  try {
    const status = await services.runnerProcessManager.getClipCaptureStatusSnapshot();
    services.desktopClipCaptureStatusService.update(status);
  } catch {
    // The capture's own outcome is what the page must hear.
  }
}
