import type { Socket } from "node:net";
import type { Line } from "./line.ts";

/** As much as lies in a real line's buffers; the sender waits with the rest. */
const mostQueuedBytes = 256 * 1024;

/** One way of one connection: what comes first arrives first. */
export class LineDirection {
  /** Without bytes: the end of the connection. */
  readonly #queue: { bytes: Buffer | null; dueAt: number }[] = [];
  #queuedBytes = 0;

  constructor(
    private readonly line: Line,
    private readonly from: Socket,
    private readonly to: Socket,
  ) {
    from.on("data", (bytes) => this.#add(bytes as Buffer));
    from.on("close", () => this.#add(null));
  }

  #add(bytes: Buffer | null): void {
    const { bytesPerSecond } = this.line.conditions;
    const latest = this.#queue.at(-1)?.dueAt ?? performance.now();
    const sendingMs = bytesPerSecond ? ((bytes?.length ?? 0) / bytesPerSecond) * 1000 : 0;
    const dueAt = Math.max(latest + sendingMs, this.line.findDelivery());
    this.#queue.push({ bytes, dueAt });
    this.#queuedBytes += bytes?.length ?? 0;
    if (this.#queuedBytes > mostQueuedBytes) this.from.pause();
    if (this.#queue.length === 1) this.#deliver();
  }

  #deliver(): void {
    for (let next = this.#queue[0]; next; next = this.#queue[0]) {
      const waitMs = Math.max(next.dueAt, this.line.blockedUntil) - performance.now();
      if (waitMs > 0) {
        setTimeout(() => this.#deliver(), waitMs);
        return;
      }
      this.#queue.shift();
      if (next.bytes === null) {
        this.to.destroySoon();
        return;
      }
      this.#queuedBytes -= next.bytes.length;
      this.to.write(next.bytes);
      if (this.#queuedBytes <= mostQueuedBytes) this.from.resume();
    }
  }
}
