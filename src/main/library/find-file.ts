import { type Stats, statSync, stat as statWithCallback } from "node:fs";
import { promisify } from "node:util";
import { toDiskPath } from "@retrovane/node-kit/disk-names";

// Three times as fast as the one of "node:fs/promises", and a scan looks for thousands of files.
const stat = promisify(statWithCallback);

/** With any other failure, such as that of a network disk, something may well be there. */
const missingCodes = ["ENAMETOOLONG", "ENOENT", "ENOTDIR"];

export function isMissing(error: unknown): boolean {
  return missingCodes.includes(String((error as NodeJS.ErrnoException).code));
}

export function ignoreMissing(error: unknown): undefined {
  if (!isMissing(error)) throw error;
}

/** Absent when there is no regular file at the path; fails when that can't be told for now. */
export async function findFile(filePath: string): Promise<Stats | undefined> {
  // No file has such a name, though a sheet may hold anything.
  if (filePath.includes("\0")) return undefined;
  const status = await stat(toDiskPath(filePath)).catch(ignoreMissing);
  return status?.isFile() ? status : undefined;
}

/** For our own folders on the system's disk: ten times as fast for files that don't exist yet. */
export function findManagedFile(filePath: string): Stats | undefined {
  const status = statSync(toDiskPath(filePath), { throwIfNoEntry: false });
  return status?.isFile() ? status : undefined;
}

export type FileVersion = Pick<Stats, "ctimeMs" | "mtimeMs" | "size">;

/**
 * Size and time alone don't tell: archives often give all their files the same time, and cartridges
 * come in few sizes.
 */
export function isSameVersion(a: FileVersion, b: FileVersion): boolean {
  return a.size === b.size && a.mtimeMs === b.mtimeMs && a.ctimeMs === b.ctimeMs;
}

/** Equal stamps mean an unchanged file; one that isn't there has the stamp "". */
export function createStamp(version: FileVersion | undefined): string {
  return version ? `${version.size} ${version.mtimeMs} ${version.ctimeMs}` : "";
}
