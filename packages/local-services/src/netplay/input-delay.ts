import { inputBatchDelayMs } from "@retrovane/netplay-sdk";
import type { NetplaySessionDescriptor } from "@retrovane/shared/netplay";

const newestCount = 20;
const frameMs = 1000 / 60;

/** How long a player's line takes there and back. */
export class RoundTrips {
  #newest: number[] = [];

  add(ms: number): void {
    this.#newest = [...this.#newest, ms].slice(-newestCount);
  }

  /** What three of four don't exceed: a busy computer spoils single ones. */
  get typicalMs(): number {
    const sorted = this.#newest.toSorted((one, other) => one - other);
    return sorted[Math.floor(sorted.length * 0.75)] ?? 0;
  }
}

/** So many frames lie between a press and its effect that inputs are there before they are needed. */
export function chooseInputDelay(
  lines: readonly RoundTrips[],
): NetplaySessionDescriptor["controller"] {
  const oneWayMs = lines.reduce((sum, { typicalMs }) => sum + typicalMs / 2, inputBatchDelayMs);
  const inputDelayFrames = Math.ceil(oneWayMs / frameMs) + 1;
  return { inputDelayFrames: Math.min(8, Math.max(3, inputDelayFrames)) };
}
