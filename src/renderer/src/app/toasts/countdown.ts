/** Ends once; stands still between `hold` and `run`. */
export class Countdown {
  readonly #onEnd: () => void;
  #durationMs: number;
  /**
   * What was left at the last start or stop; it isn't kept up while the timer runs.
   */
  #remainingMs: number;
  #startedAt = 0;
  /**
   * Set means started. It stays set after the end, so run alone can't start it again.
   */
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(durationMs: number, onEnd: () => void) {
    this.#durationMs = durationMs;
    this.#remainingMs = durationMs;
    this.#onEnd = onEnd;
  }

  run(): void {
    if (this.#timer !== undefined) return;
    this.#startedAt = performance.now();
    this.#timer = setTimeout(this.#onEnd, this.#remainingMs);
  }

  hold(): void {
    if (this.#timer === undefined) return;
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#remainingMs -= performance.now() - this.#startedAt;
  }

  /** Counts as if it had begun with this duration. */
  shortenTo(durationMs: number): void {
    if (durationMs >= this.#durationMs) return;
    const isRunning = this.#timer !== undefined;
    // Brings the remaining time up to date first. With 3000 of 6000 ms gone, shortening to 2200
    // leaves 3000 - 3800 = -800, which ends as soon as timers run.
    this.hold();
    this.#remainingMs -= this.#durationMs - durationMs;
    this.#durationMs = durationMs;
    if (isRunning) this.run();
  }
}
