/*
 * Tests the frame scheduler in two groups: when frames are delivered, and by which way they reach
 * a window. Fake timers drive both the timeouts and the clock, so times can be compared exactly.
 * The first group passes its own delivery function and only notes frame and time; the second keeps
 * the real one and gives it fake windows and ports.
 */
import { EventEmitter } from "node:events";
import type { FrameReadyEventPayload, RawFramePayload } from "@retrovane/shared/emulation";
import { DesktopIpcChannel } from "@retrovane/shared/ipc";
import type { BrowserWindow, MessageChannelMain } from "electron";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { FrameIpcDeliveryScheduler, isRawFramePortDeliveryEnabled } from "./frame-delivery.ts";

/**
 * One pixel of four bytes, so a port counts as behind once more than 2 * 4 = 8 bytes wait in it.
 */
const frame = (frameIndex: number): RawFramePayload => ({
  data: new Uint8ClampedArray(4),
  frameIndex,
  height: 1,
  pitch: 4,
  pixelFormat: "rgba8888",
  sessionId: "session",
  transport: "raw-rgba",
  width: 1,
});

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  // Otherwise the port setting of one case would carry over to the next scheduler.
  vi.unstubAllEnvs();
});

describe("the pace", () => {
  const delivered: [frameIndex: number, atMs: number][] = [];
  const deliver = (_window: BrowserWindow, { frameIndex }: FrameReadyEventPayload) =>
    delivered.push([frameIndex, Math.round(performance.now())]);
  let targets: BrowserWindow[];
  let scheduler: FrameIpcDeliveryScheduler;

  beforeEach(() => {
    // Emptied in place, because the delivery function above keeps pushing to this same array.
    delivered.length = 0;
    targets = [new FakeWindow().asWindow()];
    scheduler = new FrameIpcDeliveryScheduler(60, false, () => targets, deliver);
  });

  // At 60 frames a second the interval is floor(1000 / 60) = 16 ms. Frame 2 comes 5 ms after the
  // first delivery and sets the timer to the remaining 11 ms; frames 3 and 4 only replace what
  // waits, so 4 goes out at 16 ms.
  it("is one frame in 16 ms, the newest", () => {
    scheduler.enqueue(frame(1));
    // Before any delivery the elapsed time is infinite, so the first frame's delay is 0.
    vi.advanceTimersToNextTimer();
    const [[, firstAtMs] = [0, 0]] = delivered;
    vi.advanceTimersByTime(5);
    for (const index of [2, 3, 4]) {
      scheduler.enqueue(frame(index));
      vi.advanceTimersByTime(1);
    }
    vi.advanceTimersByTime(100);
    expect(delivered).toEqual([
      [1, firstAtMs],
      [4, firstAtMs + 16],
    ]);
  });

  it("is kept over a clear, which drops what waits", () => {
    scheduler.enqueue(frame(1));
    vi.advanceTimersToNextTimer();
    const [[, firstAtMs] = [0, 0]] = delivered;
    scheduler.enqueue(frame(2));
    // Cancels the timer and frame 2 but not the time of the last delivery, so frame 3 must still
    // wait out the 16 ms.
    scheduler.clear();
    scheduler.enqueue(frame(3));
    vi.advanceTimersByTime(100);
    expect(delivered.slice(1)).toEqual([[3, firstAtMs + 16]]);
  });

  it("goes on without a window to show the frames", () => {
    // Empties the very array that the scheduler's target function returns, so pushing the window
    // back later makes it a target again.
    const [window] = targets.splice(0);
    scheduler.enqueue(frame(1));
    vi.advanceTimersByTime(100);
    expect(delivered).toEqual([]);
    targets.push(window as BrowserWindow);
    scheduler.enqueue(frame(2));
    // Frame 1 was used up without a window and isn't kept for later. Its interval has long passed,
    // so frame 2 is due at once.
    vi.advanceTimersByTime(1);
    expect(delivered.map(([frameIndex]) => frameIndex)).toEqual([2]);
  });
});

class FakePort extends EventEmitter {
  bufferedAmount = 0;
  readonly postMessage = vi.fn();
  readonly start = vi.fn();
  readonly close = vi.fn();
}

class FakeWindow extends EventEmitter {
  readonly webContents = { postMessage: vi.fn(), send: vi.fn() };
  isDestroyed = () => false;
  asWindow = () => this as unknown as BrowserWindow;
}

