import { existsSync } from "node:fs";
import { mkdir, rm, stat, writeFile } from "node:fs/promises";
import path from "node:path";
import { toDiskPath } from "@retrovane/node-kit/disk-names";
import { requireRoom } from "@retrovane/node-kit/free-space";
import { renamePatiently } from "@retrovane/node-kit/held-files";
import { createTemporaryPath } from "@retrovane/node-kit/temporary-names";
import { copyAndHashFile, renameFile } from "../file-threads/file-threads.ts";
import { type FileVersion, isSameVersion } from "../find-file.ts";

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
  /** What a staged file is itself, as long as it isn't renamed. */
  stagedVersion?: FileVersion;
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

  constructor(private readonly romsDirectoryPath: string) {
    this.folderPath = createTemporaryPath(path.join(romsDirectoryPath, "import"));
  }

  async add(
    relativePath: string,
    byteLength: number,
    write: (filePath: string) => Promise<unknown>,
  ): Promise<GameFile> {
    const filePath = path.join(this.folderPath, relativePath);
    await mkdir(path.dirname(filePath), { recursive: true });
    await this.prepareFor(byteLength);
    await write(filePath);
    return { relativePath, filePath, isStaged: true };
  }

  /** Fails when the file is still being written. */
  async copyIn(file: GameFile): Promise<IdentifiedFile> {
    const { size } = file.version ?? (await stat(toDiskPath(file.filePath)));
    await this.prepareFor(size);
    const filePath = path.join(this.folderPath, file.relativePath);
    const { copyVersion, hash, version } = await copyAndHashFile(file.filePath, filePath, size);
    if (file.version && !isSameVersion(version, file.version)) {
      throw new Error(`The file changed while it was copied: ${file.filePath}`);
    }
    const stagedVersion = copyVersion;
    return { ...file, filePath, hash, isStaged: true, size, stagedVersion, version };
  }

  writeIn(relativePath: string, contents: string): Promise<GameFile> {
    return this.add(relativePath, contents.length, (filePath) => writeFile(filePath, contents));
  }

  /** The main file is the first of the list, and the last to appear in a folder that exists. */
  async moveTo(gameDirectoryPath: string, files: readonly GameFile[]): Promise<void> {
    if (existsSync(gameDirectoryPath)) return moveFiles(files, gameDirectoryPath);
    const wholeFolderPath = createTemporaryPath(gameDirectoryPath);
    await moveFiles(files, wholeFolderPath);
    await renamePatiently(wholeFolderPath, gameDirectoryPath);
  }

  /** Sooner done, and possible when a new game is made of nothing but all that was staged. */
  async tryToBecome(gameDirectoryPath: string, files: readonly GameFile[]): Promise<boolean> {
    const isAll =
      files.length === this.fileCount &&
      files.every((file) => file.filePath === path.join(this.folderPath, file.relativePath));
    if (!isAll || existsSync(gameDirectoryPath)) return false;
    try {
      await renameFile(this.folderPath, gameDirectoryPath);
      this.exists = false;
      return true;
    } catch {
      return false;
    }
  }

  private async prepareFor(byteLength: number): Promise<void> {
    this.exists = true;
    this.fileCount += 1;
    await requireRoom(this.romsDirectoryPath, byteLength);
  }

  async dispose(): Promise<void> {
    if (this.exists) await rm(this.folderPath, { recursive: true, force: true });
  }
}

async function moveFiles(files: readonly GameFile[], folderPath: string): Promise<void> {
  for (const file of [...files].reverse()) {
    const destinationPath = path.join(folderPath, file.relativePath);
    await mkdir(path.dirname(destinationPath), { recursive: true });
    await renamePatiently(file.filePath, destinationPath);
  }
}
