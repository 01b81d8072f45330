import { createHash, type Hash } from "node:crypto";
import type { NetplaySnapshotChunk, NetplaySnapshotManifest } from "@retrovane/netplay-sdk";

const damagedByteCount = 64;

/** Lets a guest start from a state that isn't the host's, once for each time it is asked for. */
export class StateDamage {
  isWanted = false;
  #hash: Hash | null = null;

  changeChunk(chunk: NetplaySnapshotChunk): NetplaySnapshotChunk {
    if (chunk.index === 0) this.#hash = this.isWanted ? createHash("sha256") : null;
    if (!this.#hash) return chunk;
    const middle = Math.floor(chunk.bytes.length / 2);
    const isDamaged = (index: number) =>
      chunk.index === 0 && index >= middle && index < middle + damagedByteCount;
    const bytes = chunk.bytes.map((byte, index) => (isDamaged(index) ? 255 - byte : byte));
    this.#hash.update(Buffer.from(bytes));
    return { ...chunk, bytes };
  }

  /** The guest must find nothing wrong with it. */
  changeManifest(manifest: NetplaySnapshotManifest): NetplaySnapshotManifest {
    if (!this.#hash) return manifest;
    const sha256 = this.#hash.digest("hex");
    this.#hash = null;
    this.isWanted = false;
    return { ...manifest, sha256 };
  }
}
