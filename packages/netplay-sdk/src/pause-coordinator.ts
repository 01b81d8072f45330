/*
 * Holds the pause last given to `apply` and builds the client messages that ask for a pause,
 * report that it was reached or ask for its end. The builders return plain objects and leave the
 * held pause alone; sending them is up to the caller. `pauseReached` and `requestResume` read
 * their sequence from the held pause, so `apply` has to come before them.
 */
import type { NetplayRoomPause } from "@retrovane/shared/netplay";
import type { NetplayClientMessage, NetplayEpochs } from "./room-messages.ts";

interface RequestOptions extends NetplayEpochs {
  reason: string;
  requestId?: string;
}

type MessageOf<Type extends string> = Extract<NetplayClientMessage, { type: Type }>;

/** Knows the room's pause, and words what a player says about it. */
export class PauseCoordinator {
  #pause: NetplayRoomPause | null = null;

  constructor(private readonly createRequestId: () => string = () => crypto.randomUUID()) {}

  current(): NetplayRoomPause | null {
    return this.#pause;
  }

  apply(pause: NetplayRoomPause): void {
    this.#pause = pause;
  }

  /**
   * Compares numbers so that the late end of an older pause can't drop a newer one: with sequence
   * 2 held, `clear(1)` changes nothing.
   */
  clear(sequence: number): void {
    if (this.#pause?.sequence === sequence) this.#pause = null;
  }

  reset(): void {
    this.#pause = null;
  }

  requestPause({
    localFrame,
    reason,
    requestId = this.createRequestId(),
    roomEpoch,
    sessionEpoch,
  }: RequestOptions & { localFrame: number }): MessageOf<"requestSessionPause"> {
    return { type: "requestSessionPause", localFrame, reason, requestId, roomEpoch, sessionEpoch };
  }

  pauseReached({
    pausedAtFrame,
    roomEpoch,
    sessionEpoch,
  }: NetplayEpochs & { pausedAtFrame: number }): MessageOf<"sessionPauseReached"> {
    const { sequence } = this.#requirePause();
    return { type: "sessionPauseReached", pausedAtFrame, roomEpoch, sequence, sessionEpoch };
  }

  requestResume({
    reason,
    requestId = this.createRequestId(),
    roomEpoch,
    sessionEpoch,
  }: RequestOptions): MessageOf<"requestSessionResume"> {
    const { sequence } = this.#requirePause();
    return { type: "requestSessionResume", reason, requestId, roomEpoch, sequence, sessionEpoch };
  }

  /**
   * Throws instead of letting a message go out without a sequence to tie it to a pause.
   */
  #requirePause(): NetplayRoomPause {
    if (!this.#pause) throw new Error("No active pause.");
    return this.#pause;
  }
}
