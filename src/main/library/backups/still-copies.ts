import { rm } from "node:fs/promises";
import path from "node:path";
import { setTimeout } from "node:timers/promises";
import { requireRoom } from "@retrovane/node-kit/free-space";
import { createTemporaryPath } from "@retrovane/node-kit/temporary-names";
import { duplicateFile, isReadable, removeFolder } from "../file-threads/file-threads.ts";
import { isSameVersion } from "../find-file.ts";
import type { FolderFiles } from "../managed/managed-game-folder.ts";
import { type FolderFile, readLibraryFolder, sortFiles } from "./library-folder-files.ts";

const mostAttempts = 20;
const pauseMs = 100;

/** What a game that is played may write at any time, as it was at one moment. */
export class StillCopies {
  /** Holds all copies side by side: folders for each would take as long as the files. */
  private readonly rootPath: string;
  private copyCount = 0;

  /** An earlier run's folder is removed from there when the application starts. */
  constructor(private readonly romsDirectoryPath: string) {
    this.rootPath = createTemporaryPath(path.join(romsDirectoryPath, "export"));
  }

  /** A file that can't be read has no copy in its place. */
  async copyFolder(directoryPath: string): Promise<FolderFile[]> {
    for (let attempt = 1; attempt <= mostAttempts; attempt++) {
      const files = readLibraryFolder(directoryPath);
      const copies: FolderFile[] = [];
      const isCopied = await this.copyAll(files, directoryPath, copies);
      if (isCopied && areSame(files, readLibraryFolder(directoryPath))) return sortFiles(copies);
      for (const { filePath } of copies) await rm(filePath, { force: true });
      await setTimeout(pauseMs);
    }
    throw new Error("A game is saving all the time. Pause it and try again.");
  }

  async dispose(): Promise<void> {
    await removeFolder(this.rootPath);
  }

  /** False when a file is gone again. */
  private async copyAll(
    files: FolderFiles,
    directoryPath: string,
    copies: FolderFile[],
  ): Promise<boolean> {
    for (const [relativePath, version] of files) {
      const { mtimeMs, size } = version;
      const sourcePath = path.join(directoryPath, relativePath);
      const filePath = path.join(this.rootPath, String(this.copyCount++));
      copies.push({ filePath, modifiedMs: mtimeMs, relativePath, size });
      await requireRoom(this.romsDirectoryPath, size);
      try {
        await duplicateFile(sourcePath, filePath, version);
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === "ENOENT") return false;
        if (await isReadable(sourcePath)) throw error;
        await rm(filePath, { force: true });
      }
    }
    return true;
  }
}

function areSame(before: FolderFiles, after: FolderFiles): boolean {
  return (
    before.size === after.size &&
    [...before].every(([relativePath, version]) => {
      const now = after.get(relativePath);
      return now !== undefined && isSameVersion(now, version);
    })
  );
}
