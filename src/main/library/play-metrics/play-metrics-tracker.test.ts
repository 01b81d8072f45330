/*
 * Tests play time from the runner's status snapshots through to the stored metrics, with a real
 * file in a test folder and a fake clock. Helpers send a snapshot, move the clock and read the
 * file back. The last table checks the labels for the time since a game was played, against the
 * same fixed start.
 */
import { createTestFolder } from "@retrovane/node-kit/testing/test-files";
import type { RunnerActiveSession, RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { createLastPlayedLabel } from "./last-played-label.ts";
import { DesktopLibraryGamePlayMetricsFile } from "./play-metrics-file.ts";
import { DesktopPlayMetricsTracker } from "./play-metrics-tracker.ts";

/**
 * vi.mock is lifted above the imports, so the object its factory uses has to be hoisted too. Each
 * test then fills in its own folder.
 */
const userData = vi.hoisted(() => ({ path: "" }));
vi.mock("electron", () => ({ app: { getPath: () => userData.path } }));

const start = new Date("2026-05-01T12:00:00.000Z");
const recordFailure = vi.fn();
const notifyChanged = vi.fn();
let file: DesktopLibraryGamePlayMetricsFile;
let tracker: DesktopPlayMetricsTracker;

beforeEach(async () => {
  userData.path = await createTestFolder();
  // Only the clock and the intervals are faked. Other timers stay real, so that file work and
  // polling can go on while the clock stands still.
  vi.useFakeTimers({ now: start, toFake: ["Date", "setInterval", "clearInterval"] });
  file = new DesktopLibraryGamePlayMetricsFile(new DesktopManagedLibraryPathResolver());
  tracker = new DesktopPlayMetricsTracker(file, { notifyChanged }, { recordFailure });
});
afterEach(() => {
  vi.useRealTimers();
  // The two mock functions are shared by all tests, and their call counts would otherwise add up.
  vi.clearAllMocks();
});

/**
 * Null stands for no active session. Otherwise the given members override a running session "1" of
 * game "a".
 */
const runs = (session: Partial<RunnerActiveSession> | null) =>
  tracker.handleRunnerStatusSnapshot({
    activeSession: session && { gameId: "a", runState: "running", sessionId: "1", ...session },
  } as RunnerStatusSnapshot);

const playFor = (seconds: number) => vi.advanceTimersByTime(seconds * 1000);
const readMetrics = async () => (await file.read()).playMetricsByLibraryGameId;

describe("play time", () => {
  it("is stored every 30 seconds and when the game closes, in whole seconds", async () => {
    await runs({});
    playFor(30.2);
    // Advancing the clock fires the interval but doesn't wait for its write, hence the polling.
    await expect.poll(async () => (await readMetrics()).a?.secondsPlayed).toBe(30);
    playFor(65.2);
    await runs({ title: "The same session" });
    await runs(null);
    // 30.2 and 65.2 seconds make 95.4, stored as 95. The repeated snapshot of the same session
    // must not raise playCount.
    expect(await readMetrics()).toEqual({
      a: { lastPlayedAt: start.toISOString(), playCount: 1, secondsPlayed: 95 },
    });
    playFor(600);
    await runs(null);
    expect((await readMetrics()).a?.secondsPlayed).toBe(95);
  });

  it("leaves pauses out", async () => {
    await runs({ runState: "paused" });
    playFor(100);
    await runs({});
    playFor(10.6);
    await runs({ runState: "paused" });
    playFor(100);
    await runs({});
    playFor(10.6);
    await runs(null);
    // Each stretch of 10.6 seconds counts as 10, so the sum is 20 and not 21. The session began
    // paused and still counts as one play.
    expect((await readMetrics()).a).toMatchObject({ playCount: 1, secondsPlayed: 20 });
  });

  it.each([8, -8])("leaves out %s hours for which the clock jumps", async (hours) => {
    await runs({});
    // Moves the clock without playing through the hours between. The expected 30 seconds are one
    // storing interval, not the 28,810 that the clock shows after a jump of 8 hours and 10 seconds
    // of play.
    vi.setSystemTime(start.getTime() + hours * 3_600_000);
    playFor(10);
    await runs(null);
    expect((await readMetrics()).a?.secondsPlayed).toBe(30);
  });

  it("that can't be stored before a pause is stored after it", async () => {
    await runs({});
    playFor(5);
    vi.spyOn(file, "addPlayedSeconds").mockRejectedValueOnce(new Error("disk full"));
    await runs({ runState: "paused" });
    playFor(100);
    await runs({});
    playFor(7);
    await runs(null);
    // The 5 seconds whose write failed are kept and stored with the later 7. The 100 paused ones
    // are not.
    expect((await readMetrics()).a?.secondsPlayed).toBe(12);
  });

  it("goes to each game when one is loaded right after another", async () => {
    await runs({});
    playFor(5);
    // No snapshot without a session comes between, so the new session must close the old one by
    // itself.
    await runs({ gameId: "b", sessionId: "2" });
    playFor(7);
    await runs(null);
    expect(await readMetrics()).toMatchObject({
      a: { playCount: 1, secondsPlayed: 5 },
      b: { playCount: 1, secondsPlayed: 7 },
    });
  });

  it("that can't be stored is reported, and never counts the time after the game", async () => {
    await runs({});
    playFor(5);
    vi.spyOn(file, "addPlayedSeconds").mockRejectedValueOnce(new Error("disk full"));
    await runs(null);
    expect(recordFailure).toHaveBeenCalledWith("runner-status-update", new Error("disk full"));
    playFor(3600);
    // An hour has passed since the failed write. The 5 lost seconds may stay lost, but neither
    // they nor that hour may go to the next session.
    await runs({ sessionId: "2" });
    await runs(null);
    expect((await readMetrics()).a).toMatchObject({ playCount: 2, secondsPlayed: 0 });
  });
});

it("announces when a session starts and ends, and leaves the game in peace between", async () => {
  await runs({});
  await runs({});
  playFor(60);
  // Waits until the interval has stored something, so that the next line proves such writes are
  // not announced.
  await expect.poll(async () => (await readMetrics()).a?.secondsPlayed).toBe(60);
  expect(notifyChanged).toHaveBeenCalledTimes(1);
  await runs(null);
  // A second snapshot without a session must not announce the end again.
  await runs(null);
  expect(notifyChanged).toHaveBeenCalledTimes(2);
});

// The clock stands at noon on May 1. 13:00 the day before is 23 hours ago and thus "today", 11:00
// is 25 hours and "yesterday". Exactly seven days switches to the date.
it.each([
  [null, "Not played on desktop yet"],
  ["yesterday", "Not played on desktop yet"],
  ["2026-05-01T13:00:00.000Z", "Played today"],
  ["2026-04-30T13:00:00.000Z", "Played today"],
  ["2026-04-30T11:00:00.000Z", "Played yesterday"],
  ["2026-04-24T13:00:00.000Z", "Played 6 days ago"],
  ["2026-04-24T12:00:00.000Z", `Played ${new Date("2026-04-24T12:00:00Z").toLocaleDateString()}`],
])("last played %s: %s", (lastPlayedAt, label) => {
  expect(createLastPlayedLabel({ lastPlayedAt, playCount: 1, secondsPlayed: 1 })).toBe(label);
});
