/*
 * Checks which runner statuses keep the display awake, and that a run of such statuses shares one
 * blocker. The second test spies on Electron's start and stop without replacing them, so that
 * isStarted can answer for the ids that start gave out.
 */
import type { RunnerPhase, RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import { powerSaveBlocker } from "electron";
import { afterEach, expect, it, vi } from "vitest";
import {
  DesktopGameplayPowerSaveBlocker,
  shouldBlockPowerSaveForRunnerStatus,
} from "./gameplay-power-save-blocker.ts";

afterEach(() => vi.restoreAllMocks());

/**
 * The cast lets a status carry only the two members that the decision reads; without a run state
 * there is no session.
 */
const status = (phase: RunnerPhase, runState?: "running" | "paused") =>
  ({ activeSession: runState ? { runState } : null, phase }) as RunnerStatusSnapshot;

it.each([
  [status("ready", "running"), true],
  [status("ready", "paused"), true],
  [status("loading", "running"), true],
  [status("ready"), false],
  [status("error", "running"), false],
  [status("stopped", "paused"), false],
])("%j keeps the display awake: %s", (snapshot, isAwake) => {
  expect(shouldBlockPowerSaveForRunnerStatus(snapshot)).toBe(isAwake);
});

it("holds one blocker at a time, and replaces one that the system dropped", () => {
  const start = vi.spyOn(powerSaveBlocker, "start");
  const stop = vi.spyOn(powerSaveBlocker, "stop");
  const blocker = new DesktopGameplayPowerSaveBlocker();
  blocker.handleRunnerStatusSnapshot(status("ready", "running"));
  blocker.handleRunnerStatusSnapshot(status("ready", "paused"));
  expect(start.mock.results).toHaveLength(1);
  // Ends the blocker behind the back of its owner, which still holds the id.
  powerSaveBlocker.stop(start.mock.results[0]?.value);
  blocker.handleRunnerStatusSnapshot(status("ready", "running"));
  const [first, second] = start.mock.results.map(({ value }) => value);
  expect(start).toHaveBeenCalledTimes(2);

  blocker.handleRunnerStatusSnapshot(status("stopped"));
  blocker.stop();
  // The first call is the test's own and the second comes from the stopped status. The last stop
  // adds none, since the id is already null.
  expect(stop.mock.calls).toEqual([[first], [second]]);
});
