import type { NetplaySnapshotChunk, NetplaySnapshotManifest } from "@retrovane/netplay-sdk";
import { expect, it } from "vitest";
import { ReceivedSnapshotPieces } from "./received-pieces.ts";

const piece: NetplaySnapshotChunk = { bytes: [1, 2], index: 0, repairFrame: 5, snapshotId: "a" };
const manifest: NetplaySnapshotManifest = {
  repairFrame: 5,
  sha256: "",
  snapshotId: "a",
  totalBytes: 4,
};

function collect(
  pieces: Partial<NetplaySnapshotChunk>[],
  change: Partial<NetplaySnapshotManifest> = {},
): number[] {
  const received = new ReceivedSnapshotPieces(1024 * 1024);
  for (const each of pieces) received.add({ ...piece, ...each });
  return [...received.collect({ ...manifest, ...change })];
}

it.each<[string, Partial<NetplaySnapshotChunk>[], number[]]>([
  ["in any order", [{ bytes: [3, 4], index: 1 }, {}], [1, 2, 3, 4]],
  ["the newest of two", [{ bytes: [9] }, {}, { bytes: [3, 4], index: 1 }], [1, 2, 3, 4]],
  [
    "without another state's",
    [{ index: 7, snapshotId: "b" }, { bytes: [1, 2, 3, 4] }],
    [1, 2, 3, 4],
  ],
])("joins pieces, %s", (_how, pieces, expected) => {
  expect(collect(pieces)).toEqual(expected);
});

it.each<[string, () => unknown]>([
  ["Received netplay snapshot chunk index is invalid.", () => collect([{ index: 1.5 }])],
  [
    "Received netplay snapshot chunk is too large.",
    () => collect([{ bytes: new Array(256 * 1024 + 1).fill(0) }]),
  ],
  ["Received netplay snapshot size did not match.", () => collect([{}])],
  [
    "Received netplay snapshot did not match its manifest.",
    () => collect([{}], { snapshotId: "b", totalBytes: 2 }),
  ],
  [
    "Received netplay snapshot is larger than the limit.",
    () => collect([{}], { totalBytes: 2 ** 21 }),
  ],
  [
    "Received netplay snapshot chunks are larger than the limit.",
    () => collect(Array.from({ length: 1026 }, (_, index) => ({ bytes: [], index }))),
  ],
])("fails with %j", (message, act) => {
  expect(act).toThrow(new Error(message));
});
