/*
 * Lists and reads a ZIP archive through yauzl. `open` collects all records once, decodes their
 * names together and hands the finished entries to the private constructor, which keeps the full
 * list beside the selected one and its lookup table. Reads by path end in `readEntry`, which opens
 * the archive anew, streams one entry through `checkContent` and closes it again. An absent or
 * damaged entry comes back as undefined or false, while errors with a `syscall` are thrown.
 */
import { createWriteStream } from "node:fs";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { setImmediate } from "node:timers/promises";
import { crc32 } from "node:zlib";
import yauzl, { type Entry } from "yauzl";
import { decodeOldNames } from "../old-encodings.ts";
import { sliceForOthers } from "../slices.ts";
import { createArchiveEntryLookupKey, normalizeArchiveEntryPath } from "./archive-entry-paths.ts";
import type { ArchiveEntryDescriptor, ArchiveReader } from "./archive-reader.ts";
import { replaceWhenComplete } from "./entry-extraction.ts";
import { createEntryTable, type StoredArchiveEntry, selectSafeEntries } from "./stored-entries.ts";
import { openZipFile, readZipEntries } from "./zip-file.ts";

interface ZipEntry extends StoredArchiveEntry {
  record: Entry;
}

/**
 * Compared with the size that an entry declares, before any of it is unpacked; exactly this many
 * bytes still pass.
 */
const maximumWholeEntryBytes = 256 * 1024 * 1024;
const maximumTextBytes = 2 * 1024 * 1024;
/** Stored and deflated. */
const readableMethods = new Set([0, 8]);
/** Then other work of the process has its turn. */
const entriesAtOnce = 2_000;
/** Some programs add the name in Unicode to the one in an old encoding. */
const unicodePathField = 0x7075;
const linkFileType = 0o120000;
const fileTypeMask = 0o170000;

/** Reads ZIP archives without a program; opens the file only while it reads. */
export class ZipArchiveReader implements ArchiveReader {
  readonly kind = "zip";
  readonly maximumWholeEntryByteLength = maximumWholeEntryBytes;
  private readonly entries: ZipEntry[];
  private readonly files: Map<string, ZipEntry>;

  private constructor(
    readonly archivePath: string,
    private readonly allEntries: readonly ZipEntry[],
  ) {
    // Listings and lookups see this selection alone. `allEntries` stays for `canUnpackAll` and
    // `hidesEntries`, which judge the archive as a whole.
    this.entries = selectSafeEntries(allEntries);
    this.files = createEntryTable(this.entries);
  }

  /** Fails when the file is no readable ZIP archive. */
  static async open(archivePath: string): Promise<ZipArchiveReader> {
    const records: Entry[] = [];
    const zip = await openZipFile(archivePath);
    try {
      for await (const record of readZipEntries(zip)) {
        records.push(record);
        if (records.length % entriesAtOnce === 0) await setImmediate();
      }
    } finally {
      // The records outlive this handle: `readEntry` passes them to a newly opened one.
      zip.close();
    }
    // One call for all names, because the old encoding is guessed from them together.
    const names = decodeOldNames(records.map((record) => record.fileNameRaw));
    const entries: ZipEntry[] = [];
    for await (const slice of sliceForOthers(records, entriesAtOnce)) {
      // The length is taken before the push, so it is the index of this record across slices: with
      // 2,000 entries stored, the next one gets `names[2000]`.
      for (const record of slice) entries.push(createEntry(record, names[entries.length] ?? ""));
    }
    return new ZipArchiveReader(archivePath, entries);
  }

  /** Newer ways of packing need the 7-Zip program. */
  get canUnpackAll(): boolean {
    // Entries that the selection left out count too; an archive without entries gives true.
    return this.allEntries.every(
      ({ record }) => readableMethods.has(record.compressionMethod) && !record.isEncrypted(),
    );
  }

  async listEntries(): Promise<ArchiveEntryDescriptor[]> {
    return this.entries;
  }

  async hidesEntries(): Promise<boolean> {
    return this.entries.length < this.allEntries.length;
  }

  async getEntry(entryPath: string): Promise<ArchiveEntryDescriptor | undefined> {
    return this.files.get(createArchiveEntryLookupKey(entryPath));
  }

  async resolveExistingEntryPath(entryPath: string): Promise<string | undefined> {
    return (await this.getEntry(entryPath))?.entryPath;
  }

