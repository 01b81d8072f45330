/*
 * Spaces out state hashes by frame number. `shouldReport` only answers whether a frame is due;
 * `stateHashMessage` builds the message and remembers its frame, from which the next distance is
 * counted.
 */
import { framesBetweenStateHashes } from "@retrovane/shared/netplay";
import type { NetplayClientMessage, NetplayEpochs } from "./room-messages.ts";
import { isSha256 } from "./sha256.ts";

export const defaultStateHashReporterPolicy = { reportEveryFrames: framesBetweenStateHashes };

/** Decides which of the runner's state hashes the relay gets. */
export class StateHashReporter {
  #lastSubmittedFrame: number | null = null;
  readonly #reportEveryFrames: number;

  constructor({ reportEveryFrames } = defaultStateHashReporterPolicy) {
    // At least 1, so that no setting makes the same frame due twice.
    this.#reportEveryFrames = Math.max(1, Math.floor(reportEveryFrames));
  }

  shouldReport(frame: number): boolean {
    const candidate = toWholeFrame(frame);
    const last = this.#lastSubmittedFrame;
    // Frame 0 is due at once. A runner that starts later waits for the first full distance.
    if (last === null) return candidate === 0 || candidate >= this.#reportEveryFrames;
    // A frame before the last submitted one gives a negative distance and is not due; `reset` is
    // needed when frames start again from 0.
    return candidate - last >= this.#reportEveryFrames;
  }

  stateHashMessage({
    frame: reportedFrame,
    roomEpoch,
    sessionEpoch,
    sha256: reportedHash,
  }: NetplayEpochs & { frame: number; sha256: string }): Extract<
    NetplayClientMessage,
    { type: "stateHash" }
  > {
    const frame = toWholeFrame(reportedFrame);
    const sha256 = reportedHash.trim().toLowerCase();
    if (!isSha256(sha256)) {
      throw new Error("Netplay state hash must be a lowercase SHA-256 hex value.");
    }
    // Set only after the hash has passed, so a bad one doesn't use up the frame's turn.
    this.#lastSubmittedFrame = frame;
    return { type: "stateHash", report: { frame, sha256 }, roomEpoch, sessionEpoch };
  }

  reset(): void {
    this.#lastSubmittedFrame = null;
  }
}

function toWholeFrame(frame: number): number {
  if (!Number.isFinite(frame) || frame < 0) {
    throw new Error("Netplay state hash frame must be a non-negative finite number.");
  }
  return Math.floor(frame);
}
