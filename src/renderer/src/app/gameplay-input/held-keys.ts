/**
 * The keys that are down, as the ticks of the input loop hear it: each press and each release counts
 * for one tick, however quickly they follow each other or however long the page stood still.
 */
export class HeldKeys {
  readonly #down = new Set<string>();
  readonly #changes = new Map<string, ("down" | "up")[]>();

  press(code: string): void {
    if (!this.#isDown(code)) this.#add(code, "down");
  }

  /** Gives whether the key was down. */
  release(code: string): boolean {
    const wasDown = this.#isDown(code);
    if (wasDown) this.#add(code, "up");
    return wasDown;
  }

  clear(): void {
    this.#down.clear();
    this.#changes.clear();
  }

  /** To be called at each tick. */
  advance(): ReadonlySet<string> {
    for (const [code, changes] of this.#changes) {
      if (changes.shift() === "down") this.#down.add(code);
      else this.#down.delete(code);
      if (changes.length === 0) this.#changes.delete(code);
    }
    return this.#down;
  }

  #isDown(code: string): boolean {
    const last = this.#changes.get(code)?.at(-1);
    return last ? last === "down" : this.#down.has(code);
  }

  #add(code: string, change: "down" | "up"): void {
    this.#changes.set(code, [...(this.#changes.get(code) ?? []), change]);
  }
}
