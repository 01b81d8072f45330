/** How evenly pictures come, from one snapshot to the next. */
export class DesktopNetplayFrameRateTracker {
  /**
   * Null until the first frame or snapshot, so the time before the first frame doesn't lower the
   * first rate.
   */
  private windowStartedAtMs: number | null = null;
  private intervalsMs: number[] = [];
  private emittedFrames = 0;
  /**
   * Stays across snapshots, so a gap that spans two windows counts in the later one.
   */
  private lastFrame: { atMs: number; frameIndex: number } | null = null;
  private frameIndexAtSnapshot: number | null = null;

  recordFrame({ frameIndex }: { frameIndex: number }, nowMs: number): void {
    this.windowStartedAtMs ??= nowMs;
    if (this.lastFrame) this.intervalsMs.push(Math.max(0, nowMs - this.lastFrame.atMs));
    this.emittedFrames += 1;
    this.lastFrame = { atMs: nowMs, frameIndex };
  }

  takeSnapshot(nowMs: number) {
    const { emittedFrames, frameIndexAtSnapshot } = this;
    const frameIndex = this.lastFrame?.frameIndex ?? null;
    // At least 1 ms, so the rate never divides by zero.
    const elapsedMs = Math.max(1, nowMs - (this.windowStartedAtMs ?? nowMs));
    // With no earlier index to compare, the advance equals the frames seen and none count as
    // skipped. From index 1 to 41 with 20 frames seen, 20 were skipped. An index that fell, as
    // after a restart, counts as no advance.
    const advance =
      frameIndex === null || frameIndexAtSnapshot === null
        ? emittedFrames
        : Math.max(0, frameIndex - frameIndexAtSnapshot);
    // Sorts the list in place, which is fine as the next window gets a new one.
    const intervalsMs = this.intervalsMs.sort((one, other) => one - other);
    this.windowStartedAtMs = nowMs;
    this.intervalsMs = [];
    this.emittedFrames = 0;
    this.frameIndexAtSnapshot = frameIndex;
    return {
      emittedFrames,
      estimatedSkippedFrameEvents: Math.max(0, advance - emittedFrames),
      fps: (emittedFrames / elapsedMs) * 1000,
      frameIndex,
      intervalMsMax: intervalsMs.at(-1) ?? null,
      intervalMsP95: intervalsMs[Math.ceil(intervalsMs.length * 0.95) - 1] ?? null,
    };
  }
}
