import { writeFile } from "node:fs/promises";
import { createTestFolder, readFiles } from "@retrovane/node-kit/testing/test-files";
import type { ClipCaptureStatusSnapshot, ClipRecordingResult } from "@retrovane/shared/emulation";
import { app } from "electron";
import { beforeEach, expect, it, vi } from "vitest";
import { keepClips } from "../library/clips/clip-capture.ts";
import { DesktopClipCaptureStatusService } from "../library/clips/clip-capture-status.ts";
import { DesktopClipLibraryService } from "../library/clips/clip-library.ts";
import { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import type { RunnerProcessManager } from "../runner/runner-process-manager.ts";
import { createClipHandlers } from "./clip-handlers.ts";
import { handleRequests } from "./handle-requests.ts";
import { receivePageRequests } from "./testing/page-requests.ts";

const session = { coreId: "mgba", gameId: "game", platformId: "gb", title: "Harbor Lights" };
const sessionId = "session";
const recording: ClipCaptureStatusSnapshot = {
  encoderAvailable: true,
  manualRecordingActive: true,
  replayBufferActive: true,
  replayLengthSeconds: 45,
  statusMessage: null,
};

const { ask } = receivePageRequests();
/**
 * Shared by all tests, as the handlers are registered just once. The subscription below collects
 * each status that is told.
 */
const captureStatus = new DesktopClipCaptureStatusService();
const told: ClipCaptureStatusSnapshot[] = [];
captureStatus.subscribe((status) => told.push(status));
let activeSession: typeof session | null;
let status: ClipCaptureStatusSnapshot;
let folder: string;

/**
 * Writes a real file, so that the library has something to keep, and returns only the duration
 * that the tests look at.
 */
const writeClip = vi.fn(
  async (target: { outputFilePath: string }): Promise<ClipRecordingResult> => {
    await writeFile(target.outputFilePath, "video");
    return { durationSeconds: 12 } as ClipRecordingResult;
  },
);

const getStatus = vi.fn(async () => status);
const services = {
  desktopClipCaptureStatusService: captureStatus,
  desktopClipLibraryService: new DesktopClipLibraryService(new DesktopManagedLibraryPathResolver()),
  runnerProcessManager: {
    getClipCaptureStatusSnapshot: getStatus,
    // Reads the variable at the time of the call, so a test can end the session after the handlers
    // have been registered.
    getStatusSnapshot: () => ({ activeSession }),
    saveReplayClipToFile: writeClip,
    stopClipRecordingToFile: writeClip,
  } as unknown as RunnerProcessManager,
};
handleRequests(createClipHandlers(services));

beforeEach(async () => {
  folder = await createTestFolder();
  app.setPath("userData", folder);
  activeSession = session;
  status = recording;
  // Emptied in place: the subscription keeps adding to this same array.
  told.length = 0;
  vi.clearAllMocks();
});

// The page sends nothing but the session. The 45 seconds in the replay command come from the
// runner's status, and a manual recording gets no length, as it ends when it is stopped.
it.each([
  ["saveReplayClip", "replay", { replayLengthSeconds: 45, sessionId }],
  ["stopClipRecording", "manual", { sessionId }],
] as const)("%s keeps a %s clip and tells the new status", async (request, mode, command) => {
  expect(await ask(request, { sessionId })).toMatchObject({
    entry: { durationSeconds: 12, gameId: "game", gameTitle: session.title, mode },
  });
  expect(writeClip.mock.lastCall).toEqual([
    {
      ...command,
      outputFilePath: expect.stringMatching(/\.mp4$/),
      thumbnailFilePath: expect.stringMatching(/thumbnail\.png$/),
    },
  ]);
  expect(told).toEqual([recording]);
});

// The capture fails after part of the file has been written. Finding the folder empty proves that
// the partial video is removed, and the status has been told although no clip came of it.
it("leaves nothing of a failed capture, and tells the status before the failure", async () => {
  writeClip.mockImplementationOnce(async ({ outputFilePath }) => {
    await writeFile(outputFilePath, "half a");
    throw new Error("The disk is full.");
  });
  await expect(ask("saveReplayClip", { sessionId })).rejects.toThrow("The disk is full.");
  expect(told).toEqual([recording]);
  expect(await readFiles(folder)).toEqual({});
});

it("lets a game end only after the clip that was just asked for", async () => {
  captureStatus.update({ ...recording, manualRecordingActive: false });
  // Not awaited on purpose: the clip must still be in the making when the game is about to end.
  const clip = ask("saveReplayClip", { sessionId });
  await keepClips(services);
  // The first is the update at the top of this test. If keepClips returned without waiting, the
  // second would not be there yet.
  expect(told).toHaveLength(2); // the second comes with the finished clip
  await clip;
});

it("waits only a while for the recording of a game that hangs", async () => {
  vi.useFakeTimers();
  captureStatus.update(recording);
  // A promise that never settles plays the runner that hangs.
  getStatus.mockReturnValueOnce(new Promise(() => {}));
  const ended = keepClips(services);
  // With fake timers the five seconds pass at once. A longer limit in keepClips would leave the
  // next line waiting until the test times out.
  await vi.advanceTimersByTimeAsync(5000);
  await ended;
  vi.useRealTimers();
});

const noEncoder = "Clip encoder is not available for recording.";
const noBuffer = "Replay buffer is not active for this session.";

// A missing encoder or replay buffer is an error that the page is told about. Having no session,
// or no manual recording to stop, is none: the reply is simply an empty entry.
it.each([
  ["saveReplayClip", { encoderAvailable: false }, noEncoder],
  ["stopClipRecording", { encoderAvailable: false }, noEncoder],
  ["saveReplayClip", { replayBufferActive: false }, noBuffer],
  ["stopClipRecording", { manualRecordingActive: false }, null],
  ["saveReplayClip", null, null],
  ["stopClipRecording", null, null],
] as const)("%s with %j captures nothing: %s", async (request, change, failure) => {
  // A null change stands for a runner without a game, whose status stays as it was.
  if (change) status = { ...recording, ...change };
  else activeSession = null;
  const reply = ask(request, { sessionId });
  if (failure) await expect(reply).rejects.toThrow(failure);
  else expect(await reply).toEqual({ entry: null });
  // Holds for both outcomes: the checks come before the runner is asked to write, so no file is
  // left behind either.
  expect(writeClip).not.toHaveBeenCalled();
  expect(await readFiles(folder)).toEqual({});
});
