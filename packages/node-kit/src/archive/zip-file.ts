/*
 * Opens ZIP files for yauzl through `BlockReader`, which answers small reads from one cached block
 * and streams entry data in larger pieces. The `ZipFile` that `openZipFile` returns owns the file
 * handle, and its caller must close it. Errors with a `syscall` pass unchanged, and others become
 * a `DamagedZipError`, both on opening and while `readZipEntries` runs.
 */
import { type FileHandle, open } from "node:fs/promises";
import { Readable } from "node:stream";
import yauzl from "yauzl";
import { toDiskPath } from "../disk-names.ts";
import { DamagedZipError } from "./damaged-zip-error.ts";

const blockByteLength = 256 * 1024;
const streamedByteLength = 1024 * 1024;

/** Closes the file when it is closed itself. */
export async function openZipFile(filePath: string): Promise<yauzl.ZipFile> {
  const file = await open(toDiskPath(filePath), "r");
  try {
    const { size } = await file.stat();
    // Without `autoClose: false` yauzl would close the file after the last entry. Names stay raw
    // bytes, since their encoding is still to be found.
    const options = { autoClose: false, decodeStrings: false };
    return await yauzl.fromRandomAccessReaderPromise(new BlockReader(file), size, options);
  } catch (error) {
    // Nobody has received the `ZipFile` yet, so nobody else could close the handle.
    await file.close();
    throw explainDamage(error);
  }
}

export async function* readZipEntries(zip: yauzl.ZipFile): AsyncGenerator<yauzl.Entry> {
  try {
    yield* zip.eachEntry();
  } catch (error) {
    throw explainDamage(error);
  }
}

/** A disk that fails says nothing about the archive. */
function explainDamage(error: unknown): unknown {
  return (error as NodeJS.ErrnoException).syscall ? error : new DamagedZipError(error);
}

/** An archive's directory is read in thousands of small steps: each from memory, not from the disk. */
class BlockReader extends yauzl.RandomAccessReader {
  private block = Buffer.alloc(0);
  private blockStart = 0;

  constructor(private readonly file: FileHandle) {
    super();
  }

  override _readStreamForRange(start: number, end: number): Readable {
    // `Readable.from` makes object streams by default; this one has to count bytes.
    return Readable.from(this.readBlocks(start, end), { objectMode: false });
  }

  override read(
    buffer: Buffer,
    offset: number,
    length: number,
    position: number,
    callback: (error: Error | null, bytesRead?: number) => void,
  ): void {
    const start = position - this.blockStart;
    // The whole range must lie in the block. With 262,144 bytes from position 1,000, a request for
    // 46 at 1,500 is copied from offset 500; one that passes the block's end goes to the disk.
    if (start >= 0 && start + length <= this.block.length) {
      callback(null, this.block.copy(buffer, offset, start, start + length));
      return;
    }
    // Never less than was asked for, so one read serves even a request larger than a block.
    const byteLength = Math.max(length, blockByteLength);
    this.file.read(Buffer.allocUnsafe(byteLength), 0, byteLength, position).then(
      ({ buffer: block, bytesRead }) => {
        // Near the end of the file fewer bytes arrive; the rest of the buffer is uninitialized
        // memory and must not count as cached.
        this.block = block.subarray(0, bytesRead);
        this.blockStart = position;
        callback(null, this.block.copy(buffer, offset, 0, length));
      },
      (error) => callback(error),
    );
  }

  /** A stream of the file's own would close it when it is destroyed, and others may follow. */
  private async *readBlocks(start: number, end: number): AsyncGenerator<Buffer> {
    // `end` is exclusive. A range of 1.5 MiB is read as 1 MiB, 0.5 MiB and a last empty block that
    // isn't awaited.
    const read = async (position: number) => {
      const block = Buffer.allocUnsafe(Math.min(streamedByteLength, end - position));
      const { bytesRead } = await this.file.read(block, 0, block.length, position);
      return block.subarray(0, bytesRead);
    };
    let next = read(start);
    for (let position = start; position < end; ) {
      const block = await next;
      // The file is shorter than the range: without this the position would stand still and the
      // loop never end.
      if (block.length === 0) return;
      position += block.length;
      // Read while this one is used.
      next = read(position);
      // This read may fail before it is awaited, or the consumer may stop first; either would be
      // an unhandled rejection. The `await` above still throws the error.
      next.catch(() => {});
      yield block;
    }
  }

  override close(callback: (error: Error | null) => void): void {
    this.file.close().then(() => callback(null), callback);
  }
}
