import type { NetplayInputFrame } from "@retrovane/netplay-sdk";

/** Far more than players can be ahead of each other. */
const mostHeldFrames = 600;

/** Lets the players' inputs through in order, up to the frame at which they pause. */
export class FrameGate {
  /** By player: the frame whose input comes next. */
  readonly #expected: number[];
  #closedFrom = Number.POSITIVE_INFINITY;
  #held: NetplayInputFrame[] = [];

  constructor(playerCount: number, startFrame: number) {
    this.#expected = new Array(playerCount).fill(startFrame);
  }

  /** The first frame for which a player's input is missing. */
  get nextReleaseFrame(): number {
    return Math.min(...this.#expected);
  }

  /** What may go on to the other player now; what is late or repeated never does. */
  take(inputs: readonly NetplayInputFrame[]): NetplayInputFrame[] {
    return inputs.filter((input) => {
      const { frame, playerIndex } = input;
      if (frame >= this.#closedFrom) {
        if (this.#held.length < mostHeldFrames) this.#held.push(input);
        return false;
      }
      if (frame !== this.#expected[playerIndex]) return false;
      this.#expected[playerIndex] = frame + 1;
      return true;
    });
  }

  closeFrom(frame: number): void {
    this.#closedFrom = frame;
  }

  /** Returns what has waited, in the order in which it came. */
  open(): NetplayInputFrame[] {
    this.#closedFrom = Number.POSITIVE_INFINITY;
    const held = this.#held;
    this.#held = [];
    return held;
  }
}
