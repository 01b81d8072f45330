/*
 * Opens a backup for reading and checks its files against its manifest. use() lists the entries,
 * reads and parses the manifest, lends the archive to a callback and closes it afterwards. Within
 * the callback, readFile() looks up a record's entry, compares sizes and dates, and then takes one
 * of three ways: small contents are unpacked in one go, large stored ones are copied, and the rest
 * are streamed. Each way yields a SHA-256, which is compared last.
 */
import { createWriteStream } from "node:fs";
import { mkdir, utimes } from "node:fs/promises";
import { dirname } from "node:path";
import { Writable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { crc32 } from "node:zlib";
import { openZipFile, readZipEntries } from "@retrovane/node-kit/archive/zip-file";
import { letOthersRun } from "@retrovane/node-kit/slices";
import yauzl, { type Entry, type ZipFile } from "yauzl";
import { quickByteLength, transferBytes, unpackFile } from "../file-threads/file-threads.ts";
import {
  type BackupFileRecord,
  type BackupManifest,
  desktopBackupManifestPath,
  parseManifest,
} from "./backup-manifest.ts";
import { createHashingTransform } from "./hashing-transform.ts";

/** A hundred thousand files take thirty. */
const maximumManifestBytes = 256 * 1024 * 1024;
/**
 * How much may wait for the disk before the pipeline holds back reading.
 */
const bufferedByteLength = 4 * 1024 * 1024;
/** Time zones differ by multiples of this. */
const zoneStepSeconds = 15 * 60;

/** A backup that is open for reading: its manifest, and the files that it names. */
export class BackupArchive {
  /**
   * Private, so that an instance exists only with its entries listed and its manifest parsed,
   * which use() sees to.
   */
  private constructor(
    private readonly filePath: string,
    private readonly zip: ZipFile,
    private readonly entries: ReadonlyMap<string, Entry>,
    readonly manifest: BackupManifest,
  ) {}

  /**
   * The archive is usable only until the promise of the callback settles, so the callback must
   * wait for all the reads it starts.
   */
  static async use<Result>(
    filePath: string,
    read: (archive: BackupArchive) => Promise<Result>,
  ): Promise<Result> {
    const zip = await openZipFile(filePath);
    if (!zip) throw new Error("Backup archive could not be opened.");
    try {
      const entries = await listEntries(zip);
      // Without a manifest entry the bytes are undefined, and it is left to parseManifest() to
      // refuse that.
      const manifest = await parseManifest(await readManifestBytes(zip, entries));
      // The await matters: without it the finally block would close the file while the callback is
      // still reading.
      return await read(new BackupArchive(filePath, zip, entries, manifest));
    } finally {
      zip.close();
    }
  }

  /** Fails unless the file is what the manifest says, also after it was written somewhere. */
  async readFile(
    { path, sha256, sizeBytes }: BackupFileRecord,
    { destinationPath, onBytes }: { destinationPath?: string; onBytes?: (count: number) => void },
  ): Promise<void> {
    const entry = this.entries.get(path);
    if (!entry) throw new Error(`Backup file is missing: ${path}`);
    // Compared before any content is read, so a wrong size costs no unpacking and leaves no file
    // behind.
    if (entry.uncompressedSize !== sizeBytes) {
      throw new Error(`Backup file size does not match manifest: ${path}`);
    }
    const modifiedAt = readModificationTime(entry, path);
    const { compressedSize, compressionMethod } = entry;
    // In ZIP files, method 8 is deflate and 0 is stored. Stored content must have equal sizes to
    // be copied as it is; anything else goes through the stream of yauzl.
    const isDeflated = compressionMethod === 8;
    const isStored = compressionMethod === 0 && compressedSize === sizeBytes;
    // Both sizes count, since a few compressed bytes can unpack to very many.
    const isSmall = Math.max(compressedSize, sizeBytes) <= quickByteLength;
    let content: { sha256: string };
    if (isSmall && (isStored || isDeflated)) {
      const destination = destinationPath ? { path: destinationPath, modifiedAt } : undefined;
      content = await unpackFile({
        path: this.filePath,
        start: await this.findData(entry),
        byteLength: compressedSize,
        isDeflated,
        size: sizeBytes,
        destination,
      });
      onBytes?.(sizeBytes);
    } else {
      // unpackFile() is handed the path and the date together; on this way the folder and the date
      // are handled here.
      if (destinationPath) await mkdir(dirname(destinationPath), { recursive: true });
      content = isStored
        ? await this.readStored(entry, destinationPath, onBytes)
        : await this.readDeflated(entry, destinationPath, onBytes);
      // Must follow the writing, which would set the date to the present again.
      if (destinationPath) await utimes(destinationPath, modifiedAt, modifiedAt);
    }
    if (content.sha256 !== sha256) {
      throw new Error(`Backup file checksum does not match manifest: ${path}`);
    }
  }

  /**
   * The local header has name and extra fields of its own length, so the start of the data can't
   * be worked out from the central directory alone.
   */
  private async findData(entry: Entry): Promise<number> {
    return (await this.zip.readLocalFileHeaderPromise(entry, { minimal: true })).fileDataStart;
  }

  /** Large files mostly don't shrink: they are read beside everything else that goes on. */
  private async readStored(
    entry: Entry,
    destinationPath: string | undefined,
    onBytes?: (count: number) => void,
  ): Promise<{ sha256: string }> {
    return transferBytes({
      filePath: this.filePath,
      start: await this.findData(entry),
      byteLength: entry.uncompressedSize,
      destination: destinationPath ? { filePath: destinationPath, start: 0 } : undefined,
      onBytes,
    });
  }

  private async readDeflated(
    entry: Entry,
    destinationPath: string | undefined,
    onBytes?: (count: number) => void,
  ): Promise<{ sha256: string }> {
    const hashing = createHashingTransform(onBytes);
    // Without a destination the chunks are dropped, but something must still consume them for the
    // whole content to pass through the hash.
    const destination = destinationPath
      ? createWriteStream(destinationPath, { highWaterMark: bufferedByteLength })
      : new Writable({ write: (_chunk, _encoding, callback) => callback() });
    await pipeline(await this.zip.openReadStreamPromise(entry), hashing, destination);
    return hashing.finish();
  }
}

async function listEntries(zip: ZipFile): Promise<Map<string, Entry>> {
  const entries = new Map<string, Entry>();
  for await (const entry of readZipEntries(zip)) {
    await letOthersRun();
    const { extraFields, fileNameRaw, generalPurposeBitFlag } = entry;
    // The strict mode leaves backslashes in the name instead of turning them into slashes, so that
    // the validation below refuses them.
    const name = yauzl.getFileNameLowLevel(generalPurposeBitFlag, fileNameRaw, extraFields, true);
    const problem = yauzl.validateFileName(name);
    if (problem) throw new Error(problem);
    if (entry.isEncrypted()) throw new Error(`Backup archive entry is encrypted: ${name}`);
    if (name.endsWith("/")) continue;
    // The map would silently keep the later of two entries, while another program might show the
    // earlier one.
    if (entries.has(name)) throw new Error(`Backup archive contains a duplicate file: ${name}`);
    entries.set(name, entry);
  }
  return entries;
}

/** The manifest protects all other files; this checksum is what protects the manifest. */
async function readManifestBytes(
  zip: ZipFile,
  entries: ReadonlyMap<string, Entry>,
): Promise<Buffer | undefined> {
  const entry = entries.get(desktopBackupManifestPath);
  if (!entry) return undefined;
  // The size is the archive's own claim, so it is limited before that much memory is allocated.
  if (entry.uncompressedSize > maximumManifestBytes) throw createDamageError();
  const bytes = Buffer.allocUnsafe(entry.uncompressedSize);
  let checksum = 0;
  let length = 0;
  for await (const chunk of await zip.openReadStreamPromise(entry)) {
    checksum = crc32(chunk, checksum);
    // copy() stops at the end of the buffer and returns what it copied, so length stays within
    // bounds. The unfilled rest of the buffer, whose content is arbitrary, is cut off below.
    length += chunk.copy(bytes, length);
  }
  if (checksum !== entry.crc32) throw createDamageError();
  return bytes.subarray(0, length);
}

/** Archives have it twice, to the second and, mostly in local time, to two seconds. */
function readModificationTime(entry: Entry, path: string): Date {
  const modifiedAt = entry.getLastModDate();
  const roughTime = entry.getLastModDate({ forceDosFormat: true, timezone: "UTC" });
  // The two dates may differ by a time zone and by rounding. 05:06:07 UTC against a local 06:06:06
  // is 3,599 seconds apart, which leaves 899 of 900 and is accepted; 3,700 seconds leave 100 and
  // are refused.
  const apartSeconds = Math.abs(modifiedAt.getTime() - roughTime.getTime()) / 1000;
  const restSeconds = apartSeconds % zoneStepSeconds;
  const isPlausible = restSeconds <= 2 || restSeconds >= zoneStepSeconds - 2;
  // The older date field begins in 1980 and can't confirm an earlier date, so such a date is not
  // compared.
  const isRepresentable = modifiedAt.getUTCFullYear() >= 1980;
  if (isRepresentable && !isPlausible) throw new Error(`Backup file date is damaged: ${path}`);
  return modifiedAt;
}

function createDamageError(): Error {
  return new Error("The backup archive is damaged.");
}
