import { constants } from "node:fs";
import { copyFile, mkdir, rm, utimes } from "node:fs/promises";
import path from "node:path";
import { setTimeout } from "node:timers/promises";
import { requireRoom } from "@retrovane/node-kit/free-space";
import { createTemporaryPath } from "@retrovane/node-kit/temporary-names";
import { isSameVersion } from "../find-file.ts";
import { type FolderFiles, readGameFolder } from "../managed/managed-game-folder.ts";
import { type FolderFile, listFolderFiles } from "./library-folder-files.ts";

const mostAttempts = 20;
const pauseMs = 100;

/** What a game that is played may write at any time, as it was at one moment. */
export class StillCopies {
  private readonly rootPath: string;
  private folderCount = 0;

  /** An earlier run's folder is removed from there when the application starts. */
  constructor(private readonly romsDirectoryPath: string) {
    this.rootPath = createTemporaryPath(path.join(romsDirectoryPath, "export"));
  }

  async copyFolder(directoryPath: string): Promise<FolderFile[]> {
    const copyPath = path.join(this.rootPath, String(this.folderCount++));
    for (let attempt = 1; attempt <= mostAttempts; attempt++) {
      const files = readGameFolder(directoryPath);
      const isCopied = await this.copyAll(files, directoryPath, copyPath);
      if (isCopied && areSame(files, readGameFolder(directoryPath)))
        return listFolderFiles(copyPath);
      await rm(copyPath, { force: true, recursive: true });
      await setTimeout(pauseMs);
    }
    throw new Error("A game is saving all the time. Pause it and try again.");
  }

  async dispose(): Promise<void> {
    await rm(this.rootPath, { force: true, recursive: true }).catch(() => {});
  }

  /** False when a file is gone again. */
  private async copyAll(files: FolderFiles, from: string, to: string): Promise<boolean> {
    for (const [relativePath, { mtimeMs, size }] of files) {
      const copyPath = path.join(to, relativePath);
      await requireRoom(this.romsDirectoryPath, size);
      await mkdir(path.dirname(copyPath), { recursive: true });
      try {
        await copyFile(path.join(from, relativePath), copyPath, constants.COPYFILE_FICLONE);
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === "ENOENT") return false;
        throw error;
      }
      await utimes(copyPath, mtimeMs / 1000, mtimeMs / 1000);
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
