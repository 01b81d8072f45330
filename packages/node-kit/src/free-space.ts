import { statfs } from "node:fs/promises";

/** Stays free on the disk: whoever plays while games are copied must be able to save. */
const reservedByteLength = 64 * 1024 * 1024;

/** In bytes. */
export async function measureRoom(folderPath: string): Promise<number> {
  const { bavail, blocks, bsize } = await statfs(folderPath);
  // Some network disks don't say.
  return blocks === 0 ? Number.POSITIVE_INFINITY : bavail * bsize - reservedByteLength;
}

/** The last measurement counts for a moment: asking the disk takes as long as copying a small file. */
const measurementMs = 500;
let measured = { folderPath: "", room: 0, timeMs: 0 };

export async function requireRoom(folderPath: string, byteLength: number): Promise<void> {
  const isFresh = performance.now() - measured.timeMs < measurementMs;
  if (!isFresh || measured.folderPath !== folderPath || byteLength > measured.room) {
    measured = { folderPath, room: await measureRoom(folderPath), timeMs: performance.now() };
  }
  measured.room -= byteLength;
  if (measured.room >= 0) return;
  throw Object.assign(new Error("ENOSPC: no space left on device, copyfile"), { code: "ENOSPC" });
}
