import type { NetplayRoomPause } from "@retrovane/shared/netplay";

/** A pause that every player reaches at the same frame, and that lasts until nobody holds it. */
export class SessionPause {
  readonly #holders = new Map<number, string>();
  readonly #reachedAt = new Map<number, number>();

  constructor(
    readonly sequence: number,
    readonly pauseAtFrame: number,
    private readonly playerCount: number,
    private readonly requestedByPlayerIndex: number,
    private readonly reason: string,
  ) {
    this.hold(requestedByPlayerIndex, reason);
  }

  get isHeld(): boolean {
    return this.#holders.size > 0;
  }

  get isReached(): boolean {
    return this.#reachedAt.size === this.playerCount;
  }

  /** The furthest that a player has come. */
  get pausedAtFrame(): number {
    return Math.max(...this.#reachedAt.values());
  }

  get view(): NetplayRoomPause {
    return {
      holders: Array.from(this.#holders, ([playerIndex, reason]) => ({ playerIndex, reason })),
      pauseAtFrame: this.pauseAtFrame,
      pausedAtFrame: this.isReached ? this.pausedAtFrame : null,
      reason: this.reason,
      requestedByPlayerIndex: this.requestedByPlayerIndex,
      sequence: this.sequence,
      state: this.isReached ? "paused" : "pausing",
    };
  }

  hold(playerIndex: number, reason: string): void {
    this.#holders.set(playerIndex, reason);
  }

  /** False for a player who doesn't hold it. */
  letGo(playerIndex: number): boolean {
    return this.#holders.delete(playerIndex);
  }

  reach(playerIndex: number, frame: number): void {
    this.#reachedAt.set(playerIndex, frame);
  }
}
