/*
 * Tests the small trackers one by one, without a relay or a real clock. Time is either passed in
 * as a number or moved by fake timers, so the limits can be hit to the millisecond. The tables and
 * sequences sit right at those limits, one step to each side, and so pin down which side the limit
 * itself belongs to.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { FrameClockTracker } from "./frame-clock-tracker.ts";
import { HeartbeatTracker } from "./heartbeat-tracker.ts";
import type { NetplayInputBatch } from "./input-channel.ts";
import { NetplayInputFrameBatcher } from "./input-frame-batcher.ts";
import { PauseCoordinator } from "./pause-coordinator.ts";
import { RuntimeTelemetryTracker } from "./runtime-telemetry-tracker.ts";
import { StateHashReporter } from "./state-hash-reporter.ts";

beforeEach(() => {
  vi.useFakeTimers();
});
// Gives the real timers back even after a failed test.
afterEach(() => {
  vi.useRealTimers();
});

// Catching up starts 3 frames behind the relay: 97 of 100 does, 98 doesn't. Stalling starts beyond
// 60 frames ahead: 160 is still fine, 161 is not.
test.each([
  [40, 100, { catchUp: true, stalled: false }],
  [97, 100, { catchUp: true, stalled: false }],
  [98, 100, { catchUp: false, stalled: false }],
  [160, 100, { catchUp: false, stalled: false }],
  [161, 100, { catchUp: false, stalled: true }],
])("at frame %i with the relay at %i: %o", (localFrame, frame, expected) => {
  const clock = new FrameClockTracker();
  const serverFrame = { canonicalFrame: frame, frame, roomEpoch: 1, sessionEpoch: 1 };
  // Without a local frame there is no distance to judge, so both flags are false.
  expect(clock.applyServerFrame(serverFrame)).toMatchObject({ catchUp: false, stalled: false });
  clock.markLocalFrame(localFrame);
  // A late server frame with a lower number must not turn the clock back, so 100 is expected
  // below.
  clock.applyServerFrame({ ...serverFrame, canonicalFrame: 1, frame: 1 });
  expect(clock.snapshot()).toMatchObject({ ...expected, canonicalFrame: 100, serverFrame: 100 });
});

test("sends input frames in pairs, a single one after 8 ms, and never mixes two sessions", () => {
  const sent: string[] = [];
  const flush = ({ frames, sessionEpoch }: NetplayInputBatch) =>
    sent.push(`${sessionEpoch}: ${frames.map(({ frame }) => frame)}`);
  const batcher = new NetplayInputFrameBatcher({ flush });
  const add = (frame: number, sessionEpoch = 3) =>
    batcher.enqueue(
      { playerIndex: 1, roomEpoch: 1, sessionEpoch },
      { frame, payload: [], playerIndex: 1 },
    );
  // Frame 2 comes 5 ms after frame 1 and completes the pair. Frame 3 then waits with 8 ms of its
  // own, so 7 ms later it is still held.
  add(1);
  vi.advanceTimersByTime(5);
  add(2);
  add(3);
  vi.advanceTimersByTime(7);
  expect(sent).toEqual(["3: 1,2"]);
  // The first frame of session 4 pushes frame 3 out alone and at once, and then waits its own 8
  // ms.
  add(4, 4);
  expect(sent).toEqual(["3: 1,2", "3: 3"]);
  vi.advanceTimersByTime(8);
  expect(sent).toEqual(["3: 1,2", "3: 3", "4: 4"]);
  // Clearing drops the waiting frame together with its timer.
  add(5);
  batcher.clear();
  vi.advanceTimersByTime(100);
  expect(sent).toHaveLength(3);
  expect(vi.getTimerCount()).toBe(0);
});

// The ack comes at time 0, so the number is also the length of the silence. Both limits belong to
// the worse state, and a clock that runs backwards counts as fresh.
test.each([
  [14_999, "fresh"],
  [15_000, "stale"],
  [30_000, "recoveryTimedOut"],
  [-5_000, "fresh"],
])("a relay silent for %i ms is %s", (nowMs, health) => {
  const heartbeat = new HeartbeatTracker();
  // Before the first ack there is no silence to measure, whatever the time.
  expect(heartbeat.health(nowMs)).toBe("fresh");
  heartbeat.markAck({ eventSeq: 1 }, 0);
  expect(heartbeat.health(nowMs)).toBe(health);
});

test("reports a state hash every 600 frames", () => {
  const reporter = new StateHashReporter();
  // Blanks and capitals on purpose: the message must hold the trimmed hash in small letters.
  const sha256 = ` ${"AB".repeat(32)} `;
  const epochs = { roomEpoch: 1, sessionEpoch: 1 };
  expect(reporter.shouldReport(300)).toBe(false);
  // Only a wanted frame is submitted, so 599 is measured from 0, the second 600 from the first,
  // and 1199 from 600, which is 599 frames and too few.
  const reported = [0, 599, 600, 600, 1199, 1200].filter((frame) => {
    const isWanted = reporter.shouldReport(frame);
    if (isWanted) reporter.stateHashMessage({ ...epochs, frame, sha256 });
    return isWanted;
  });
  expect(reported).toEqual([0, 600, 1200]);
  // Building a message doesn't ask whether the frame is due; it only rounds 1800.9 down.
  const { report } = reporter.stateHashMessage({ ...epochs, frame: 1800.9, sha256 });
  expect(report).toEqual({ frame: 1800, sha256: "ab".repeat(32) });
  expect(() => reporter.stateHashMessage({ ...epochs, frame: 1, sha256: "ab" })).toThrow("SHA-256");
  expect(() => reporter.shouldReport(-1)).toThrow("non-negative");
});

test("smooths the line's jitter and counts from report to report", () => {
  const telemetry = new RuntimeTelemetryTracker();
  for (const ms of [100, 120, 90]) telemetry.recordRoundTrip(ms);
  telemetry.recordStall();
  telemetry.recordCatchUpFrames(2_000_000);
  telemetry.markLocalFrame(12.5);
  telemetry.markLocalFrame(11);
  const heartbeat = new HeartbeatTracker().heartbeatMessage({
    latestEventSeq: 5,
    roomEpoch: 1,
    runtimeState: "playing",
    sessionEpoch: 1,
    telemetry,
  });
  // The round trips differ by 20 and then by 30, so the jitter is 20 + (30 - 20) / 16 = 20.625,
  // reported as 21. The two million frames are cut to the largest value.
  const network = { catchUpFrames: 1_000_000, jitterMs: 21, roundTripMs: 90, stallCount: 1 };
  expect(heartbeat).toMatchObject({ localFrame: 12, network });
  // The counts are 0 in this report because the heartbeat message above has already consumed them.
  // The round trip is a reading and stays, cut from 70,000 to 60,000.
  telemetry.recordRoundTrip(70_000);
  expect(telemetry.consume().network).toMatchObject({
    catchUpFrames: 0,
    roundTripMs: 60_000,
    stallCount: 0,
  });
});

test("answers for the pause in force alone", () => {
  const pause = new PauseCoordinator(() => "request");
  const epochs = { roomEpoch: 1, sessionEpoch: 1 };
  expect(() => pause.requestResume({ ...epochs, reason: "menu" })).toThrow("No active pause.");
  pause.apply({
    holders: [],
    pauseAtFrame: 9,
    pausedAtFrame: null,
    reason: "menu",
    requestedByPlayerIndex: 0,
    sequence: 7,
    state: "pausing",
  });
  // Number 6 is not the pause in force, so it changes nothing, and the answer below still carries
  // number 7.
  pause.clear(6);
  expect(pause.pauseReached({ ...epochs, pausedAtFrame: 9 })).toEqual({
    ...epochs,
    pausedAtFrame: 9,
    sequence: 7,
    type: "sessionPauseReached",
  });
  pause.clear(7);
  expect(pause.current()).toBeNull();
});
