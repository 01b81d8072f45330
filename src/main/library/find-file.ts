import { type Stats, stat as statWithCallback } from "node:fs";
import { promisify } from "node:util";

// Three times as fast as the one of "node:fs/promises", and a scan looks for thousands of files.
const stat = promisify(statWithCallback);

/** Absent when there is no regular file at the path. */
export async function findFile(filePath: string): Promise<Stats | undefined> {
  const status = await stat(filePath).catch(() => undefined);
  return status?.isFile() ? status : undefined;
}
