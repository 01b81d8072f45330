/*
 * Words the progress of a state transfer as a full message, a short one and a bare percentage.
 */
import type { NetplayTransferProgress } from "@retrovane/shared/netplay";
import { clamp } from "../../ui-kit/index.ts";
import { formatByteCount } from "../format-byte-count.ts";

const actions: Record<NetplayTransferProgress["phase"], string> = {
  complete: "Shared state ready",
  downloading: "Receiving shared state",
  failed: "Shared state transfer failed",
  uploading: "Sending shared state",
  validating: "Preparing shared state",
};

/** How the state in which both begin travels, for places of different size. */
export function describeStateTransfer(progress: NetplayTransferProgress | null) {
  // Catches both a missing progress and a transfer for another purpose; the undefined percentage
  // lets callers choose their own word.
  if (progress?.purpose !== "state-snapshot") {
    return {
      message: "Loading the shared game state. Large games can take a moment.",
      percent: undefined,
      shortMessage: "Syncing the starting state.",
    };
  }
  const action = actions[progress.phase];
  // The progress is a fraction, so 0.5 gives "50%"; clamping keeps 1.2 from showing as "120%".
  const percent = `${Math.round(clamp(progress.percentComplete, 0, 1) * 100)}%`;
  const [complete, total] = [progress.bytesComplete, progress.bytesTotal].map((byteCount) =>
    formatByteCount(byteCount, 0),
  );
  return {
    message: `${action} ${percent} (${complete} / ${total}).`,
    percent,
    shortMessage: `${action} ${percent}.`,
  };
}
