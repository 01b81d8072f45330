/*
 * Keeps hashes, samples and archive entry keys of files in a journal, so that content is read
 * again only after a file has changed. Readers take the file's version first, ask for a record
 * that fits it, and otherwise read the content and merge the result into the record. The first
 * access loads the journal, takes over the former JSON cache, moves records along with a moved
 * library and builds the index of entry keys. All later calls share that one load. New records
 * reach the disk for certain only through a call to save.
 */
import { existsSync } from "node:fs";
import { rm, stat } from "node:fs/promises";
import path from "node:path";
import type { ArchiveEntryDescriptor } from "@retrovane/node-kit/archive/archive-reader";
import { createEntryKey } from "@retrovane/node-kit/archive/entry-key";
import { readJsonFile } from "@retrovane/node-kit/atomic-file";
import { toDiskPath } from "@retrovane/node-kit/disk-names";
import { sampleFile } from "@retrovane/node-kit/file-content";
import { sliceForOthers } from "@retrovane/node-kit/slices";
import { JournalFile } from "../../persistence/journal-file.ts";
import { isRecord } from "../../settings/members.ts";
import { hashFile } from "../file-threads/file-threads.ts";
import { type FileVersion, findFile, findManagedFile, isSameVersion } from "../find-file.ts";
import { isManagedLibraryGameId } from "./managed-library-game-id.ts";

export interface FileContentRecord {
  /** Missing in records of older versions. */
  ctimeMs?: number;
  mtimeMs: number;
  size: number;
  /** SHA-1 of the whole file. */
  hash?: string;
  /** The other hash by which backups know it. */
  sha256?: string;
  /** SHA-1 of the parts that tell large files apart. */
  sample?: string;
  /** The archive's entries that the file was or could have been unpacked from. */
  entryKeys?: string[];
}

type FileContent = Pick<FileContentRecord, "entryKeys" | "hash" | "sample" | "sha256">;

/** Reads a file's content once and remembers what it found until size or time change. */
export class DesktopManagedRomContentHasher {
  private readonly journal: JournalFile<FileContentRecord>;
  /**
   * May name files that have since changed or gone, so findEntryCopy checks each hit before it
   * returns it.
   */
  private readonly filePathByEntryKey = new Map<string, string>();
  /**
   * Holds the promise, not its result, so that calls made during the first load wait for it
   * instead of starting another.
   */
  private records?: Promise<ReadonlyMap<string, FileContentRecord>>;

  constructor(private readonly resolveCacheFilePath: () => string) {
    this.journal = new JournalFile(resolveCacheFilePath, normalizeFileContentRecord);
  }

  /** By path, also of files that are gone. */
  listRecords(): Promise<ReadonlyMap<string, FileContentRecord>> {
    this.records ??= this.load();
    return this.records;
  }

  /** Reads a file of any size. */
  async readContentHash(filePath: string): Promise<string> {
    // Taken before the content is read: if the file changes meanwhile, the record carries the old
    // version and won't fit the next time.
    const version = await stat(toDiskPath(filePath));
    const known = await this.recallContentHash(filePath, version);
    if (known) return known;
    const hash = await hashFile(filePath, version.size);
    await this.remember(filePath, version, { hash });
    return hash;
  }

  /** The same for the hash that backups use. */
  async readSha256(filePath: string): Promise<string> {
    const version = await stat(toDiskPath(filePath));
    const known = (await this.recall(filePath, version))?.sha256;
    if (known) return known;
    const sha256 = await hashFile(filePath, version.size, "sha256");
    await this.remember(filePath, version, { sha256 });
    return sha256;
  }

  /**
   * Answers from the records alone and never reads the file's content.
   */
  async recallContentHash(filePath: string, version: FileVersion): Promise<string | undefined> {
    return (await this.recall(filePath, version))?.hash;
  }

  /** Of a file that is gone: the sample of what it was when last seen. */
  async resolveContentSample(filePath: string): Promise<string | undefined> {
    const version = await findFile(filePath);
    const known = version
      ? await this.recall(filePath, version)
      : (await this.listRecords()).get(path.resolve(filePath));
    // A missing file ends here even without a known sample, because there is nothing left to take
    // one from.
    if (known?.sample || !version) return known?.sample;
    const sample = await sampleFile(filePath);
    await this.remember(filePath, version, { sample });
    return sample;
  }

  /**
   * Adds to the keys that are known already, since one file can match entries of several archives.
   * Nothing is stored when the file is missing or has the key.
   */
  async rememberEntry(filePath: string, entryKey: string): Promise<void> {
    const version = findManagedFile(filePath);
    const known = version && (await this.recall(filePath, version));
    if (!version || known?.entryKeys?.includes(entryKey)) return;
    await this.remember(filePath, version, { entryKeys: [...(known?.entryKeys ?? []), entryKey] });
    this.filePathByEntryKey.set(entryKey, filePath);
  }

  async findEntryCopy(entry: ArchiveEntryDescriptor): Promise<string | undefined> {
    await this.listRecords();
    const filePath = this.filePathByEntryKey.get(createEntryKey(entry) ?? "");
    const version = filePath && findManagedFile(filePath);
    return version && (await this.recall(filePath, version)) ? filePath : undefined;
  }

