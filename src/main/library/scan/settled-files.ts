import { setTimeout as delay } from "node:timers/promises";
import { findFile } from "../find-file.ts";

const settlingMs = 1_000;

/** False for times in the future: another clock made them. */
export function isJustNow(timeMs: number): boolean {
  return Math.abs(Date.now() - timeMs) < settlingMs;
}

/** Whether some of the files are still being written. Files changed just now are watched a while. */
export async function isAnyFileStillWritten(filePaths: readonly string[]): Promise<boolean> {
  const stillWritten = await Promise.all(filePaths.map(isStillWritten));
  return stillWritten.includes(true);
}

async function isStillWritten(filePath: string): Promise<boolean> {
  const before = await findFile(filePath);
  if (!before || !isJustNow(before.mtimeMs)) return false;
  await delay(before.mtimeMs + settlingMs - Date.now());
  const after = await findFile(filePath);
  return after?.size !== before.size || after.mtimeMs !== before.mtimeMs;
}
