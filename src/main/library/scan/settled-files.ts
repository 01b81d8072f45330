import { stat } from "node:fs/promises";
import { setTimeout as delay } from "node:timers/promises";

export const settlingMs = 1_000;

/** Whether some of the files are still being written. Files changed just now are watched a while. */
export async function isAnyFileStillWritten(filePaths: readonly string[]): Promise<boolean> {
  const stillWritten = await Promise.all(filePaths.map(isStillWritten));
  return stillWritten.includes(true);
}

async function isStillWritten(filePath: string): Promise<boolean> {
  const before = await stat(filePath).catch(() => undefined);
  if (!before) return false;
  const ageMs = Math.max(0, Date.now() - before.mtimeMs);
  if (ageMs >= settlingMs) return false;
  await delay(settlingMs - ageMs);
  const after = await stat(filePath).catch(() => undefined);
  return after?.size !== before.size || after.mtimeMs !== before.mtimeMs;
}
