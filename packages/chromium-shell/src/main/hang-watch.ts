const checkIntervalMs = 5_000;
const patienceInChecks = 2;

/** Notices when a page no longer answers, and when it does again. */
export class HangWatch {
  readonly #ask: () => void;
  readonly #onChange: (hangs: boolean) => void;
  #timer: NodeJS.Timeout | undefined;
  #unansweredChecks = 0;

  constructor(ask: () => void, onChange: (hangs: boolean) => void) {
    this.#ask = ask;
    this.#onChange = onChange;
  }

  start(): void {
    this.stop();
    this.#unansweredChecks = 0;
    this.#timer = setInterval(() => this.#check(), checkIntervalMs).unref();
  }

  stop(): void {
    clearInterval(this.#timer);
  }

  noteAnswer(): void {
    const hung = this.#unansweredChecks > patienceInChecks;
    this.#unansweredChecks = 0;
    if (hung) this.#onChange(false);
  }

  /** Counting checks, not time, a computer that slept isn't taken for a page that hangs. */
  #check(): void {
    this.#unansweredChecks++;
    if (this.#unansweredChecks === patienceInChecks + 1) this.#onChange(true);
    this.#ask();
  }
}
