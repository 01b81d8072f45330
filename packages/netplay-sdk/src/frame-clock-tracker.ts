/*
 * Gathers frame numbers from the relay, the local game and the other player, and derives whether
 * this side lags or runs too far ahead. Relay news arrives as a room's clock view or as a server
 * frame, and both take the same path. The judgement compares the local frame with the relay's
 * released frame; the peer's frame is merely reported.
 */
import type { NetplayFrameClockView, NetplayRoom } from "@retrovane/shared/netplay";
import type { NetplayServerFrame } from "./input-channel.ts";
import type { NetplayInputFrame } from "./room-messages.ts";

export const defaultCatchUpFrames = 3;
export const defaultStallFrames = 60;

export interface NetplayFrameClockSnapshot {
  canonicalFrame: number;
  /** The game here is behind the relay, and should run faster. */
  catchUp: boolean;
  localFrame: number | null;
  peerReadFrame: number | null;
  roomFrame: number;
  serverFrame: number;
  /** The game here is too far ahead of the relay. */
  stalled: boolean;
}

/**
 * How far relay, this player and the other one have come, for reports; nothing but a reset goes
 * back. The runner sets the game's pace by itself.
 */
export class FrameClockTracker {
  #canonicalFrame = 0;
  #serverFrame = 0;
  #localFrame: number | null = null;
  #peerReadFrame: number | null = null;
  readonly #catchUpFrames: number;
  readonly #stallFrames: number;

  constructor({ catchUpFrames = defaultCatchUpFrames, stallFrames = defaultStallFrames } = {}) {
    this.#catchUpFrames = catchUpFrames;
    this.#stallFrames = stallFrames;
  }

  applyRoom(room: Pick<NetplayRoom, "frameClock">): void {
    this.applyFrameClockView(room.frameClock);
  }

  applyFrameClockView({ canonicalFrame, releasedFrame }: NetplayFrameClockView): void {
    // Taking the larger value keeps late or repeated messages from turning the clock back: 12
    // after 15 leaves 15.
    this.#canonicalFrame = Math.max(this.#canonicalFrame, canonicalFrame);
    if (typeof releasedFrame === "number") {
      this.#serverFrame = Math.max(this.#serverFrame, releasedFrame);
    }
  }

  applyServerFrame({ canonicalFrame, frame }: NetplayServerFrame): NetplayFrameClockSnapshot {
    // `nextReleaseFrame` completes the view's type; it isn't read on the way.
    this.applyFrameClockView({ canonicalFrame, nextReleaseFrame: frame + 1, releasedFrame: frame });
    return this.snapshot();
  }

  markLocalFrame(frame: number): NetplayFrameClockSnapshot {
    this.#localFrame = Math.max(this.#localFrame ?? 0, frame);
    return this.snapshot();
  }

  markPeerInputFrame({ frame }: NetplayInputFrame): NetplayFrameClockSnapshot {
    this.#peerReadFrame = Math.max(this.#peerReadFrame ?? 0, frame);
    return this.snapshot();
  }

  snapshot(): NetplayFrameClockSnapshot {
    // With the defaults and a server frame of 100, a local frame of 97 gives -3 and asks for
    // catching up, 160 gives 60 and is still allowed, and 161 counts as stalled. Before the first
    // local frame neither flag is set.
    const ahead = this.#localFrame === null ? 0 : this.#localFrame - this.#serverFrame;
    return {
      canonicalFrame: this.#canonicalFrame,
      catchUp: this.#localFrame !== null && -ahead >= this.#catchUpFrames,
      localFrame: this.#localFrame,
      peerReadFrame: this.#peerReadFrame,
      roomFrame: this.#canonicalFrame,
      serverFrame: this.#serverFrame,
      stalled: this.#localFrame !== null && ahead > this.#stallFrames,
    };
  }

  reset(): void {
    this.#canonicalFrame = 0;
    this.#serverFrame = 0;
    this.#localFrame = null;
    this.#peerReadFrame = null;
  }
}
