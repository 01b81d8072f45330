import type {
  ClipLibraryEntry,
  ClipMode,
  ClipRecordingResult,
  RunnerActiveSession,
  SessionRequest,
} from "@retrovane/shared/emulation";
import type { DesktopClipCaptureStatusService } from "../library/clips/clip-capture-status.ts";
import type { DesktopClipLibraryService } from "../library/clips/clip-library.ts";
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
  const capture = await findCapture(services);
  if (!capture) return { entry: null };
  const { replayBufferActive, replayLengthSeconds } = capture.status;
  if (!replayBufferActive) throw new Error("Replay buffer is not active for this session.");
  return writeClip(services, capture.session, "replay", (target) =>
    services.runnerProcessManager.saveReplayClipToFile({
      ...target,
      replayLengthSeconds,
      sessionId,
    }),
  );
}

async function stopClipRecording(services: ClipServices, { sessionId }: SessionRequest) {
  const capture = await findCapture(services);
  if (!capture?.status.manualRecordingActive) return { entry: null };
  return writeClip(services, capture.session, "manual", (target) =>
    services.runnerProcessManager.stopClipRecordingToFile({ ...target, sessionId }),
  );
}

/** Null without a game to record. */
async function findCapture({ runnerProcessManager }: ClipServices) {
  const session = runnerProcessManager.getStatusSnapshot().activeSession;
  if (!session) return null;
  const status = await runnerProcessManager.getClipCaptureStatusSnapshot();
  if (!status.encoderAvailable) throw new Error("Clip encoder is not available for recording.");
  return { session, status };
}

interface ClipTarget {
  outputFilePath: string;
  thumbnailFilePath: string;
}

async function writeClip(
  services: ClipServices,
  session: RunnerActiveSession,
  mode: ClipMode,
  write: (target: ClipTarget) => Promise<ClipRecordingResult>,
): Promise<{ entry: ClipLibraryEntry }> {
  const pendingEntry = await services.desktopClipLibraryService.createPendingEntry(session, mode);
  try {
    const { outputFilePath, thumbnailFilePath } = pendingEntry;
    const { durationSeconds } = await write({ outputFilePath, thumbnailFilePath });
    return { entry: await pendingEntry.writeMetadata(durationSeconds) };
  } catch (error) {
    await pendingEntry.discard().catch(() => {});
    throw error;
  } finally {
    await refreshCaptureStatus(services);
  }
}

async function refreshCaptureStatus({
  desktopClipCaptureStatusService,
  runnerProcessManager,
}: ClipServices): Promise<void> {
  try {
    const status = await runnerProcessManager.getClipCaptureStatusSnapshot();
    desktopClipCaptureStatusService.update(status);
  } catch {
    // The capture's own outcome is what the page must hear.
  }
}
