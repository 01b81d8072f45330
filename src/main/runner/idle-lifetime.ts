import type { RunnerStatusSnapshot } from "@retrovane/shared/emulation";

export const idleRunnerStopDelayMs = 5_000;

/** Says when a runner that has played a game has been without one for a while. */
export class IdleRunnerLifetime {
  private hasPlayed = false;
  private timer: NodeJS.Timeout | null = null;

  constructor(private readonly onIdle: () => void) {}

  reconcileIdleRunnerLifetime({ activeSession, phase }: RunnerStatusSnapshot): void {
    if (activeSession) this.hasPlayed = true;
    if (activeSession || phase === "loading" || phase === "starting") {
      this.disarm();
    } else if (this.hasPlayed && phase === "ready" && !this.timer) {
      this.timer = setTimeout(() => {
        this.timer = null;
        this.onIdle();
      }, idleRunnerStopDelayMs).unref();
    }
  }

  /** The next process has not played anything yet. */
  reset(): void {
    this.hasPlayed = false;
    this.disarm();
  }

  private disarm(): void {
    if (this.timer) clearTimeout(this.timer);
    this.timer = null;
  }
}
