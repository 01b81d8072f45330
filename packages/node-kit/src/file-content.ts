/*
 * Reads files by path in three ways: a prefix, a hash of samples and a checksum of everything. The
 * first two borrow a handle from `withFile`, which closes it also on failure, while the checksum
 * streams the file. Paths go through `toDiskPath`, so names that aren't UTF-8 work too.
 */
import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { type FileHandle, open } from "node:fs/promises";
import { crc32 } from "node:zlib";
import { toDiskPath } from "./disk-names.ts";

const chunkByteLength = 512 * 1024;
const sampleByteLength = 64 * 1024;

/** Fewer bytes when the file is shorter. */
export function readFilePrefix(filePath: string, byteLength: number): Promise<Buffer> {
  return withFile(filePath, async (file) => {
    const { buffer, bytesRead } = await file.read(Buffer.allocUnsafe(byteLength), 0, byteLength, 0);
    // Cuts off the part of the buffer that was never filled.
    return buffer.subarray(0, bytesRead);
  });
}

/** SHA-1 of size, start, middle and end: enough to tell large files apart. */
export function sampleFile(filePath: string): Promise<string> {
  return withFile(filePath, async (file) => {
    const { size } = await file.stat();
    const hash = createHash("sha1").update(`${size}\n`);
    const part = Buffer.allocUnsafe(sampleByteLength);
    const lastPosition = Math.max(0, size - part.length);
    // The set drops repeated positions. At 100 KiB the samples start at 0, 18,432 and 36,864 and
    // overlap; up to 64 KiB only 0 remains, and the whole file is hashed once.
    for (const position of new Set([0, Math.floor(lastPosition / 2), lastPosition])) {
      const { bytesRead } = await file.read(part, 0, part.length, position);
      // The hash takes the bytes in at once, so the next read may reuse `part`.
      hash.update(part.subarray(0, bytesRead));
    }
    return hash.digest("hex");
  });
}

/** CRC-32, as archives keep it. */
export async function readChecksum(filePath: string): Promise<number> {
  // Also the result for an empty file.
  let checksum = 0;
  for await (const chunk of createReadStream(toDiskPath(filePath), {
    highWaterMark: chunkByteLength,
  })) {
    checksum = crc32(chunk, checksum);
  }
  return checksum;
}

async function withFile<Result>(
  filePath: string,
  read: (file: FileHandle) => Promise<Result>,
): Promise<Result> {
  const file = await open(toDiskPath(filePath), "r");
  try {
    return await read(file);
  } finally {
    await file.close();
  }
}
