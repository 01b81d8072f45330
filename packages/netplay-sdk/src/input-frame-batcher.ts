/*
 * Gathers one player's input frames and hands them on in batches, either once enough of them wait
 * or once a timer set by the first one runs out. A batch has a single player index, room epoch and
 * session epoch, so a frame with another context first pushes out what waits. Both ways out lead
 * through flushNow, which empties the state before it calls the callback.
 */
import { maxInputBatchFrames, type NetplayInputBatch } from "./input-channel.ts";
import type { NetplayInputFrame } from "./room-messages.ts";

type BatchContext = Omit<NetplayInputBatch, "frames">;

/** How long a player's input waits for the next one. */
export const inputBatchDelayMs = 8;

interface BatcherOptions {
  flush: (batch: NetplayInputBatch) => void;
  /** Counted from the first frame of a batch. */
  maxDelayMs?: number;
  maxFrames?: number;
}

/** Sends the local input frames in pairs, and a single one soon. */
export class NetplayInputFrameBatcher {
  readonly #flush;
  readonly #maxDelayMs;
  readonly #maxFrames;
  #context: BatchContext | null = null;
  #frames: NetplayInputFrame[] = [];
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor({ flush, maxDelayMs = inputBatchDelayMs, maxFrames = 2 }: BatcherOptions) {
    this.#flush = flush;
    this.#maxDelayMs = maxDelayMs;
    // The channel's limit wins over a larger option. At 1, a frame goes out at once and no timer
    // is set.
    this.#maxFrames = Math.min(maxFrames, maxInputBatchFrames);
  }

  enqueue(context: BatchContext, input: NetplayInputFrame): void {
    const { playerIndex, roomEpoch, sessionEpoch } = context;
    if (input.playerIndex !== playerIndex) {
      throw new Error("Netplay input frame player does not match batch context.");
    }
    const pending = this.#context;
    if (
      pending &&
      (pending.playerIndex !== playerIndex ||
        pending.roomEpoch !== roomEpoch ||
        pending.sessionEpoch !== sessionEpoch)
    ) {
      this.flushNow();
    }
    this.#context = { playerIndex, roomEpoch, sessionEpoch };
    this.#frames.push(input);
    // With the defaults, a frame at 0 ms would leave at 8 ms; a second one at 5 ms sends both
    // right then and stops the timer.
    if (this.#frames.length >= this.#maxFrames) this.flushNow();
    else this.#timer ??= setTimeout(() => this.flushNow(), this.#maxDelayMs);
  }

  flushNow(): void {
    const batch = this.#context && { ...this.#context, frames: this.#frames };
    // Emptied before the callback runs, so a frame enqueued from inside it starts a new batch. The
    // batch keeps its frames, because clear puts a new array in place and leaves the old one
    // alone.
    this.clear();
    if (batch) this.#flush(batch);
  }

  /** What waits is never sent. */
  clear(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#context = null;
    this.#frames = [];
  }
}
