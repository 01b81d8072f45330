import { readdirSync } from "node:fs";
import path from "node:path";
import { normalizeFileExtension } from "@retrovane/node-kit/file-extension";
import { isTemporaryName } from "@retrovane/node-kit/temporary-names";
import {
  isDiscDescriptorFilePath,
  isLikelyDiscCompanionTrackFilePath,
} from "../disc-images/descriptor-references.ts";
import { type FileVersion, findManagedFile, isMissing } from "../find-file.ts";
import { isGameNote } from "./game-notes.ts";

/** What each regular file of a game's folder is, by its path seen from there. */
export type FolderFiles = ReadonlyMap<string, FileVersion>;

/**
 * For one folder of our own, which takes no time worth waiting for. Fails for a file or folder that
 * can't be looked at, unless `unknown` may stand for it.
 */
export function readGameFolder(directoryPath: string, unknown?: FileVersion): FolderFiles {
  const files = new Map<string, FileVersion>();
  const look = (relativePath: string, find: () => void) => {
    try {
      find();
    } catch (error) {
      if (isMissing(error)) return;
      if (!unknown) throw error;
      files.set(relativePath, unknown);
    }
  };
  const visit = (relativeFolder: string) => {
    const folderPath = path.join(directoryPath, relativeFolder);
    for (const entry of readdirSync(folderPath, { withFileTypes: true })) {
      const relativePath = path.join(relativeFolder, entry.name);
      if (isTemporaryName(entry.name)) continue;
      look(relativePath, () => {
        if (entry.isDirectory()) visit(relativePath);
        const version = entry.isFile() && findManagedFile(path.join(directoryPath, relativePath));
        if (version) files.set(relativePath, version);
      });
    }
  };
  look("", () => visit(""));
  return files;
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