  /**
   * Results add up while the version stays the same: a SHA-256 joins a SHA-1 that was found
   * earlier. After a change recall finds nothing, so the old hashes are dropped instead of being
   * mixed with new ones.
   */
  async remember(filePath: string, version: FileVersion, content: FileContent): Promise<void> {
    const { ctimeMs, mtimeMs, size } = version;
    const known = await this.recall(filePath, version);
    const record = { ...known, ...content, ctimeMs, mtimeMs, size };
    await this.journal.set(path.resolve(filePath), record);
  }

  async forget(filePath: string): Promise<void> {
    // The journal has to be loaded before a record can be taken out of it.
    await this.listRecords();
    await this.journal.delete(path.resolve(filePath));
  }

  /** Writes what is new. Losing it only costs reading the files again. */
  save(): Promise<void> {
    return this.journal.save();
  }

  private async recall(
    filePath: string,
    version: FileVersion,
  ): Promise<FileContentRecord | undefined> {
    const known = (await this.listRecords()).get(path.resolve(filePath));
    // A record without a change time borrows the one of the file, so that only its other members
    // are compared. One that has its own overrides the borrowed value.
    return known && isSameVersion({ ctimeMs: version.ctimeMs, ...known }, version)
      ? known
      : undefined;
  }

  /**
   * Works on the journal directly: listRecords, and whatever calls it, would wait here for the
   * very promise that this method has yet to fulfil. The index comes last, so that it gets the
   * paths that followLibrary has corrected.
   */
  private async load(): Promise<ReadonlyMap<string, FileContentRecord>> {
    const records = await this.journal.load();
    if (records.size === 0) await this.takeOverFormerCache();
    await this.followLibrary(records);
    for (const [filePath, { entryKeys = [] }] of records) {
      for (const entryKey of entryKeys) this.filePathByEntryKey.set(entryKey, filePath);
    }
    return records;
  }

  /** The library's folder may have been moved: what it had and lost is still known by its content. */
  private async followLibrary(records: ReadonlyMap<string, FileContentRecord>): Promise<void> {
    // The cache file lies one folder below the library's: for "/new/Games/data/hashes.jsonl" this
    // is "/new/Games".
    const libraryPath = path.dirname(path.dirname(this.resolveCacheFilePath()));
    const ownStart = libraryPath + path.sep;
    for await (const slice of sliceForOthers(records)) {
      for (const [filePath, record] of slice) {
        if (filePath.startsWith(ownStart)) continue;
        const names = filePath.split(/[/\\]/);
        // Looks for the last folder that is called like the library, so a move is noticed only if
        // that name stayed. With the library at "/new/Games", "/old/Games/roms/ID/a.nes" leaves
        // "roms", "ID" and "a.nes", which become "/new/Games/roms/ID/a.nes".
        const ownNames = names.slice(names.lastIndexOf(path.basename(libraryPath)) + 1);
        const isOwn = ownNames[0] === "roms" && isManagedLibraryGameId(ownNames[1] ?? "");
        if (!isOwn || existsSync(filePath)) continue;
        const newPath = path.join(libraryPath, ...ownNames);
        await this.journal.delete(filePath);
        // A record that the new path already has wins over the one that moved.
        if (!records.has(newPath)) await this.journal.set(newPath, record);
      }
    }
  }

  /** Earlier versions wrote one JSON text. */
  private async takeOverFormerCache(): Promise<void> {
    // Turns "hashes.jsonl" into "hashes.json".
    const formerPath = this.resolveCacheFilePath().replace(/l$/, "");
    const stored = await readJsonFile(formerPath).catch(() => undefined);
    if (!isRecord(stored) || !isRecord(stored.files)) return;
    for (const [filePath, storedRecord] of Object.entries(stored.files)) {
      const record = normalizeFileContentRecord(storedRecord);
      if (record) await this.journal.set(path.resolve(filePath), record);
    }
    await this.journal.save();
    // The former cache is deleted only once the journal is on disk, otherwise its hashes could be
    // lost.
    if (!(await findFile(this.resolveCacheFilePath()))) return;
    for (const each of [formerPath, `${formerPath}.bak`]) await rm(each, { force: true });
  }
}

function normalizeFileContentRecord(stored: unknown): FileContentRecord | undefined {
  if (!isRecord(stored)) return undefined;
  const { ctimeMs, entryKeys, mtimeMs, size } = stored;
  const hash = normalizeHash(stored.hash, 40);
  const sample = normalizeHash(stored.sample, 40);
  const sha256 = normalizeHash(stored.sha256, 64);
  if (!isFiniteNumber(mtimeMs) || !isFiniteNumber(size)) return undefined;
  // Size and time alone would tell nothing about the content.
  if (!hash && !sample && !sha256 && !entryKeys) return undefined;
  // The change time is left out rather than set to undefined, which would override the borrowed
  // one in recall.
  return {
    ...(isFiniteNumber(ctimeMs) && { ctimeMs }),
    ...(Array.isArray(entryKeys) && { entryKeys }),
    mtimeMs,
    size,
    hash,
    sample,
    ...(sha256 && { sha256 }),
  };
}

function isFiniteNumber(value: unknown): value is number {
  return Number.isFinite(value);
}

/**
 * Hashes are compared as text elsewhere, so capitals become small letters. With 40 digits
 * expected, 39 give undefined and the content is read again.
 */
function normalizeHash(value: unknown, digitCount: number): string | undefined {
  const isHash = typeof value === "string" && /^[0-9a-f]+$/i.test(value);
  return isHash && value.length === digitCount ? value.toLowerCase() : undefined;
}
