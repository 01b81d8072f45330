/*
 * Checks how clip and screenshot captures behave when requests overlap, and which toasts the user
 * then sees. Each test builds real libraries over a mocked back end and reads the toasts that were
 * collected. Time is faked, so pending promises and timers move on when a test awaits or advances
 * the clock.
 */
import {
  type ClipCaptureStatusSnapshot,
  idleClipCaptureStatusSnapshot,
} from "@retrovane/shared/emulation";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { DesktopToast } from "../toasts/toast-queue.ts";
import { ClipLibrary } from "./clip-library.ts";
import { ScreenshotLibrary } from "./screenshot-library.ts";

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/**
 * Lays the given status over the idle one and starts the clip library. That status reaches the
 * store through a promise, so a test that depends on it must let pending promises settle first.
 */
function createCaptures(status: Partial<ClipCaptureStatusSnapshot> = {}) {
  const toasts: DesktopToast[] = [];
  const backEnd = {
    captureEmulatorScreenshot: vi.fn(async () => {}),
    deleteClipLibraryEntry: vi.fn(),
    deleteScreenshot: vi.fn(),
    exportClipLibraryEntry: vi.fn(),
    exportScreenshot: vi.fn(),
    getClipCaptureStatusSnapshot: async () => ({ ...idleClipCaptureStatusSnapshot, ...status }),
    listClipLibrary: vi.fn(async () => []),
    listScreenshots: vi.fn(async () => []),
    // Never pushes a status, which leaves the snapshot above as the one that start() puts in the
    // store.
    onClipCaptureStatusChanged: () => () => {},
    openClipsFolder: vi.fn(),
    openScreenshotsFolder: vi.fn(),
    revealClipLibraryEntry: vi.fn(),
    revealScreenshotInFolder: vi.fn(),
    saveReplayClip: vi.fn(async () => ({ entry: null })),
    startClipRecording: vi.fn(async () => idleClipCaptureStatusSnapshot),
    stopClipRecording: vi.fn(),
    updateClipLibraryEntry: vi.fn(),
  };
  const retireToast = vi.fn();
  const dependencies = {
    ...backEnd,
    retireToast,
    showToast: (toast: DesktopToast) => toasts.push(toast),
  };
  const clips = new ClipLibrary(dependencies);
  clips.start();
  const titles = () => toasts.map(({ title }) => title);
  return {
    backEnd,
    clips,
    retireToast,
    screenshots: new ScreenshotLibrary(dependencies),
    titles,
    toasts,
  };
}

test("a recording starts once, and says so only when it runs", async () => {
  const { backEnd, clips, titles } = createCaptures();
  // Both calls begin before either finishes, so the second meets the starting flag and does
  // nothing. The mock answers with the idle status, which counts as a failed start although the
  // call itself resolved.
  await Promise.all([clips.toggleRecording("session"), clips.toggleRecording("session")]);
  expect(backEnd.startClipRecording).toHaveBeenCalledOnce();
  expect(titles()).toEqual(["Starting recording", "Start recording failed"]);
  const running = { ...idleClipCaptureStatusSnapshot, manualRecordingActive: true };
  backEnd.startClipRecording.mockResolvedValueOnce(running);
  await clips.toggleRecording("session");
  expect(titles().at(-1)).toBe("Recording");
});

test("two requests for a replay save one, and only a failed capture blames the encoder", async () => {
  const { backEnd, clips, retireToast, titles, toasts } = createCaptures({
    replayBufferActive: true,
  });
  // Lets the snapshot with the active replay buffer arrive; without this the save would stop at
  // the warning that the buffer is disabled.
  await vi.advanceTimersByTimeAsync(0);
  backEnd.saveReplayClip.mockRejectedValueOnce(new Error("gst-launch ended with 1"));
  await Promise.all([clips.saveReplayClip("session"), clips.saveReplayClip("session")]);
  expect(backEnd.saveReplayClip).toHaveBeenCalledOnce();
  expect(titles()).toEqual(["Saving replay clip", "Clip still saving", "Replay clip failed"]);
  // The toast at index 1 is the busy one from the second request, and it must be retired once the
  // first has ended.
  expect(retireToast).toHaveBeenCalledExactlyOnceWith(toasts[1]?.dedupeKey);
  expect(toasts.at(-1)?.message).toContain("the video encoder failed");
  // The path contains "gst" on purpose: a listing failure must keep its own message, even where a
  // capture failure with that text would blame the encoder.
  const failure = "/home/gstaad/clips is missing.";
  backEnd.listClipLibrary.mockRejectedValueOnce(new Error(failure));
  await clips.listing.openLibrary();
  expect(toasts.at(-1)).toMatchObject({ message: failure, title: "Clips failed to load" });
});

// A quick capture of 100 ms still holds back the next until 1200 ms, while one of 3000 ms holds it
// back until it ends. The test asks again 1 ms too early, at 1199 or 2999, and expects no second
// call.
test.each([
  { takesMs: 100, freeAfterMs: 1200 },
  { takesMs: 3000, freeAfterMs: 3000 },
])("a screenshot that takes $takesMs ms lets the next begin after $freeAfterMs ms", async (it) => {
  const { backEnd, screenshots, titles } = createCaptures();
  backEnd.captureEmulatorScreenshot.mockImplementation(
    () => new Promise((resolve) => setTimeout(resolve, it.takesMs)),
  );
  // Not awaited, because the mock resolves on a fake timer that moves only with the next line.
  screenshots.captureScreenshot("session");
  await vi.advanceTimersByTimeAsync(it.freeAfterMs - 1);
  await screenshots.captureScreenshot("session");
  expect(backEnd.captureEmulatorScreenshot).toHaveBeenCalledOnce();
  await vi.advanceTimersByTimeAsync(1);
  expect(titles()).toEqual(["Screenshot captured"]);
  screenshots.captureScreenshot("session");
  expect(backEnd.captureEmulatorScreenshot).toHaveBeenCalledTimes(2);
});
