import path from "node:path";
import { readGameFolder } from "../managed/managed-game-folder.ts";

export interface FolderFile {
  filePath: string;
  /** Seen from the folder. */
  relativePath: string;
  modifiedMs: number;
  size: number;
}

/** Every file below one folder of the managed library, without those that are still being written. */
export function listFolderFiles(directoryPath: string): FolderFile[] {
  return sortFiles(
    [...readGameFolder(directoryPath)].map(([relativePath, { mtimeMs, size }]) => ({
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

export function countStateFiles(files: readonly FolderFile[]): number {
  return files.filter(({ relativePath }) => path.extname(relativePath).toLowerCase() === ".ss")
    .length;
}

export function countSaveStateLibraryEntries(files: readonly FolderFile[]): number {
  const states = files.filter(({ relativePath }) => path.basename(relativePath) === "state.ss");
  return new Set(states.map(({ relativePath }) => path.dirname(relativePath))).size;
}
