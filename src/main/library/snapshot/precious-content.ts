import path from "node:path";
import type { DesktopArchiveReaderFactory } from "@retrovane/node-kit/archive/archive-reader-factory";
import { readChecksum } from "@retrovane/node-kit/file-content";
import { isResourceFork } from "@retrovane/node-kit/temporary-names";

/** What systems and distributors add to every archive. Anything else may be the only one of its kind. */
const worthlessNames = [
  /^(?:\.ds_store|desktop\.ini|thumbs\.db)$/i,
  /^read[ _-]?me(?:\.(?:1st|html?|md|txt))?$/i,
  /\.(?:diz|md5|nfo|sfv|sha1|url)$/i,
];

/** Checksums of what would be lost with a file: its content, or all that an archive holds. */
export async function listPreciousChecksums(
  filePath: string,
  archiveReaderFactory: DesktopArchiveReaderFactory,
): Promise<(number | undefined)[]> {
  if (!archiveReaderFactory.isSupportedArchivePath(filePath)) return [await readChecksum(filePath)];
  const reader = await archiveReaderFactory.openArchive(filePath);
  if (!reader || (await reader.hidesEntries())) return [undefined];
  const precious = (await reader.listEntries()).filter(
    ({ entryPath, isDirectory, size }) =>
      !isDirectory && size !== 0 && !isWorthless(path.posix.basename(entryPath)),
  );
  return precious.map((entry) => entry.crc32);
}

function isWorthless(fileName: string): boolean {
  return isResourceFork(fileName) || worthlessNames.some((pattern) => pattern.test(fileName));
}
