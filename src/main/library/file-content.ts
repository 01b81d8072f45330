/*
 * Reads the start of a file, or streams all of it in chunks of up to 1 MiB into a SHA-1 hex
 * digest.
 */
import { createHash } from "node:crypto";
import { createReadStream } from "node:fs";
import { open } from "node:fs/promises";

/** Fewer bytes when the file is shorter. */
export async function readFilePrefix(filePath: string, byteLength: number): Promise<Buffer> {
  const file = await open(filePath, "r");
  try {
    const { buffer, bytesRead } = await file.read(Buffer.allocUnsafe(byteLength), 0, byteLength, 0);
    // The buffer starts as uninitialized memory, so bytes past `bytesRead` must not get out.
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}

export async function hashFile(filePath: string): Promise<string> {
  const hash = createHash("sha1");
  for await (const chunk of createReadStream(filePath, { highWaterMark: 1024 * 1024 })) {
    hash.update(chunk);
  }
  return hash.digest("hex");
}
