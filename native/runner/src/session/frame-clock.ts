import { setTimeout as delay, setImmediate as nextTurn } from "node:timers/promises";

const sleepCell = new Int32Array(new SharedArrayBuffer(4));
const timerInaccuracyMs = 1.5;
const longestCatchUpMs = 100;
const delayPerWaitMs = 1;

/** What others who play the same game have to say about when its frames run. */
export interface Pace {
  readonly speed: number;
  /** Resolves when the next frame can run; true if that took waiting. */
  awaitFrame(): Promise<boolean>;
  interrupt(): void;
}

/** Asks for frames at even distances. Only this looks at the time; a frame itself never does. */
export class FrameClock {
  readonly #runFrame: () => Promise<void>;
  readonly #getPace: () => Pace | null;
  /** Stands for the time between one start and its stop. */
  #run: object | null = null;

  constructor(runFrame: () => Promise<void>, getPace: () => Pace | null = () => null) {
    this.#runFrame = runFrame;
    this.#getPace = getPace;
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
      const pace = this.#getPace();
      // Who always comes first gets later bit by bit, until nobody has to wait; what held everybody
      // up once is caught up with.
      if (await pace?.awaitFrame()) due += delayPerWaitMs;
      if (this.#run !== run) return;
      await this.#runFrame();
      // Each frame is due one distance after the last was due, not after it ran: nothing adds up.
      const distance = 1000 / (framesPerSecond * (pace?.speed ?? 1));
      due = Math.max(due, performance.now() - longestCatchUpMs) + distance;
    }
  }

  stop(): void {
    this.#run = null;
    this.#getPace()?.interrupt();
  }
}

async function waitUntil(due: number): Promise<void> {
  // A timer up to shortly before, so that messages are read in between.
  const wait = due - performance.now() - timerInaccuracyMs;
  await (wait >= 1 ? delay(Math.floor(wait)) : nextTurn());
  const rest = due - performance.now();
  if (rest > 0) Atomics.wait(sleepCell, 0, 0, rest);
}
