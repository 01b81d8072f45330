/*
 * Reads the sheets and tracks of a disc image from an open archive, but takes a file from the
 * library's folders when a copy of the entry is there already. Both reads ask `findCopy` first and
 * turn to the archive reader only without a path from it. `prepare` does the same check ahead for
 * a list of entries and unpacks the rest in one go.
 */
import {
  createArchiveEntryLookupKey,
  resolveArchiveReferenceEntryPath,
} from "@retrovane/node-kit/archive/archive-entry-paths";
import type {
  ArchiveEntryDescriptor,
  ArchiveReader,
} from "@retrovane/node-kit/archive/archive-reader";
import { type FilePlace, FolderPlace, maximumSheetByteLength } from "./file-place.ts";

export type FindEntryCopy = (entry: ArchiveEntryDescriptor) => Promise<string | undefined>;

const folders = new FolderPlace();

/** An open archive of which the library may have some entries already: those are read there. */
export class ArchivePlace implements FilePlace {
  /**
   * `readDiscImage` looks for neighbours only in an open place, so an entry of an archive never
   * becomes "elsewhere".
   */
  readonly isOpen = false;
  readonly createKey = createArchiveEntryLookupKey;

  constructor(
    readonly reader: ArchiveReader,
    private readonly findEntryCopy?: FindEntryCopy,
  ) {}

  async findCopy(entryPath: string): Promise<string | undefined> {
    const entry = await this.reader.getEntry(entryPath);
    return entry && this.findEntryCopy?.(entry);
  }

  /** One run for all of them: a 7z archive is unpacked from its start for every single entry. */
  async prepare(entryPaths: readonly string[]): Promise<void> {
    if (!this.reader.prepareEntriesForRandomAccess) return;
    const wanted: string[] = [];
    for (const entryPath of entryPaths) {
      if (!(await this.findCopy(entryPath))) wanted.push(entryPath);
    }
    if (wanted.length > 1) await this.reader.prepareEntriesForRandomAccess(wanted);
  }

  async readSheet(entryPath: string): Promise<Buffer | undefined> {
    const copyPath = await this.findCopy(entryPath);
    if (copyPath) return folders.readSheet(copyPath);
    const entry = await this.reader.getEntry(entryPath);
    // An entry of exactly 2,097,152 bytes still passes; one byte more gives the same result as a
    // missing entry.
    if (!entry || (entry.size ?? 0) > maximumSheetByteLength) return undefined;
    return this.reader.readEntryBuffer(entryPath);
  }

  async readPrefix(entryPath: string, byteLength: number): Promise<Buffer | undefined> {
    const copyPath = await this.findCopy(entryPath);
    return copyPath
      ? folders.readPrefix(copyPath, byteLength)
      : this.reader.readEntryPrefix(entryPath, byteLength);
  }

  async find(sheetPath: string, name: string): Promise<string | undefined> {
    // The name is resolved from the sheet's own entry; without a resulting path the reader isn't
    // asked.
    const entryPath = resolveArchiveReferenceEntryPath(sheetPath, name);
    return entryPath && this.reader.resolveExistingEntryPath(entryPath);
  }
}