  readEntryBuffer(entryPath: string): Promise<Buffer | undefined> {
    return this.readWhole(entryPath, maximumWholeEntryBytes);
  }

  async readEntryText(entryPath: string): Promise<string | undefined> {
    return (await this.readWhole(entryPath, maximumTextBytes))?.toString("utf8");
  }

  async readEntryPrefix(entryPath: string, byteLength: number): Promise<Buffer | undefined> {
    const chunks: Buffer[] = [];
    // Bytes still wanted. For 10 bytes from chunks of 6 and 8, the first leaves room for 4, the
    // second is cut to 4 and the loop stops at -4. Stopping ends `checkContent` early, so the
    // checksum is compared only when the content ends before the room does.
    let room = byteLength;
    const isRead = await this.readEntry(entryPath, async (content) => {
      for await (const chunk of content) {
        chunks.push(chunk.subarray(0, room));
        room -= chunk.length;
        if (room <= 0) break;
      }
    });
    // Chunks gathered before damage was found are dropped, not returned as a shorter result.
    return isRead ? Buffer.concat(chunks) : undefined;
  }

  extractEntryToFile(entryPath: string, destinationFilePath: string): Promise<boolean> {
    // The pipeline reads to the end, so the checksum is compared before `readEntry` answers true.
    // A failed write carries a `syscall` and rejects instead of giving false.
    return replaceWhenComplete(destinationFilePath, (temporaryFilePath) =>
      this.readEntry(entryPath, (content) =>
        pipeline(content, createWriteStream(temporaryFilePath)),
      ),
    );
  }

  private async readWhole(entryPath: string, maximumBytes: number): Promise<Buffer | undefined> {
    const entry = await this.getEntry(entryPath);
    // An entry without a known size counts as 0 and passes.
    if (!entry || (entry.size ?? 0) > maximumBytes) return undefined;
    // Infinite room never runs out, so the content is read to its end and its checksum compared.
    return this.readEntryPrefix(entryPath, Number.POSITIVE_INFINITY);
  }

  /** False when there is no such entry or its data is damaged; failures of the disk are thrown. */
  private async readEntry(
    entryPath: string,
    read: (content: AsyncIterable<Buffer>) => Promise<void>,
  ): Promise<boolean> {
    const entry = this.files.get(createArchiveEntryLookupKey(entryPath));
    if (!entry) return false;
    // Outside the `try`: an archive that can't be opened rejects instead of passing for a damaged
    // entry.
    const zip = await openZipFile(this.archivePath);
    try {
      await read(checkContent(await zip.openReadStreamPromise(entry.record), entry.record.crc32));
      return true;
    } catch (error) {
      // Node's system errors name their `syscall`; those of yauzl, zlib and `checkContent` don't.
      if ((error as NodeJS.ErrnoException).syscall) throw error;
      return false;
    } finally {
      zip.close();
    }
  }
}

/**
 * Passes the chunks on while it carries the CRC-32 from one to the next. The verdict falls after
 * the last chunk, when the consumer already has the data and must discard it if this throws.
 */
async function* checkContent(content: Readable, expected: number): AsyncGenerator<Buffer> {
  let actual = 0;
  for await (const chunk of content) {
    actual = crc32(chunk, actual);
    yield chunk;
  }
  if (actual !== expected) throw new Error("The archive entry is damaged.");
}

function createEntry(record: Entry, name: string): ZipEntry {
  const { extraFields, fileNameRaw, generalPurposeBitFlag } = record;
  // The last argument makes yauzl keep backslashes as they are, which is why the folder test below
  // accepts both slashes.
  const storedPath = extraFields.some(({ id }) => id === unicodePathField)
    ? yauzl.getFileNameLowLevel(generalPurposeBitFlag, fileNameRaw, extraFields, true)
    : name;
  // The upper 16 bits hold the Unix mode, if the packing program wrote one: 0xA1FF0000 gives
  // 0o120777, whose type bits 0o120000 mean a link. Without a mode the result is 0 and no link.
  const unixMode = record.externalFileAttributes >>> 16;
  return {
    entryPath: normalizeArchiveEntryPath(storedPath),
    storedPath,
    isDirectory: /[/\\]$/.test(storedPath),
    isLink: (unixMode & fileTypeMask) === linkFileType,
    size: record.uncompressedSize,
    crc32: record.crc32,
    record,
  };
}
