/*
 * Turns runner statuses into at most one held Electron blocker, known by its id. Starting and
 * stopping may both be repeated: a second call in the same direction changes nothing.
 */
import type { RunnerStatusSnapshot } from "@retrovane/shared/emulation";
import { powerSaveBlocker } from "electron";

/** Keeps the display awake while a game is loaded. */
export class DesktopGameplayPowerSaveBlocker {
  private blockerId: number | null = null;

  handleRunnerStatusSnapshot(status: RunnerStatusSnapshot): void {
    if (shouldBlockPowerSaveForRunnerStatus(status)) this.start();
    else this.stop();
  }

  start(): void {
    // The id alone doesn't prove that the blocker still runs, so one that ended elsewhere is
    // replaced here.
    if (this.blockerId !== null && powerSaveBlocker.isStarted(this.blockerId)) return;
    this.blockerId = powerSaveBlocker.start("prevent-display-sleep");
  }

  stop(): void {
    if (this.blockerId === null) return;
    if (powerSaveBlocker.isStarted(this.blockerId)) powerSaveBlocker.stop(this.blockerId);
    this.blockerId = null;
  }
}

export function shouldBlockPowerSaveForRunnerStatus(status: RunnerStatusSnapshot): boolean {
  // A paused game counts too, as does a session in the phase "loading".
  const runnerIsUp = !["error", "missing", "stopped"].includes(status.phase);
  return runnerIsUp && status.activeSession !== null;
}
