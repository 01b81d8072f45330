import { statfs } from "node:fs/promises";

/** Stays free on the disk: whoever plays while games are copied must be able to save. */
const reservedByteLength = 64 * 1024 * 1024;

/** In bytes. */
export async function measureRoom(folderPath: string): Promise<number> {
  const { bavail, blocks, bsize } = await statfs(folderPath);
  // Some network disks don't say.
  return blocks === 0 ? Number.POSITIVE_INFINITY : bavail * bsize - reservedByteLength;
}

export async function requireRoom(folderPath: string, byteLength: number): Promise<void> {
  if (byteLength <= (await measureRoom(folderPath))) return;
  throw Object.assign(new Error("ENOSPC: no space left on device, copyfile"), { code: "ENOSPC" });
}
