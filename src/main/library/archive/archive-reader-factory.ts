/*
 * Lists the supported archive extensions, without their dots, and counts a path as supported when
 * it has an archive kind; errors from that lookup reach the caller.
 */
import type { ArchiveKind, ArchiveReader } from "./archive-reader.ts";

export class DesktopArchiveReaderFactory {
  readonly supportedArchiveExtensions: readonly string[] = ["7z", "zip"];

  getArchiveKindForPath(_filePath: string): ArchiveKind | undefined {
    throw new Error("Not built yet.");
  }

  isSupportedArchivePath(filePath: string): boolean {
    return this.getArchiveKindForPath(filePath) !== undefined;
  }

  async openArchive(_filePath: string): Promise<ArchiveReader | undefined> {
    throw new Error("Not built yet.");
  }
}
