/*
 * Runs `resolveStableTransferProgress` through a table of the previous progress, the next one and
 * the expected result.
 */
import type { NetplayTransferProgress } from "@retrovane/shared/netplay";
import { expect, it } from "vitest";
import { resolveStableTransferProgress } from "./lobby-state-store.ts";

/**
 * With a total of 10 bytes, the share follows from the bytes: 9 gives 0.9. `changes` comes last
 * and so overrides the rest.
 */
const progress = (
  phase: NetplayTransferProgress["phase"],
  bytesComplete: number,
  changes: Partial<NetplayTransferProgress> = {},
): NetplayTransferProgress => ({
  bytesComplete,
  bytesTotal: 10,
  chunkIndex: 0,
  percentComplete: bytesComplete / 10,
  phase,
  proposalId: "1",
  purpose: "temporary-rom",
  role: "upload",
  transferId: "a",
  ...changes,
});

// In the third row completion is reported at 9 bytes, and the result must still be 10 bytes and a
// share of 1.
it.each([
  ["none", null, progress("uploading", 3), progress("uploading", 3)],
  ["more", progress("uploading", 4), progress("uploading", 3), progress("uploading", 4)],
  ["all but the end", progress("uploading", 9), progress("complete", 9), progress("complete", 10)],
  ["all", progress("complete", 10), progress("uploading", 3), progress("complete", 10)],
  ["all, then a failure", progress("complete", 10), progress("failed", 0), progress("failed", 0)],
  [
    "another transfer",
    progress("complete", 10),
    progress("validating", 0, { transferId: "b" }),
    progress("validating", 0, { transferId: "b" }),
  ],
])("a transfer never goes back: %s", (_name, previous, next, expected) => {
  expect(resolveStableTransferProgress(previous, next)).toEqual(expected);
});
