import { cp, rm } from "node:fs/promises";
import { renamePatiently } from "@retrovane/node-kit/held-files";
import { createTemporaryPath } from "@retrovane/node-kit/temporary-names";
import { hashFile, renameFile } from "../file-threads/file-threads.ts";
import { findManagedFile } from "../find-file.ts";
import type { BackupFileRecord } from "./backup-manifest.ts";

/** A file or a whole folder appears in its place at once, with its date. */
export async function moveIntoPlace(sourcePath: string, destinationPath: string): Promise<void> {
  try {
    await renameFile(sourcePath, destinationPath);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== "EXDEV") throw error;
    // The user keeps some of the library's folders on another disk.
    const temporaryPath = createTemporaryPath(destinationPath);
    try {
      await cp(sourcePath, temporaryPath, { preserveTimestamps: true, recursive: true });
      await renamePatiently(temporaryPath, destinationPath);
    } finally {
      await rm(temporaryPath, { force: true, recursive: true });
    }
  }
}

/** True when the file is what the backup has. */
export async function hasContentOf(
  filePath: string,
  { sha256, sizeBytes }: BackupFileRecord,
): Promise<boolean> {
  if (findManagedFile(filePath)?.size !== sizeBytes) return false;
  return (await hashFile(filePath, sizeBytes, "sha256").catch(() => "")) === sha256;
}
