import { readdir } from "node:fs/promises";
import path from "node:path";
import { explainFailure } from "@retrovane/node-kit/system-reason";
import { isMissing } from "../find-file.ts";
import { type FolderFiles, readGameFolder } from "../managed/managed-game-folder.ts";

export interface FolderFile {
  filePath: string;
  /** Seen from the folder. */
  relativePath: string;
  modifiedMs: number;
  size: number;
}

/** Of what lies in a folder. One that can't be read would leave out any number of games unnoticed. */
export async function listNames(directoryPath: string): Promise<string[]> {
  try {
    return await readdir(directoryPath);
  } catch (error) {
    if (isMissing(error)) return [];
    throw explainFailure(error as Error, `The folder ${directoryPath} can't be read`);
  }
}

/**
 * Every file below one folder of the managed library, without those that are still being written.
 * What can't be looked at is among them, so that whoever reads it finds out.
 */
export function readLibraryFolder(directoryPath: string): FolderFiles {
  return readGameFolder(directoryPath, { ctimeMs: 0, mtimeMs: 0, size: 0 });
}

export function listFolderFiles(directoryPath: string): FolderFile[] {
  return sortFiles(
    [...readLibraryFolder(directoryPath)].map(([relativePath, { mtimeMs, size }]) => ({
      filePath: path.join(directoryPath, relativePath),
      modifiedMs: mtimeMs,
      relativePath,
      size,
    })),
  );
}

export function sortFiles(files: readonly FolderFile[]): FolderFile[] {
  return files.toSorted((a, b) => a.relativePath.localeCompare(b.relativePath));
}

export function sumFolderFileSizes(files: readonly FolderFile[]): number {
  return files.reduce((sum, { size }) => sum + size, 0);
}

export function countStateFiles(filePaths: readonly string[]): number {
  return filePaths.filter((filePath) => path.extname(filePath).toLowerCase() === ".ss").length;
}

export function countSaveStateLibraryEntries(filePaths: readonly string[]): number {
  const states = filePaths.filter((filePath) => path.basename(filePath) === "state.ss");
  return new Set(states.map((filePath) => path.dirname(filePath))).size;
}
