import type { Stats } from "node:fs";
import { mkdir, readdir, stat } from "node:fs/promises";
import { shell } from "electron";

/** The file's information, or null when no regular file is there. */
export async function findFile(filePath: string): Promise<Stats | null> {
  const stats = await stat(filePath).catch(() => null);
  return stats?.isFile() ? stats : null;
}

export function createCacheKey(file: Stats): string {
  return String(file.mtimeMs);
}

/** An unreadable folder counts as empty. */
export async function listSubdirectoryNames(directoryPath: string): Promise<string[]> {
  const entries = await readdir(directoryPath, { withFileTypes: true }).catch(() => []);
  return entries.filter((entry) => entry.isDirectory()).map((entry) => entry.name);
}

export function sortNewestFirst<Entry>(entries: Entry[], timeOf: (entry: Entry) => string) {
  return entries.sort((a, b) => Date.parse(timeOf(b)) - Date.parse(timeOf(a)) || 0);
}

export async function openDirectory(directoryPath: string): Promise<void> {
  await mkdir(directoryPath, { recursive: true });
  const failure = await shell.openPath(directoryPath);
  if (failure) throw new Error(failure);
}
