import path from "node:path";
import type { DesktopArchiveReaderFactory } from "../archive/archive-reader-factory.ts";
import { readChecksum } from "../file-content.ts";
import { hasGameExtension, normalizeFileExtension } from "../file-extension.ts";
import { isResourceFork } from "../scan/folder-walk.ts";

const archivesAndSaves = ["7z", "zip", "eep", "fla", "mcr", "sav", "sra", "srm"];
/** What some discs can't be played without. */
const discImageParts = ["mds", "sbi", "sub"];
const preciousExtensions = new Set([...archivesAndSaves, ...discImageParts]);

/** Checksums of what would be lost with a file: its content, or the games and saves of an archive. */
export async function listPreciousChecksums(
  filePath: string,
  archiveReaderFactory: DesktopArchiveReaderFactory,
): Promise<(number | undefined)[]> {
  if (!archiveReaderFactory.isSupportedArchivePath(filePath)) return [await readChecksum(filePath)];
  const reader = await archiveReaderFactory.openArchive(filePath);
  if (!reader || (await reader.hidesEntries())) return [undefined];
  const precious = (await reader.listEntries()).filter(
    ({ entryPath, isDirectory, size }) =>
      !isDirectory &&
      size !== 0 &&
      !isResourceFork(path.posix.basename(entryPath)) &&
      (hasGameExtension(entryPath) || preciousExtensions.has(normalizeFileExtension(entryPath))),
  );
  return precious.map((entry) => entry.crc32);
}
