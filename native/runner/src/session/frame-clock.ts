const sleepCell = new Int32Array(new SharedArrayBuffer(4));
const timerInaccuracyMs = 1.5;
const longestCatchUpMs = 100;

/** Calls `onFrame` at even distances. Only this looks at the time; a frame itself never does. */
export class FrameClock {
  readonly #onFrame: () => void;
  #framesPerSecond = 60;
  #due = 0;
  #timer: NodeJS.Timeout | null = null;
  #immediate: NodeJS.Immediate | null = null;

  constructor(onFrame: () => void) {
    this.#onFrame = onFrame;
  }

  get running(): boolean {
    return this.#timer !== null || this.#immediate !== null;
  }

  start(framesPerSecond: number): void {
    this.stop();
    this.#framesPerSecond = framesPerSecond;
    this.#due = performance.now();
    this.#schedule();
  }

  stop(): void {
    if (this.#timer) clearTimeout(this.#timer);
    if (this.#immediate) clearImmediate(this.#immediate);
    this.#timer = null;
    this.#immediate = null;
  }

  /** A timer up to shortly before the frame is due, so that messages are read in between. */
  #schedule(): void {
    const wait = this.#due - performance.now() - timerInaccuracyMs;
    if (wait >= 1) this.#timer = setTimeout(this.#run, Math.floor(wait));
    else this.#immediate = setImmediate(this.#run);
  }

  #run = (): void => {
    this.#timer = null;
    this.#immediate = null;
    const early = this.#due - performance.now();
    if (early > 0) Atomics.wait(sleepCell, 0, 0, early);
    else if (early < -longestCatchUpMs) this.#due = performance.now();
    // Each frame is due one distance after the last was due, not after it ran: nothing adds up.
    this.#due += 1000 / this.#framesPerSecond;
    this.#schedule();
    this.#onFrame();
  };
}
