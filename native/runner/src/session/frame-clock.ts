import { setTimeout as delay, setImmediate as nextTurn } from "node:timers/promises";

const sleepCell = new Int32Array(new SharedArrayBuffer(4));
const timerInaccuracyMs = 1.5;
const longestCatchUpMs = 100;

/** Asks for frames at even distances. Only this looks at the time; a frame itself never does. */
export class FrameClock {
  readonly #runFrame: () => Promise<void>;
  /** Stands for the time between one start and its stop. */
  #run: object | null = null;

  constructor(runFrame: () => Promise<void>) {
    this.#runFrame = runFrame;
  }

  get running(): boolean {
    return this.#run !== null;
  }

  async start(framesPerSecond: number): Promise<void> {
    const run = {};
    this.#run = run;
    let due = performance.now();
    for (;;) {
      await waitUntil(due);
      if (this.#run !== run) return;
      await this.#runFrame();
      // Each frame is due one distance after the last was due, not after it ran: nothing adds up.
      due = Math.max(due, performance.now() - longestCatchUpMs) + 1000 / framesPerSecond;
    }
  }

  stop(): void {
    this.#run = null;
  }
}

async function waitUntil(due: number): Promise<void> {
  // A timer up to shortly before, so that messages are read in between.
  const wait = due - performance.now() - timerInaccuracyMs;
  await (wait >= 1 ? delay(Math.floor(wait)) : nextTurn());
  const rest = due - performance.now();
  if (rest > 0) Atomics.wait(sleepCell, 0, 0, rest);
}
