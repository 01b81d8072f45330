import {
  maxNetplaySnapshotChunkBytes,
  type NetplaySnapshotChunk,
  type NetplaySnapshotManifest,
} from "@retrovane/netplay-sdk";

/** What a piece takes at least in memory, however little it brings. */
const pieceCostBytes = 1024;

/** The pieces of a state as they come in, never more than the core's states can have. */
export class ReceivedSnapshotPieces {
  private pieces = new Map<number, Uint8Array>();
  private identity: Pick<NetplaySnapshotChunk, "repairFrame" | "snapshotId"> | null = null;
  private cost = 0;

  constructor(private readonly maxSnapshotBytes: number) {}

  /** A piece of another state drops those that are there. */
  add({ bytes, index, repairFrame, snapshotId }: NetplaySnapshotChunk): void {
    if (!Number.isSafeInteger(index) || index < 0) {
      throw new Error("Received netplay snapshot chunk index is invalid.");
    }
    if (bytes.length > maxNetplaySnapshotChunkBytes) {
      throw new Error("Received netplay snapshot chunk is too large.");
    }
    if (!this.isOf({ repairFrame, snapshotId })) this.reset();
    this.identity = { repairFrame, snapshotId };
    this.cost += costOf(bytes) - costOf(this.pieces.get(index));
    if (this.cost > this.maxSnapshotBytes + pieceCostBytes) {
      this.reset();
      throw new Error("Received netplay snapshot chunks are larger than the limit.");
    }
    this.pieces.set(index, Uint8Array.from(bytes));
  }

  collect(manifest: NetplaySnapshotManifest): Buffer {
    if (manifest.totalBytes > this.maxSnapshotBytes) {
      throw new Error("Received netplay snapshot is larger than the limit.");
    }
    const pieces = [...this.pieces].sort(([one], [other]) => one - other);
    const bytes = Buffer.concat(pieces.map(([, piece]) => piece));
    if (bytes.length !== manifest.totalBytes) {
      throw new Error("Received netplay snapshot size did not match.");
    }
    if (!this.isOf(manifest)) {
      throw new Error("Received netplay snapshot did not match its manifest.");
    }
    return bytes;
  }

  reset(): void {
    this.pieces.clear();
    this.identity = null;
    this.cost = 0;
  }

  private isOf({ repairFrame, snapshotId }: NonNullable<typeof this.identity>): boolean {
    return this.identity?.repairFrame === repairFrame && this.identity.snapshotId === snapshotId;
  }
}

function costOf(piece: ArrayLike<number> | undefined): number {
  return piece ? Math.max(piece.length, pieceCostBytes) : 0;
}
