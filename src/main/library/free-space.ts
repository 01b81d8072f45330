import { statfs } from "node:fs/promises";

/** Stays free on the disk: whoever plays while games are copied must be able to save. */
const reservedByteLength = 64 * 1024 * 1024;

export async function hasRoom(folderPath: string, byteLength: number): Promise<boolean> {
  const { bavail, blocks, bsize } = await statfs(folderPath);
  // Some network disks don't say.
  return blocks === 0 || bavail * bsize >= byteLength + reservedByteLength;
}

export async function requireRoom(folderPath: string, byteLength: number): Promise<void> {
  if (await hasRoom(folderPath, byteLength)) return;
  throw Object.assign(new Error("ENOSPC: no space left on device, copyfile"), { code: "ENOSPC" });
}
