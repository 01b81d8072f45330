import type { Stats } from "node:fs";
import { mkdir, readdir } from "node:fs/promises";
import { shell } from "electron";
import { mapSideBySide } from "../scan/map-side-by-side.ts";

/** A system may allow few open files, and an entry that can't be opened is left out. */
const entriesAtOnce = 16;
export const gamesAtOnce = 8;

export function createCacheKey(file: Stats): string {
  return String(file.mtimeMs);
}

/** An unreadable folder counts as empty. */
export async function listSubdirectoryNames(directoryPath: string): Promise<string[]> {
  const entries = await readdir(directoryPath, { withFileTypes: true }).catch(() => []);
  return entries.filter((entry) => entry.isDirectory()).map((entry) => entry.name);
}

/** What can be read of a folder with a folder for each entry; a damaged one hides no other. */
export async function readEntryDirectories<Entry>(
  directoryPath: string,
  readEntry: (entryId: string) => Promise<Entry | null>,
): Promise<Entry[]> {
  const entryIds = await listSubdirectoryNames(directoryPath);
  const entries = await mapSideBySide(entryIds, entriesAtOnce, (entryId) =>
    readEntry(entryId).catch(() => null),
  );
  return entries.filter((entry) => entry !== null);
}

export function sortNewestFirst<Entry>(entries: Entry[], timeOf: (entry: Entry) => string) {
  return entries.sort((a, b) => Date.parse(timeOf(b)) - Date.parse(timeOf(a)) || 0);
}

export async function openDirectory(directoryPath: string): Promise<void> {
  await mkdir(directoryPath, { recursive: true });
  const failure = await shell.openPath(directoryPath);
  if (failure) throw new Error(failure);
}
