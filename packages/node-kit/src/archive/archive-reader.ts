export type ArchiveKind = "zip" | "sevenZip";

export interface ArchiveEntryDescriptor {
  entryPath: string;
  isDirectory: boolean;
  /** Uncompressed; absent when the archive doesn't say. */
  size?: number;
  crc32?: number;
}

/** Entry paths may be written in any letter case and with either slash. */
export interface ArchiveReader {
  /** By the file's extension, whichever program reads it. */
  readonly kind: ArchiveKind;
  readonly archivePath: string;
  /** Larger entries can't be read whole, only extracted. */
  readonly maximumWholeEntryByteLength: number;

  listEntries(): Promise<ArchiveEntryDescriptor[]>;
  /** Some entries aren't listed, since their paths lead out of the archive or they are links. */
  hidesEntries(): Promise<boolean>;
  getEntry(entryPath: string): Promise<ArchiveEntryDescriptor | undefined>;
  /** The path as the archive lists it; never that of a folder. */
  resolveExistingEntryPath(entryPath: string): Promise<string | undefined>;

  readEntryBuffer(entryPath: string): Promise<Buffer | undefined>;
  readEntryText(entryPath: string): Promise<string | undefined>;
  readEntryPrefix(entryPath: string, byteLength: number): Promise<Buffer | undefined>;
  /**
   * False when the entry can't be had; fails when the destination can't be written. The destination
   * holds the whole entry or what it held before.
   */
  extractEntryToFile(entryPath: string, destinationFilePath: string): Promise<boolean>;

  /** Unpacks many entries in one run, so that what is read next comes from the disk. */
  prepareEntriesForRandomAccess?(entryPaths: readonly string[]): Promise<void>;
  dispose?(): Promise<void>;
}
