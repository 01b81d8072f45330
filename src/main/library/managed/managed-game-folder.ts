import { type Dirent, readdir as readdirWithCallback } from "node:fs";
import path from "node:path";
import { promisify } from "node:util";
import {
  isDiscDescriptorFilePath,
  isLikelyDiscCompanionTrackFilePath,
} from "../disc-images/descriptor-references.ts";
import { normalizeFileExtension } from "../file-extension.ts";
import { isTemporaryName } from "../temporary-names.ts";
import { isGameNote } from "./game-notes.ts";

// Three times as fast as the one of "node:fs/promises", and a scan reads thousands of folders.
const readdir = promisify(readdirWithCallback);

/** The folders of the managed ROM folder, without those of imports under way. */
export async function listGameDirectoryPaths(romsDirectoryPath: string): Promise<string[]> {
  return (await readFolder(romsDirectoryPath))
    .filter((entry) => entry.isDirectory() && !isTemporaryName(entry.name))
    .map((entry) => path.join(romsDirectoryPath, entry.name))
    .sort();
}

/** Every regular file below a folder; links are not followed, unreadable folders are empty. */
export async function collectManagedFilePathsWithinDirectory(
  directoryPath: string,
): Promise<string[]> {
  const filePaths: string[] = [];
  const directoryPaths = [directoryPath];
  for (let next = directoryPaths.pop(); next !== undefined; next = directoryPaths.pop()) {
    for (const entry of await readFolder(next)) {
      const entryPath = path.join(next, entry.name);
      if (entry.isDirectory()) directoryPaths.push(entryPath);
      if (entry.isFile() && !isTemporaryName(entry.name)) filePaths.push(entryPath);
    }
  }
  return filePaths.length > 1 ? filePaths.sort((a, b) => a.localeCompare(b)) : filePaths;
}

/** The files of one game's folder that stand for games: playlists, else sheets, else all but tracks. */
export function selectPrimaryManagedRomFilePaths(filePaths: readonly string[]): string[] {
  const descriptors = filePaths.filter(isDiscDescriptorFilePath);
  const playlists = descriptors.filter((filePath) => normalizeFileExtension(filePath) === "m3u");
  if (playlists.length > 0) return playlists;
  if (descriptors.length > 0) return descriptors;
  return filePaths.filter(
    (filePath) => !isLikelyDiscCompanionTrackFilePath(filePath) && !isGameNote(filePath),
  );
}

function readFolder(directoryPath: string): Promise<Dirent[]> {
  return readdir(directoryPath, { withFileTypes: true }).catch(() => []);
}
