import { constants, existsSync } from "node:fs";
import { copyFile, mkdir, rename, rm, stat, writeFile } from "node:fs/promises";
import path from "node:path";
import { toDiskPath } from "../disk-names.ts";
import { type FileVersion, isSameVersion } from "../find-file.ts";
import { requireRoom } from "../free-space.ts";
import { createTemporaryPath } from "../temporary-names.ts";

/** A file of a game, by its place in the game's folder. */
export interface GameFile {
  relativePath: string;
  /** Where its content can be read now. */
  filePath: string;
  isStaged?: boolean;
  /** For a file from an archive. */
  entryKey?: string;
  /** What the file was when its content was looked at; no other content may be copied. */
  version?: FileVersion;
  /** SHA-1 of its content. */
  hash?: string;
}

export interface IdentifiedFile extends GameFile {
  hash: string;
  size: number;
}

/** Where a game is put together, so that it appears in the library whole or not at all. */
export class StagingFolder {
  private readonly folderPath: string;
  private exists = false;
  private fileCount = 0;

  constructor(romsDirectoryPath: string) {
    this.folderPath = createTemporaryPath(path.join(romsDirectoryPath, "import"));
  }

  async add(
    relativePath: string,
    write: (filePath: string) => Promise<unknown>,
  ): Promise<GameFile> {
    const filePath = path.join(this.folderPath, relativePath);
    await mkdir(path.dirname(filePath), { recursive: true });
    this.exists = true;
    this.fileCount += 1;
    await write(filePath);
    return { relativePath, filePath, isStaged: true };
  }

  /** Fails when the file is still being written. */
  copyIn(file: GameFile): Promise<GameFile> {
    return this.add(file.relativePath, async (filePath) => {
      const version = file.version ?? (await stat(toDiskPath(file.filePath)));
      await requireRoom(path.dirname(filePath), version.size);
      // Shares the disk space with the source where the file system can.
      await copyFile(toDiskPath(file.filePath), filePath, constants.COPYFILE_FICLONE);
      if (!isSameVersion(await stat(toDiskPath(file.filePath)), version)) {
        throw new Error(`The file changed while it was copied: ${file.filePath}`);
      }
    });
  }

  writeIn(relativePath: string, contents: string): Promise<GameFile> {
    return this.add(relativePath, (filePath) => writeFile(filePath, contents));
  }

  /** The main file is the first of the list, and the last to appear in a folder that exists. */
  async moveTo(gameDirectoryPath: string, files: readonly GameFile[]): Promise<void> {
    const isInPlace = (file: GameFile) =>
      file.filePath === path.join(this.folderPath, file.relativePath);
    if (existsSync(gameDirectoryPath)) return moveFiles(files, gameDirectoryPath);
    if (files.length === this.fileCount && files.every(isInPlace)) {
      await rename(this.folderPath, gameDirectoryPath);
      this.exists = false;
      return;
    }
    const wholeFolderPath = createTemporaryPath(gameDirectoryPath);
    await moveFiles(files, wholeFolderPath);
    await rename(wholeFolderPath, gameDirectoryPath);
  }

  async dispose(): Promise<void> {
    if (this.exists) await rm(this.folderPath, { recursive: true, force: true });
  }
}

async function moveFiles(files: readonly GameFile[], folderPath: string): Promise<void> {
  for (const file of [...files].reverse()) {
    const destinationPath = path.join(folderPath, file.relativePath);
    await mkdir(path.dirname(destinationPath), { recursive: true });
    await rename(file.filePath, destinationPath);
  }
}
