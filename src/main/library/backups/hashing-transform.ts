/*
 * Counts and hashes the bytes of a stream on their way to the next one, so nothing has to be read
 * again for it. The totals are complete only when the stream has ended.
 */
import { createHash } from "node:crypto";
import { Transform } from "node:stream";

/** Hands everything on unchanged, and knows what it was. */
export class HashingTransform extends Transform {
  private readonly hash = createHash("sha256");
  private sizeBytes = 0;

  constructor(private readonly onChunk?: (byteLength: number) => void) {
    super();
  }

  override _transform(
    chunk: Buffer,
    _encoding: BufferEncoding,
    callback: (error: null, chunk: Buffer) => void,
  ): void {
    this.hash.update(chunk);
    this.sizeBytes += chunk.length;
    this.onChunk?.(chunk.length);
    callback(null, chunk);
  }

  /** Once, after the last chunk. */
  finish(): { sha256: string; sizeBytes: number } {
    // Node's hash can't be updated or digested again after `digest`.
    return { sha256: this.hash.digest("hex"), sizeBytes: this.sizeBytes };
  }
}

export function createHashingTransform(onChunk?: (byteLength: number) => void): HashingTransform {
  return new HashingTransform(onChunk);
}
