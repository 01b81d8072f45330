/*
 * Saves replay clips and recordings through the runner and keeps quitting from cutting them short.
 * A capture looks up the running game and its status, has a pending library entry made, lets the
 * runner write to that entry's paths and then adds the metadata. Each capture sits in a shared set
 * from its request until it has settled. keepClips waits for that set and for a recording that
 * still runs, but five seconds at most.
 */
import type {
  ClipLibraryEntry,
  ClipMode,
  ClipRecordingResult,
  RunnerActiveSession,
  SessionRequest,
} from "@retrovane/shared/emulation";
import { app } from "electron";
import type { RunnerProcessManager } from "../../runner/runner-process-manager.ts";
import {
  type DesktopClipCaptureStatusService,
  refreshClipCaptureStatus,
} from "./clip-capture-status.ts";
import type { DesktopClipLibraryService } from "./clip-library.ts";

const longestWaitMs = 5000;

const clipsInWork = new Set<Promise<unknown>>();

export interface ClipCaptureServices {
  desktopClipCaptureStatusService: DesktopClipCaptureStatusService;
  desktopClipLibraryService: DesktopClipLibraryService;
  runnerProcessManager: RunnerProcessManager;
}

export const saveReplayClip = trackUntilWritten(
  async (services: ClipCaptureServices, { sessionId }: SessionRequest) => {
    const capture = await findCapture(services);
    if (!capture) return { entry: null };
    const { replayBufferActive, replayLengthSeconds } = capture.status;
    // Unlike a missing game, which gives a null entry, this is an error that the caller gets to
    // see.
    if (!replayBufferActive) throw new Error("Replay buffer is not active for this session.");
    return writeClip(services, capture.session, "replay", (target) =>
      services.runnerProcessManager.saveReplayClipToFile({
        ...target,
        replayLengthSeconds,
        sessionId,
      }),
    );
  },
);

export const stopClipRecording = trackUntilWritten(
  async (services: ClipCaptureServices, { sessionId }: SessionRequest) => {
    const capture = await findCapture(services);
    // Nothing to stop is no error here, so stopping without a recording gives a null entry.
    if (!capture?.status.manualRecordingActive) return { entry: null };
    return writeClip(services, capture.session, "manual", (target) =>
      services.runnerProcessManager.stopClipRecordingToFile({ ...target, sessionId }),
    );
  },
);

/** For when the game is about to end, which would take its recording and unwritten clips with it. */
export async function keepClips(services: ClipCaptureServices): Promise<void> {
  // allSettled goes on waiting for the other clips when one fails, and it doesn't reject, so
  // callers need no error handling.
  const written = Promise.allSettled([keepRunningRecording(services), ...clipsInWork]);
  // A runner that hangs must not keep its game open.
  const timeout = new Promise((resolve) => setTimeout(resolve, longestWaitMs).unref());
  await Promise.race([written, timeout]);
}

/** A second, impatient quit is not held back. */
export function keepClipsAtQuit(services: ClipCaptureServices): void {
  let hasWaited = false;
  // In front of the listener that ends the runner.
  app.prependListener("before-quit", (event: Electron.Event) => {
    // app.quit below raises this event again; hasWaited lets it through, even if the time ran out
    // with clips still in work.
    if (hasWaited || (clipsInWork.size === 0 && !isRecording(services))) return;
    hasWaited = true;
    event.preventDefault();
    void keepClips(services).then(() => app.quit());
  });
}

async function keepRunningRecording(services: ClipCaptureServices): Promise<void> {
  const { activeSession } = services.runnerProcessManager.getStatusSnapshot();
  // Goes by the last status that was reported, without asking the runner again.
  if (!activeSession || !isRecording(services)) return;
  try {
    await stopClipRecording(services, activeSession);
  } catch (error) {
    console.warn("The running clip recording could not be kept.", error);
  }
}

/** Counts a capture among the clips in work from its request on. */
function trackUntilWritten<Values extends unknown[], Result>(
  capture: (...values: Values) => Promise<Result>,
) {
  return (...values: Values): Promise<Result> => {
    // The callback runs only after clip has been assigned and added to the set, since finally is
    // never synchronous. A failure still reaches the caller through the same promise.
    const clip = capture(...values).finally(() => clipsInWork.delete(clip));
    clipsInWork.add(clip);
    return clip;
  };
}

function isRecording({ desktopClipCaptureStatusService }: ClipCaptureServices): boolean {
  return desktopClipCaptureStatusService.getSnapshot().manualRecordingActive;
}

/** Null without a game to record. */
async function findCapture({ runnerProcessManager }: ClipCaptureServices) {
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
  services: ClipCaptureServices,
  session: RunnerActiveSession,
  mode: ClipMode,
  write: (target: ClipTarget) => Promise<ClipRecordingResult>,
): Promise<{ entry: ClipLibraryEntry }> {
  // Stands outside the try: if this fails, there is no entry to discard.
  const pendingEntry = await services.desktopClipLibraryService.createPendingEntry(session, mode);
  try {
    const { outputFilePath, thumbnailFilePath } = pendingEntry;
    const { durationSeconds } = await write({ outputFilePath, thumbnailFilePath });
    // Comes last, since the duration is known only once the runner has written the clip.
    return { entry: await pendingEntry.writeMetadata(durationSeconds) };
  } catch (error) {
    // An error while clearing up must not hide the one that stopped the clip.
    await pendingEntry.discard().catch(() => {});
    throw error;
  } finally {
    // The capture's own outcome is what the page must hear.
    await refreshClipCaptureStatus(services).catch(() => {});
  }
}
