import { stat } from "node:fs/promises";
import path from "node:path";
import { setImmediate } from "node:timers/promises";
import { JsonRecordFile } from "../../persistence/json-record-file.ts";
import type { ArchiveEntryDescriptor } from "../archive/archive-reader.ts";
import { createEntryKey } from "../archive/entry-key.ts";
import { toDiskPath } from "../disk-names.ts";
import { hashFile, sampleFile } from "../file-content.ts";
import { type FileVersion, findFile, findManagedFile, isSameVersion } from "../find-file.ts";

/** The id of a larger game is not made of its content. */
export const maximumContentHashByteLength = 256 * 1024 * 1024;

interface FileContentRecord {
  /** Missing in records of older versions. */
  ctimeMs?: number;
  mtimeMs: number;
  size: number;
  /** SHA-1 of the whole file. */
  hash?: string;
  /** SHA-1 of the parts that tell large files apart. */
  sample?: string;
  /** The archive's entries that the file was or could have been unpacked from. */
  entryKeys?: string[];
}

interface ContentHashCacheRecord {
  files: Record<string, FileContentRecord>;
  version: 1;
}

/** Reads a file's content once and remembers what it found until size or time change. */
export class DesktopManagedRomContentHasher {
  private readonly cacheFile: JsonRecordFile<ContentHashCacheRecord>;
  private cache?: Promise<Map<string, FileContentRecord>>;
  private readonly filePathByEntryKey = new Map<string, string>();
  private hasChanged = false;
  private lastWrite: Promise<void> = Promise.resolve();

  constructor(resolveCacheFilePath: () => string) {
    this.cacheFile = new JsonRecordFile(resolveCacheFilePath, normalizeContentHashCache, ["files"]);
  }

  /** Absent when the file can't be read, or is large and was never read as a whole. */
  async resolveContentHashForFilePath(filePath: string): Promise<string | undefined> {
    const version = findManagedFile(filePath);
    const known = version && (await this.recallContentHash(filePath, version));
    if (known || !version || version.size > maximumContentHashByteLength) return known;
    return this.readContentHash(filePath).catch(() => undefined);
  }

  /** Reads a file of any size. */
  async readContentHash(filePath: string): Promise<string> {
    const version = await stat(toDiskPath(filePath));
    const known = await this.recallContentHash(filePath, version);
    if (known) return known;
    const hash = await hashFile(filePath, version.size);
    await this.remember(filePath, version, { hash });
    return hash;
  }

  /** Of a file that is gone: the hash of what it was when last seen. */
  async recallContentHash(
    filePath: string,
    version: FileVersion | undefined,
  ): Promise<string | undefined> {
    return (await this.recall(filePath, version))?.hash;
  }

  /** Of a file that is gone: the sample of what it was when last seen. */
  async resolveContentSample(filePath: string): Promise<string | undefined> {
    const version = await findFile(filePath);
    const known = await this.recall(filePath, version);
    if (known?.sample || !version) return known?.sample;
    const sample = await sampleFile(filePath);
    await this.remember(filePath, version, { sample });
    return sample;
  }

  /** The file's hash if it is known; its sample is much sooner read. */
  async describeContent(filePath: string): Promise<string | undefined> {
    const hash = await this.recallContentHash(filePath, await findFile(filePath));
    return hash ?? this.resolveContentSample(filePath);
  }

  async rememberEntry(filePath: string, entryKey: string): Promise<void> {
    const version = findManagedFile(filePath);
    const known = await this.recall(filePath, version);
    if (!version || known?.entryKeys?.includes(entryKey)) return;
    await this.remember(filePath, version, { entryKeys: [...(known?.entryKeys ?? []), entryKey] });
    this.filePathByEntryKey.set(entryKey, filePath);
  }

  async findEntryCopy(entry: ArchiveEntryDescriptor): Promise<string | undefined> {
    await this.loadCache();
    const filePath = this.filePathByEntryKey.get(createEntryKey(entry) ?? "");
    const version = filePath && findManagedFile(filePath);
    return version && (await this.recall(filePath, version)) ? filePath : undefined;
  }

  async remember(
    filePath: string,
    version: FileVersion,
    content: Pick<FileContentRecord, "entryKeys" | "hash" | "sample">,
  ): Promise<void> {
    const { ctimeMs, mtimeMs, size } = version;
    const cache = await this.loadCache();
    const known = await this.recall(filePath, version);
    cache.set(path.resolve(filePath), { ...known, ...content, ctimeMs, mtimeMs, size });
    this.hasChanged = true;
  }

  /** Writes what is new. Losing it only costs reading the files again. */
  save(): Promise<void> {
    if (this.hasChanged) {
      this.hasChanged = false;
      this.lastWrite = this.lastWrite
        .then(() => this.writeCache())
        .catch(() => {
          this.hasChanged = true;
        });
    }
    return this.lastWrite;
  }

  private async recall(
    filePath: string,
    version: FileVersion | undefined,
  ): Promise<FileContentRecord | undefined> {
    const known = (await this.loadCache()).get(path.resolve(filePath));
    if (!known || !version) return known;
    return isSameVersion({ ctimeMs: version.ctimeMs, ...known }, version) ? known : undefined;
  }

  private loadCache(): Promise<Map<string, FileContentRecord>> {
    this.cache ??= this.cacheFile.read().then(({ files }) => {
      for (const [filePath, { entryKeys = [] }] of Object.entries(files)) {
        for (const entryKey of entryKeys) this.filePathByEntryKey.set(entryKey, filePath);
      }
      return new Map(Object.entries(files));
    });
    return this.cache;
  }

  private async writeCache(): Promise<void> {
    const files = [...(await this.loadCache())].sort(([a], [b]) => a.localeCompare(b));
    // Sorting and writing many entries at once would hold up the event loop.
    await setImmediate();
    await this.cacheFile.write({ files: Object.fromEntries(files), version: 1 });
  }
}

function normalizeContentHashCache(stored: unknown): ContentHashCacheRecord {
  const files = (stored as Partial<ContentHashCacheRecord> | undefined)?.files;
  const sound = Object.entries(files ?? {}).flatMap(([filePath, record]) => {
    const normalized = normalizeFileContentRecord(record);
    return normalized ? [[path.resolve(filePath), normalized] as const] : [];
  });
  return { files: Object.fromEntries(sound), version: 1 };
}

function normalizeFileContentRecord(
  record: Partial<FileContentRecord> | null,
): FileContentRecord | undefined {
  const hash = normalizeSha1(record?.hash);
  const sample = normalizeSha1(record?.sample);
  if (!record || !Number.isFinite(record.mtimeMs) || !Number.isFinite(record.size))
    return undefined;
  if (!hash && !sample && !record.entryKeys) return undefined;
  const { mtimeMs, size } = record as FileContentRecord;
  const ctimeMs = Number.isFinite(record.ctimeMs) ? { ctimeMs: record.ctimeMs } : {};
  const entryKeys = Array.isArray(record.entryKeys) ? { entryKeys: record.entryKeys } : {};
  return { ...ctimeMs, ...entryKeys, mtimeMs, size, hash, sample };
}

function normalizeSha1(value: unknown): string | undefined {
  return typeof value === "string" && /^[0-9a-f]{40}$/i.test(value)
    ? value.toLowerCase()
    : undefined;
}
