/*
 * Lets disc-image code read sheets and the files they name from inside an archive, by handing each
 * request to the archive reader. Paths are entry paths here, not paths on disk.
 */
import { type FilePlace, maximumSheetByteLength } from "../disc-images/file-place.ts";
import {
  createArchiveEntryLookupKey,
  resolveArchiveReferenceEntryPath,
} from "./archive-entry-paths.ts";
import type { ArchiveReader } from "./archive-reader.ts";

export class ArchivePlace implements FilePlace {
  readonly isOpen = false;
  readonly createKey = createArchiveEntryLookupKey;

  constructor(private readonly reader: ArchiveReader) {}

  async readSheet(entryPath: string): Promise<Buffer | undefined> {
    const entry = await this.reader.getEntry(entryPath);
    // The size is checked before the entry is read. An entry of exactly the maximum still passes.
    if (!entry || (entry.size ?? 0) > maximumSheetByteLength) return undefined;
    return this.reader.readEntryBuffer(entryPath);
  }

  readPrefix(entryPath: string, byteLength: number): Promise<Buffer | undefined> {
    return this.reader.readEntryPrefix(entryPath, byteLength);
  }

  async find(sheetPath: string, name: string): Promise<string | undefined> {
    const entryPath = resolveArchiveReferenceEntryPath(sheetPath, name);
    // A name that resolves to no entry path ends here, without asking the reader.
    return entryPath && this.reader.resolveExistingEntryPath(entryPath);
  }
}
