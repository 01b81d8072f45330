import { setTimeout as delay } from "node:timers/promises";

/** Each try opens its sockets patiently, so all of them take longer than their delays. */
const reconnectDelaysMs = [0, 1_000, 2_000, 5_000, 5_000, 10_000];

interface Reconnect {
  connect(): Promise<void>;
  onAttemptFailed(): void;
  /** Ends it with the signal's reason. */
  signal: AbortSignal;
}

/** Fails with the last try's error once all have failed. */
export async function reconnect({ connect, onAttemptFailed, signal }: Reconnect): Promise<void> {
  let lastError: unknown;
  for (const delayMs of reconnectDelaysMs) {
    await delay(delayMs, undefined, { ref: false, signal });
    try {
      return await connect();
    } catch (error) {
      signal.throwIfAborted();
      lastError = error;
      onAttemptFailed();
    }
  }
  throw lastError;
}
