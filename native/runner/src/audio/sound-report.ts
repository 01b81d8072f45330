/**
 * Sums the frames handed to `add` and, at the first call after a full second, writes the sums to
 * stderr as `name=value` fields. No timer runs, so without calls nothing is written.
 */
const intervalMs = 1000;

interface Backlog {
  bufferedFrames: number;
  capacityFrames: number;
}

/** Tells the host every second how the sound flows; a frame is a sample for each ear. */
export class SoundReport {
  #reportedAt = performance.now();
  #sourceFrames = 0;
  #droppedFrames = 0;
  #totalDroppedFrames = 0;

  add(frames: number, isDropped: boolean, backlog: Backlog, sampleRate: number): void {
    this.#sourceFrames += frames;
    if (isDropped) this.#droppedFrames += frames;
    const passedMs = performance.now() - this.#reportedAt;
    if (passedMs < intervalMs) return;
    if (this.#droppedFrames > 0) {
      this.#totalDroppedFrames += this.#droppedFrames;
      this.#tell("overflow", {
        droppedFrames: this.#droppedFrames,
        totalDroppedFrames: this.#totalDroppedFrames,
      });
    }
    // 48,000 frames at a rate of 48,000 last 1000 ms; if 1010 ms have passed, the drift is -10, so
    // the sound came slower than the clock.
    const sourceDurationMs = (this.#sourceFrames / sampleRate) * 1000;
    this.#tell("metrics", {
      ...backlog,
      driftMs: sourceDurationMs - passedMs,
      outputFrames: this.#sourceFrames - this.#droppedFrames,
      outputRate: sampleRate,
      sourceDurationMs,
      sourceFrames: this.#sourceFrames,
      sourceRate: sampleRate,
    });
    // The moment measured above, so that time spent writing counts towards the next report.
    this.#reportedAt += passedMs;
    this.#sourceFrames = 0;
    this.#droppedFrames = 0;
  }

  #tell(subject: "metrics" | "overflow", figures: Record<string, number>): void {
    const fields = Object.entries(figures).map(([name, value]) => `${name}=${Math.round(value)}`);
    console.error(`Desktop audio ${subject}: ${fields.join(" ")}`);
  }
}
