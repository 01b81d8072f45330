/*
 * Runs the runner status controller against a fake of the desktop events, with time moved by hand.
 * Each test sends statuses and frames through the listeners that the controller registered and
 * then checks the store, the raw frame source or the released addresses. Together they cover the
 * limited commit rate, the known consoles, the change to a loading game and the release of
 * pictures.
 */
import type {
  FrameReadyEventPayload,
  RawFramePayload,
  RunnerStatusSnapshot,
} from "@retrovane/shared/emulation";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createRunnerStatusController } from "./runner-status.ts";

beforeEach(() => {
  vi.useFakeTimers();
  // Each address gets a new number, so a test can tell which picture is the newest.
  vi.stubGlobal("URL", { createObjectURL: vi.fn(() => `blob:${++urls}`), revokeObjectURL });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

let urls = 0;
/**
 * Shared by the whole file. The exact counts in the last test hold because the other tests send
 * only raw frames, for which no address is made or released.
 */
const revokeObjectURL = vi.fn();

const playing = (sessionId: string, phase = "ready") =>
  ({
    activeSession: { sessionId },
    phase,
    supportedPlatformIds: [],
  }) as unknown as RunnerStatusSnapshot;
const rawFrame = (sessionId: string, frameIndex: number) =>
  ({
    data: new Uint8ClampedArray(4),
    frameIndex,
    height: 1,
    sessionId,
    transport: "raw-rgba",
    width: 1,
  }) as RawFramePayload;
/**
 * The payload only has to be valid base64, as it is decoded to bytes but never drawn.
 */
const pngFrame = (frameIndex: number) =>
  ({
    dataUrl: "data:image/png;base64,AAAA",
    frameIndex,
    sessionId: "a",
    transport: "png-data-url",
  }) as FrameReadyEventPayload;

function createController() {
  let showStatus: (status: RunnerStatusSnapshot) => void = () => {};
  let showFrame: (frame: FrameReadyEventPayload) => void = () => {};
  const onFrameSessionChanged = vi.fn();
  const controller = createRunnerStatusController({
    onFrameSessionChanged,
    runnerStatusEvents: {
      // This promise never settles, so the first snapshot that start() asks for can't interfere
      // and only showStatus changes the status.
      getRunnerStatusSnapshot: () => new Promise(() => {}),
      onEmulatorFrameReady: (listener) => {
        showFrame = listener;
        return () => {};
      },
      // Raw frames can come through the other event here, since the controller gives the same
      // listener to both.
      onRawEmulatorFrameReady: () => () => {},
      onRunnerStatusChanged: (listener) => {
        showStatus = listener;
        return () => {};
      },
    },
  });
  // This has to come before the return: it puts the real listeners into showFrame and showStatus,
  // and the returned object takes their values as they are then.
  controller.start();
  return { controller, onFrameSessionChanged, showFrame, showStatus };
}

test("hands every frame of the running game on, but describes it only four times a second", () => {
  const { controller, showFrame, showStatus } = createController();
  const drawn: number[] = [];
  const described = vi.fn();
  controller.rawFrameSource.subscribe(({ frameIndex }) => drawn.push(frameIndex));
  showStatus(playing("a"));
  // Subscribed only after the first status, so that its own changes to the store aren't counted.
  controller.store.subscribe(described);
  for (let frame = 0; frame < 60; frame++) {
    showFrame(rawFrame("a", frame));
    // A frame of another session in each round has to be dropped; if it weren't, 120 frames would
    // be drawn.
    showFrame(rawFrame("before", 1000));
    vi.advanceTimersByTime(1000 / 60);
  }
  expect(drawn).toHaveLength(60);
  // Sixty steps make one second, which at 250 ms a commit gives about four. The bounds leave room
  // for where the first one falls.
  expect(described.mock.calls.length).toBeGreaterThanOrEqual(3);
  expect(described.mock.calls.length).toBeLessThanOrEqual(5);
  expect(controller.rawFrameSource.getLatest("a")?.frameIndex).toBe(59);
});

test("knows the consoles that can be played also while the runner rests or loads", () => {
  const { controller, showStatus } = createController();
  const status = { ...playing("a"), activeSession: null };
  const listPlatforms = () =>
    controller.store.getState().runnerStatusSnapshot?.supportedPlatformIds;
  showStatus({ ...status, supportedPlatformIds: ["nes"] });
  for (const phase of ["stopped", "starting", "loading"] as const) {
    showStatus({ ...status, phase });
    expect(listPlatforms()).toEqual(["nes"]);
  }
  // A missing runner can play nothing, so here the empty list must not be filled from the status
  // before.
  showStatus({ ...status, phase: "missing" });
  expect(listPlatforms()).toEqual([]);
});

test("shows nothing of the game before while the next one loads", () => {
  const { controller, onFrameSessionChanged, showFrame, showStatus } = createController();
  showStatus(playing("a"));
  showFrame(rawFrame("a", 1));
  vi.advanceTimersByTime(300);
  expect(controller.store.getState().latestFrame?.frameIndex).toBe(1);
  // The first status has already called it once; only the call for the loading game should count
  // below.
  onFrameSessionChanged.mockClear();
  // The session id stays the same. The phase alone takes its frames away, and frame 2 has to be
  // dropped too.
  showStatus(playing("a", "loading"));
  showFrame(rawFrame("a", 2));
  vi.advanceTimersByTime(300);
  expect(controller.store.getState().latestFrame).toBeUndefined();
  expect(controller.rawFrameSource.getLatest("a")).toBeUndefined();
  expect(onFrameSessionChanged).toHaveBeenCalledOnce();
});

test("releases each picture when the next one is shown", () => {
  const { controller, showFrame, showStatus } = createController();
  showStatus(playing("a"));
  for (const frame of [1, 2, 3]) {
    showFrame(pngFrame(frame));
    // Longer than the interval of about 16.7 ms together with the wait for an animation frame, so
    // each picture gets committed.
    vi.advanceTimersByTime(40);
  }
  const { latestFrame } = controller.store.getState();
  expect(latestFrame).toMatchObject({ dataUrl: `blob:${urls}`, frameIndex: 3 });
  // Three pictures were shown and the third is still in use, so two are released. The raw frame
  // below needs no address, and its commit releases the third.
  expect(revokeObjectURL).toHaveBeenCalledTimes(2);
  showFrame(rawFrame("a", 4));
  vi.advanceTimersByTime(300);
  expect(revokeObjectURL).toHaveBeenCalledTimes(3);
});
