import { setTimeout as delay } from "node:timers/promises";
import type { NetplayConnectionLoss } from "./room-connection.ts";

/** Each try opens its sockets patiently, so all of them take longer than their delays. */
const reconnectDelaysMs = [0, 1_000, 2_000, 5_000, 5_000, 10_000];
const unreadableForgottenAfterMs = 60_000;

interface Reconnect {
  connect(): Promise<void>;
  loss: NetplayConnectionLoss;
  onAttemptFailed(): void;
  /** Ends it with the signal's reason. */
  signal: AbortSignal;
}

/** Brings the connection of one room back. */
export class Reconnector {
  /** What can't be read may come again on each new connection, so these tries count on. */
  private triesAfterUnreadable = 0;
  private lastUnreadableAtMs = Number.NEGATIVE_INFINITY;

  /** Fails with the last error once no try is left. */
  async reconnect({ connect, loss, onAttemptFailed, signal }: Reconnect): Promise<void> {
    const isUnreadable = "error" in loss && loss.isUnreadable === true;
    if (isUnreadable) this.noteUnreadable();
    let lastError = "error" in loss ? loss.error : undefined;
    for (const delayMs of reconnectDelaysMs.slice(isUnreadable ? this.triesAfterUnreadable : 0)) {
      if (isUnreadable) this.triesAfterUnreadable += 1;
      await delay(delayMs, undefined, { ref: false, signal });
      try {
        return await connect();
      } catch (error) {
        signal.throwIfAborted();
        lastError = error as Error;
        onAttemptFailed();
      }
    }
    throw lastError;
  }

  private noteUnreadable(): void {
    const now = performance.now();
    if (now - this.lastUnreadableAtMs >= unreadableForgottenAfterMs) this.triesAfterUnreadable = 0;
    this.lastUnreadableAtMs = now;
  }
}
