/** What time it is for the services; tests move it. */
export class MovableClock {
  #offsetMs = 0;

  now(): number {
    return Date.now() + this.#offsetMs;
  }

  move(byMs: number): void {
    this.#offsetMs += byMs;
  }
}
