/*
 * Chooses how many frames a core needs, waits until the session has rendered them and then pauses
 * it. When the wait fails, by timeout or by a change of session, the error goes to the caller and
 * the game isn't paused.
 */
import {
  defaultWarmupPolicy,
  type NetplayCoreIdentity,
  resolveDesktopNetplayControllerRuntimePolicy,
} from "@retrovane/shared/netplay";
import type { RunnerProcessManager } from "../../runner/runner-process-manager.ts";
import type { RunnerFrameWaiter } from "./frame-waiter.ts";

/**
 * The default steps in both for a core without a controller policy and for a policy without
 * `startupWarmup`.
 */
function resolveDesktopNetplayStartupWarmupPolicy(identity: NetplayCoreIdentity) {
  return (
    resolveDesktopNetplayControllerRuntimePolicy(identity)?.startupWarmup ?? defaultWarmupPolicy
  );
}

/** Lets a fresh game get past what its core does at first, then pauses it. */
export class DesktopNetplaySessionWarmupService {
  constructor(
    private readonly frames: RunnerFrameWaiter,
    private readonly runner: RunnerProcessManager,
  ) {}

  async pauseAfterStartupFrames({
    sessionId,
    ...identity
  }: NetplayCoreIdentity & { sessionId: string }): Promise<void> {
    const { frameCount, timeoutMs } = resolveDesktopNetplayStartupWarmupPolicy(identity);
    await this.frames.waitForSessionFrames({ minimumFrameCount: frameCount, sessionId, timeoutMs });
    await this.runner.pause({ sessionId });
  }
}