describe("the way to a window", () => {
  const ports: FakePort[] = [];
  let window: FakeWindow;

  // The 20 ms after each frame exceed the 16 ms interval, so each is delivered before the next
  // could replace it.
  function deliver(...frames: FrameReadyEventPayload[]): void {
    for (const next of frames) {
      scheduler.enqueue(next);
      vi.advanceTimersByTime(20);
    }
  }

  let scheduler: FrameIpcDeliveryScheduler;

  // Left undefined, the argument falls back to the constructor's default, which reads the
  // environment variable.
  function createScheduler(rawFramePortsEnabled?: boolean): void {
    scheduler = new FrameIpcDeliveryScheduler(
      60,
      false,
      () => [window.asWindow()],
      undefined,
      () => {
        const port = new FakePort();
        // The ports stand in the order they were opened, so the length tells how many channels
        // were made.
        ports.push(port);
        return { port1: port, port2: "page's end" } as unknown as MessageChannelMain;
      },
      rawFramePortsEnabled,
    );
  }

  beforeEach(() => {
    ports.length = 0;
    window = new FakeWindow();
    createScheduler();
  });

  it("is a port for raw frames, announced once, and the event for PNG frames", () => {
    const png = { ...frame(3), dataUrl: "data:", transport: "png-data-url" } as const;
    deliver(frame(1), frame(2), png);
    expect(window.webContents.postMessage.mock.calls).toEqual([
      [DesktopIpcChannel.emulatorRawFramePortReady, null, ["page's end"]],
    ]);
    expect(ports[0]?.postMessage.mock.calls).toEqual([[frame(1)], [frame(2)]]);
    expect(window.webContents.send.mock.calls).toEqual([
      [DesktopIpcChannel.emulatorFrameReady, png],
    ]);
  });

  it("is a new port once the page has let go of its end", () => {
    deliver(frame(1));
    ports[0]?.emit("close");
    deliver(frame(2));
    expect(ports[1]?.postMessage.mock.calls).toEqual([[frame(2)]]);
    // The first port must take its listener off the window when it closes, or each reload of the
    // page would leave one more.
    expect(window.listenerCount("closed")).toBe(1);
  });

  it("brings a paused game's last frame to a page that was loaded again", () => {
    deliver(frame(1));
    // Closing starts the 500 ms repeat timer, which enqueues frame 1 again and thereby opens the
    // second port. After the clear further down no last frame is left, so the second close opens
    // no third port.
    ports[0]?.emit("close");
    vi.advanceTimersByTime(1000);
    expect(ports[1]?.postMessage.mock.calls).toEqual([[frame(1)]]);
    ports[1]?.emit("close");
    scheduler.clear();
    vi.advanceTimersByTime(1000);
    expect(ports).toHaveLength(2);
  });

  it("is closed to frames that a page would only show late", () => {
    deliver(frame(1));
    const [port] = ports as [FakePort];
    // 1000 is over the limit of 8 bytes, so frame 2 is dropped and doesn't go over the event
    // either. Once the port is drained, frame 3 passes.
    port.bufferedAmount = 1000;
    deliver(frame(2));
    port.bufferedAmount = 0;
    deliver(frame(3));
    expect(port.postMessage.mock.calls).toEqual([[frame(1)], [frame(3)]]);
  });

  it("is the event for good once the port has failed", () => {
    deliver(frame(1));
    ports[0]?.postMessage.mockImplementation(() => {
      throw new Error("broken");
    });
    // Frame 2 fails on the port and is sent as an event in the same delivery; frame 3 no longer
    // tries a port.
    deliver(frame(2), frame(3));
    expect(ports[0]?.close).toHaveBeenCalled();
    expect(ports).toHaveLength(1);
    expect(window.webContents.send.mock.calls.map(([, { frameIndex }]) => frameIndex)).toEqual([
      2, 3,
    ]);
  });

  // The values are compared letter by letter, so "No" and "off", which aren't in the list, leave
  // the ports on.
  it.each([
    ["0", false],
    ["NO", false],
    ["No", true],
    ["off", true],
  ])("with ports set to %s, uses a port: %s", (value, usesPort) => {
    // Must come before the scheduler is created, as its constructor reads the setting just once.
    vi.stubEnv("RETROVANE_RAW_FRAME_MESSAGE_PORT", value);
    expect(isRawFramePortDeliveryEnabled()).toBe(usesPort);
    createScheduler();
    deliver(frame(1));
    expect(ports).toHaveLength(usesPort ? 1 : 0);
    expect(window.webContents.send).toHaveBeenCalledTimes(usesPort ? 0 : 1);
  });
});
