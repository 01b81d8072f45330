export interface FileRomSource {
  filePath: string;
  kind: "file";
}

export interface ArchiveEntryRomSource {
  archiveKind: "zip" | "sevenZip";
  archivePath: string;
  entryPath: string;
  kind: "archiveEntry";
}

/** An older form of an entry of a ZIP archive, still read but no longer made. */
export interface ZipEntryRomSource {
  archivePath: string;
  entryPath: string;
  kind: "zipEntry";
}

/** Where a game's ROM lives. The games of a library snapshot all have the kind "file". */
export type RomSourceDescriptor = FileRomSource | ArchiveEntryRomSource | ZipEntryRomSource;

/** The file on disk that holds the ROM. */
export function resolveRomSourceHostFilePath(source: RomSourceDescriptor): string {
  return source.kind === "file" ? source.filePath : source.archivePath;
}
