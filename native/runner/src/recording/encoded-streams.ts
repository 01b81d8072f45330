/** Cuts an H.264 byte stream into pictures; one is complete when the next begins. */
export class H264Splitter {
  #pending = Buffer.alloc(0);
  /**
   * Bytes before this offset have been searched, so a new chunk does not cause the whole backlog
   * to be read again.
   */
  #scannedTo = 0;
  #hasPicture = false;
  #isKey = false;
  readonly #onPicture: (data: Buffer, isKey: boolean) => void;

  constructor(onPicture: (data: Buffer, isKey: boolean) => void) {
    this.#onPicture = onPicture;
  }

  push(chunk: Buffer): void {
    this.#pending = Buffer.concat([this.#pending, chunk]);
    for (;;) {
      const mark = this.#pending.indexOf("\0\0\x01", this.#scannedTo, "latin1");
      if (mark < 0 || mark + 4 >= this.#pending.length) {
        // A mark may be cut by the end of a chunk: of 100 bytes without one, the last 2 are
        // searched again.
        this.#scannedTo = mark < 0 ? Math.max(this.#pending.length - 2, 0) : mark;
        return;
      }
      const unitType = (this.#pending[mark + 3] as number) & 0x1f;
      const isSlice = unitType === 1 || unitType === 5;
      // A slice begins with the number of its first block, and 0 is coded as a single 1 bit, so a
      // set top bit means a new picture.
      const isFirstSlice = isSlice && ((this.#pending[mark + 4] as number) & 0x80) !== 0;
      this.#scannedTo = mark + 3;
      // Parameter sets and other units in front of a slice thus go with the picture that follows.
      if (this.#hasPicture && (!isSlice || isFirstSlice)) {
        // A zero byte in front of the mark belongs to it.
        const end = this.#pending[mark - 1] === 0 ? mark - 1 : mark;
        this.#emit(end);
        // With a mark at 500 and a zero before it, 499 bytes go and the offset moves from 503 to
        // 4.
        this.#scannedTo -= end;
      }
      if (isSlice) {
        this.#hasPicture = true;
        this.#isKey ||= unitType === 5;
      }
    }
  }

  end(): void {
    // No mark follows the last picture, so it is given out here.
    if (this.#hasPicture) this.#emit(this.#pending.length);
  }

  #emit(end: number): void {
    this.#onPicture(this.#pending.subarray(0, end), this.#isKey);
    this.#pending = this.#pending.subarray(end);
    this.#hasPicture = false;
    this.#isKey = false;
  }
}

const adtsHeaderLength = 7;

/** Cuts an AAC stream into its frames, each of which begins with its length. */
export class AdtsSplitter {
  #pending = Buffer.alloc(0);
  readonly #onFrame: (data: Buffer) => void;

  constructor(onFrame: (data: Buffer) => void) {
    this.#onFrame = onFrame;
  }

  push(chunk: Buffer): void {
    this.#pending = Buffer.concat([this.#pending, chunk]);
    while (this.#pending.length >= adtsHeaderLength) {
      // The 13-bit length, header included, ends 5 bits before the end of these three bytes: 00 2E
      // 60 gives 371.
      const length = (this.#pending.readUIntBE(3, 3) >> 5) & 0x1fff;
      if (this.#pending.length < length) return;
      this.#onFrame(this.#pending.subarray(0, length));
      this.#pending = this.#pending.subarray(length);
    }
  }
}
