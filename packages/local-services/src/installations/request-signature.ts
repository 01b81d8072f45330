/*
 * Checks a request's signature, its time and its nonce, in that order, for installations and
 * service callers alike. A nonce is noted only once the other two checks have passed, so a refused
 * request leaves nothing behind. Each SignatureCheck keeps its own nonces, in memory.
 */
import { createHash, type KeyObject, verify } from "node:crypto";
import type { MovableClock } from "../frame/movable-clock.ts";
import { type ReceivedRequest, Refusal } from "../frame/received-request.ts";

const longestDifferenceMs = 5 * 60_000;

/** Refuses what is signed by another key, too old, or sent a second time. */
export class SignatureCheck {
  readonly #usedNonces = new Map<string, number>();

  constructor(private readonly clock: MovableClock) {}

  require(request: ReceivedRequest, publicKey: KeyObject): void {
    const nonce = readHeader(request, "x-req-nonce");
    const timestamp = readHeader(request, "x-req-ts");
    const signature = Buffer.from(readHeader(request, "x-req-sig"), "base64");
    // The signer must join the same five parts in this order with line feeds; an empty body still
    // adds its hash.
    const signed = [
      request.method,
      request.pathAndQuery,
      createHash("sha256").update(request.body).digest("hex"),
      timestamp,
      nonce,
    ].join("\n");
    if (!verify("sha256", Buffer.from(signed), publicKey, signature)) {
      throw new Refusal(401, "The signature doesn't fit the request.");
    }
    const now = this.clock.now();
    // Written as a negation so that a timestamp that is no number is refused too: every comparison
    // with NaN is false.
    if (!(Math.abs(now - Number(timestamp)) <= longestDifferenceMs)) {
      throw new Refusal(401, "The request was signed at another time.");
    }
    for (const [used, usedAt] of this.#usedNonces) {
      // Twice the difference, because a request signed 5 minutes ahead of the clock stays
      // acceptable for 10 minutes after it came.
      if (Math.abs(now - usedAt) > 2 * longestDifferenceMs) this.#usedNonces.delete(used);
    }
    if (this.#usedNonces.has(nonce)) throw new Refusal(401, "The request was sent before.");
    this.#usedNonces.set(nonce, now);
  }
}

export function readHeader({ headers }: ReceivedRequest, name: string): string {
  const value = headers[name];
  // A header that comes as a list counts as missing too.
  if (typeof value !== "string" || value === "") throw new Refusal(401, `${name} is missing.`);
  return value;
}
