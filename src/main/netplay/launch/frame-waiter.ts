/*
 * Turns the runner's frame and status events into one promise, which settles with the frame that
 * completes the count or fails on a timeout or a change of session, whichever comes first. Each
 * call holds its own counter, timer and subscriptions, so waits don't disturb one another.
 */
import type { FrameReadyEventPayload } from "@retrovane/shared/emulation";
import { defaultWarmupPolicy } from "@retrovane/shared/netplay";
import type { RunnerProcessManager } from "../../runner/runner-process-manager.ts";

/** Waits until a freshly loaded game has really produced frames. */
export class RunnerFrameWaiter {
  constructor(
    private readonly runner: Pick<RunnerProcessManager, "subscribe" | "subscribeToFrames">,
  ) {}

  waitForSessionFrames({
    minimumFrameCount = defaultWarmupPolicy.frameCount,
    sessionId,
    timeoutMs = defaultWarmupPolicy.timeoutMs,
  }: {
    minimumFrameCount?: number;
    sessionId: string;
    timeoutMs?: number;
  }): Promise<FrameReadyEventPayload> {
    // Holds what undoes the timer and both subscriptions. It is filled while the promise is being
    // constructed, so it is ready when `finally` runs.
    const endings: (() => void)[] = [];
    const frames = new Promise<FrameReadyEventPayload>((resolve, reject) => {
      let frameCount = 0;
      const timer = setTimeout(() => {
        const seen =
          frameCount === 0 ? "no frames were rendered" : `${frameCount} frame(s) rendered`;
        reject(new Error(`Timed out waiting for netplay startup frames; ${seen}.`));
      }, timeoutMs);
      endings.push(
        () => clearTimeout(timer),
        this.runner.subscribeToFrames((frame) => {
          if (frame.sessionId !== sessionId) return;
          frameCount += 1;
          if (frameCount >= minimumFrameCount) resolve(frame);
        }),
        this.runner.subscribe(({ activeSession }) => {
          // A status without an active session is passed over: the wait then goes on until the
          // timeout, unless frames or another session come.
          if (activeSession && activeSession.sessionId !== sessionId) {
            reject(new Error("Emulator session changed before netplay warmup finished."));
          }
        }),
      );
    });
    // Runs after success and failure alike, so no timer or listener outlives the wait.
    return frames.finally(() => {
      for (const end of endings) end();
    });
  }
}
