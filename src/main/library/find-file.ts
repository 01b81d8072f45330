import { type Stats, statSync, stat as statWithCallback } from "node:fs";
import { promisify } from "node:util";

// Three times as fast as the one of "node:fs/promises", and a scan looks for thousands of files.
const stat = promisify(statWithCallback);

/** Absent when there is no regular file at the path. */
export async function findFile(filePath: string): Promise<Stats | undefined> {
  const status = await stat(filePath).catch(() => undefined);
  return status?.isFile() ? status : undefined;
}

/** For our own folders on the system's disk: ten times as fast for files that don't exist yet. */
export function findManagedFile(filePath: string): Stats | undefined {
  const status = statSync(filePath, { throwIfNoEntry: false });
  return status?.isFile() ? status : undefined;
}
