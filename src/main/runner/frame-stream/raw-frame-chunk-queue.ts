/** The bytes received and not yet used, in the chunks in which they came. */
export class RawFrameChunkQueue {
  private chunks: Buffer[] = [];
  /**
   * Bytes of the first chunk already used: less than its length, and 0 when the queue is empty.
   */
  private readOffset = 0;
  private queuedLength = 0;

  get length(): number {
    return this.queuedLength;
  }

  clear(): void {
    this.chunks = [];
    this.readOffset = 0;
    this.queuedLength = 0;
  }

  push(chunk: Buffer): void {
    if (chunk.length === 0) return;
    this.chunks.push(chunk);
    this.queuedLength += chunk.length;
  }

  consume(length: number): void {
    this.copyBytes(length, null, true);
  }

  peekBuffer(length: number, start = 0): Buffer {
    // Uninitialised memory, but copyBytes either fills all of it or throws.
    const target = Buffer.allocUnsafe(length);
    this.copyBytes(length, target, false, start);
    return target;
  }

  readBuffer(length: number): Buffer {
    const target = Buffer.allocUnsafe(length);
    this.copyBytes(length, target, true);
    return target;
  }

  /** A block of its own, so that no frame keeps the received chunks alive. */
  readArrayBuffer(length: number): ArrayBuffer {
    // allocUnsafe may return a slice of Node's shared pool, whose buffer property would be the
    // whole pool; this one has exactly the length asked for.
    const target = Buffer.allocUnsafeSlow(length);
    this.copyBytes(length, target, true);
    return target.buffer;
  }

  private copyBytes(length: number, target: Buffer | null, consume: boolean, start = 0): void {
    // Checked before anything moves, so a failed read leaves the queue as it was.
    if (start + length > this.queuedLength) throw new Error("Raw frame stream queue underrun.");
    let index = 0;
    let offset = this.readOffset + start;
    let copied = 0;
    while (index < this.chunks.length) {
      const chunk = this.chunks[index] as Buffer;
      // Steps over chunks before the start and also past one just used up, so that the splice
      // below drops it. Reading 5 bytes from chunks of 4 and 6 ends with index 1 and offset 1.
      if (offset >= chunk.length) {
        offset -= chunk.length;
        index += 1;
        continue;
      }
      if (copied === length) break;
      const end = Math.min(chunk.length, offset + length - copied);
      if (target) chunk.copy(target, copied, offset, end);
      copied += end - offset;
      offset = end;
    }
    if (!consume) return;
    this.chunks.splice(0, index);
    this.readOffset = offset;
    this.queuedLength -= length;
  }
}
