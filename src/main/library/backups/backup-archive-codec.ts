/*
 * Writes backup archives and reads them back against their manifest. For writing, small sources
 * are packed ahead in parallel while entries go into the archive one after another in the order of
 * the sources; large files are read in their turn, deflated or stored. The hash and size of each
 * entry are collected on the way, and the manifest made of them is the last entry. For reading,
 * BackupArchive opens the file and checks each record, while this code adds parallelism,
 * destinations and progress.
 */
import { type FileHandle, open } from "node:fs/promises";
import { pipeline } from "node:stream/promises";
import { promisify } from "node:util";
import { deflateRaw } from "node:zlib";
import { stringifyInParts } from "@retrovane/node-kit/json-parts";
import { letOthersRun } from "@retrovane/node-kit/slices";
import {
  isReadable,
  packFile,
  quickByteLength,
  transferBytes,
} from "../file-threads/file-threads.ts";
import type { PackedContent } from "../file-threads/thread-work.ts";
import { findManagedFile, isSameVersion } from "../find-file.ts";
import { mapSideBySide } from "../scan/map-side-by-side.ts";
import { normalizeBackupArchivePath, resolveWithin } from "./archive-paths.ts";
import { BackupArchive } from "./backup-archive.ts";
import {
  type BackupFileRecord,
  type BackupManifest,
  desktopBackupManifestPath,
  withoutRoms,
} from "./backup-manifest.ts";
import type { DesktopBackupProgressService } from "./backup-progress-service.ts";
import { ByteProgress, formatArchiveBytes } from "./byte-progress.ts";
import { createHashingTransform } from "./hashing-transform.ts";
import { ZipWriter } from "./zip-writer.ts";

const deflate = promisify(deflateRaw);
const chunkByteLength = 1024 * 1024;
/** Of each file, to see whether deflating it is worth the time. */
const sampleByteLength = 64 * 1024;
/**
 * A full sample of 65,536 bytes must shrink to 62,259 or fewer for the file to be deflated.
 */
const worthwhileRatio = 0.95;
/**
 * Counts the source whose turn it is as well, so it also bounds how many packed contents are held
 * in memory.
 */
const packedAhead = 16;
const readAtOnce = 16;

/** One file of a new archive: its content lies in memory or on the disk. */
export interface BackupFileSource {
  /**
   * Takes precedence over filePath. A source with neither makes writing fail.
   */
  bytes?: Buffer;
  filePath?: string;
  /**
   * Hash and size are missing here because they are taken from the content as it is written.
   */
  record: Omit<BackupFileRecord, "sha256" | "sizeBytes">;
}

/** How a verification reports. */
export interface BackupValidationProgressRequest {
  /**
   * Given to the progress counter instead of the total count; without it the total is used.
   */
  completedByteCap?: number;
  completedOffset?: number;
  operation: "export" | "import";
  progressService: DesktopBackupProgressService;
  totalCount?: number;
}

/** The only one that writes and reads backup archives. */
export class DesktopBackupArchiveCodec {
  /**
   * Each file is read once: the manifest, which comes last, says what was written. What can't be
   * read is left out, and with one of a game's ROM files, which follow each other, all of them.
   */
  async writeArchive({
    archiveFilePath,
    estimatedSourceSizeBytes,
    fileSources,
    manifest,
    progressService,
  }: {
    archiveFilePath: string;
    estimatedSourceSizeBytes?: number;
    fileSources: readonly BackupFileSource[];
    manifest: Omit<BackupManifest, "files">;
    progressService?: DesktopBackupProgressService;
  }): Promise<BackupManifest> {
    // Serves progress only; the sizes in the manifest come from the content itself.
    const totalCount = estimatedSourceSizeBytes ?? (await sumSourceSizes(fileSources));
    progressService?.update({
      completedCount: 0,
      detail: "Writing backup archive",
      operation: "export",
      phase: "writing",
      totalCount,
    });
    const progress = new ByteProgress(progressService, totalCount);
    const zip = await ZipWriter.create(archiveFilePath, (byteLength) =>
      progress.add(byteLength, (count) => `Writing backup archive (${formatArchiveBytes(count)})`),
    );
    // A queue in step with the loop: its first element belongs to the source at the current index.
    // At index 0, sources 0 to 15 are started and one is taken off; at index 1, source 16 joins
    // the 15 that remain.
    const packed: Promise<PackedContent | undefined>[] = [];
    const files: BackupFileRecord[] = [];
    const incompleteGameIds = new Set<string>();
    // The defaults let it take an empty object, for which it is false. That ends the loop below
    // once no records are left.
    const isOfIncompleteGame = ({ gameId = "", role }: Partial<BackupFileRecord>) =>
      role === "rom" && incompleteGameIds.has(gameId);
    try {
      for (const [index, source] of fileSources.entries()) {
        await letOthersRun();
        for (const next of fileSources.slice(index + packed.length, index + packedAhead)) {
          const content = packSmallSource(next);
          // Its turn comes later, also to fail.
          content.catch(() => {});
          packed.push(content);
        }
        // Must happen before a source is skipped, or each later source would get its neighbour's
        // content.
        const content = packed.shift();
        const { filePath, record } = source;
        if (isOfIncompleteGame(record)) continue;
        try {
          // The packed content is awaited inside the try, so a failure to pack is treated like a
          // failure to write.
          files.push(await writeSource(zip, archiveFilePath, source, await content));
        } catch (error) {
          // Only a source that can't be read is left out. If it is readable, the fault lies
          // elsewhere, such as a full disk, and the whole backup fails.
          if (!filePath || (await isReadable(filePath))) throw error;
          if (record.role === "rom") incompleteGameIds.add(record.gameId ?? "");
          // Takes back the game's ROM files written so far. With records [a, g1, g2] and a failure
          // at the third file of game g, two are popped and one entry is kept. This relies on a
          // game's ROM files being neighbours.
          while (isOfIncompleteGame(files.at(-1) ?? {})) files.pop();
          // Each entry so far has exactly one record, so the number of records is the number of
          // entries to keep. This also removes what the failed source had already written.
          await zip.keepFirst(files.length);
        }
      }
      const completed = { ...withoutRoms(manifest, incompleteGameIds), files };
      await writeManifest(zip, completed);
      await zip.finish();
      progress.report("Backup archive written");
      return completed;
    } finally {
      // After a failure some sources may still be being packed. Waiting for them means that
      // nothing reads on once this method has ended.
      await Promise.allSettled(packed);
      await zip.close();
    }
  }

  /**
   * Checks the manifest but none of the files it names.
   */
  readManifest(archiveFilePath: string): Promise<BackupManifest> {
    return BackupArchive.use(archiveFilePath, async ({ manifest }) => manifest);
  }

  /** Fails unless every file is what the manifest says. */
  readAndValidateArchive(
    archiveFilePath: string,
    request?: BackupValidationProgressRequest,
  ): Promise<{ manifest: BackupManifest }> {
    return BackupArchive.use(archiveFilePath, async (archive) => {
      const { manifest } = archive;
      const totalCount = request?.totalCount ?? sumSizes(manifest.files);
      const progress = new ByteProgress(
        request?.progressService,
        request?.completedByteCap ?? totalCount,
        request?.completedOffset,
      );
      request?.progressService.update({
        completedCount: progress.cappedCount,
        detail: "Validating backup archive",
        operation: request.operation,
        phase: "validating",
        totalCount,
      });
      // Without a destination the contents are only hashed and compared.
      await mapSideBySide(manifest.files, readAtOnce, (file) =>
        archive.readFile(file, {
          onBytes: (byteLength) => progress.add(byteLength, () => file.path),
        }),
      );
      return { manifest };
    });
  }

  /** Fails unless every file is what the manifest says; what was written until then stays. */
  extractValidatedArchive(
    archiveFilePath: string,
    destinationDirectoryPath: string,
    progressService?: DesktopBackupProgressService,
  ): Promise<BackupManifest> {
    return BackupArchive.use(archiveFilePath, async (archive) => {
      const { manifest } = archive;
      progressService?.update({
        completedCount: 0,
        detail: "Validating backup archive",
        operation: "import",
        phase: "validating",
        totalCount: manifest.files.length,
      });
      // Thousands of files a second are more than the page can show.
      const progress = new ByteProgress(progressService, manifest.files.length);
      // Progress counts files here, not bytes as in the validation above.
      await mapSideBySide(manifest.files, readAtOnce, async (file) => {
        // Resolved before the file is read, so a path that leads out of the folder fails before
        // anything is written for it.
        const destinationPath = resolveWithin(
          destinationDirectoryPath,
          file.path,
          "Backup file tried to escape the import directory: ",
        );
        await archive.readFile(file, { destinationPath });
        progress.add(1, () => file.path);
      });
      return manifest;
    });
  }
}

export async function sumSourceSizes(sources: readonly BackupFileSource[]): Promise<number> {
  let sum = 0;
  for (const source of sources) {
    // measureSource() looks at the disk synchronously, so a long list would otherwise block
    // everything else.
    await letOthersRun();
    sum += measureSource(source);
  }
  return sum;
}

/** 0 for a file that can't be looked at. */
export function measureSource({
  bytes,
  filePath,
}: Pick<BackupFileSource, "bytes" | "filePath">): number {
  if (bytes || !filePath) return bytes?.length ?? 0;
  try {
    return findManagedFile(filePath)?.size ?? 0;
  } catch {
    return 0;
  }
}

export function sumSizes(files: readonly { sizeBytes: number }[]): number {
  return files.reduce((sum, { sizeBytes }) => sum + sizeBytes, 0);
}

/** Nothing for a large file, which is packed while it is written. */
async function packSmallSource(source: BackupFileSource): Promise<PackedContent | undefined> {
  // Content in memory is packed here whatever its size. A file that can't be looked at measures 0
  // and therefore goes to packFile() too.
  const { bytes, filePath, record } = source;
  if (bytes) return packFile(record.path, { bytes });
  if (!filePath || measureSource(source) > quickByteLength) return undefined;
  return packFile(record.path, { filePath });
}

async function writeSource(
  zip: ZipWriter,
  archiveFilePath: string,
  { filePath, record }: BackupFileSource,
  packed: PackedContent | undefined,
): Promise<BackupFileRecord> {
  // Entry and record get the same normalized path, by which the reader later finds the entry.
  const archivePath = normalizeBackupArchivePath(record.path);
  if (packed) {
    // Content that comes without a date gets the present time.
    const { modifiedAt = new Date(), sha256, size } = packed;
    await zip.addPacked(archivePath, { modifiedAt, size }, packed);
    return { ...record, path: archivePath, sha256, sizeBytes: size };
  }
  if (!filePath) throw new Error(`Backup source has no file or bytes: ${archivePath}`);
  const content = await writeFile(zip, archiveFilePath, archivePath, filePath);
  return { ...record, path: archivePath, ...content };
}

async function writeManifest(zip: ZipWriter, manifest: BackupManifest): Promise<void> {
  const chunks = await stringifyInParts(manifest);
  const size = chunks.reduce((sum, { length }) => sum + length, 0);
  await zip.addChunks(desktopBackupManifestPath, { modifiedAt: new Date(), size }, chunks);
}

/**
 * Reads a large file through one handle. If a sample shrinks, the content is streamed through the
 * hash into the archive; otherwise it is copied straight to its place in the archive file.
 */
async function writeFile(
  zip: ZipWriter,
  archiveFilePath: string,
  archivePath: string,
  filePath: string,
): Promise<{ sha256: string; sizeBytes: number }> {
  const file = await open(filePath, "r");
  try {
    // Taken before reading: the size and date go with the entry, and the check at the end compares
    // against this state.
    const version = await file.stat();
    const { mtime: modifiedAt, size } = version;
    const about = { modifiedAt, size };
    let sha256 = "";
    if (await isWorthDeflating(file, size)) {
      const hashing = createHashingTransform();
      // The handle must outlive the stream, since stat() is called on it once more below.
      const options = { autoClose: false, highWaterMark: chunkByteLength, start: 0 };
      await pipeline(file.createReadStream(options), hashing, (chunks) =>
        zip.addChunks(archivePath, about, chunks),
      );
      ({ sha256 } = hashing.finish());
    } else {
      // The bytes bypass the ZipWriter: they are written into the archive file by its path, from
      // the offset that the writer hands over.
      await zip.addStored(archivePath, about, async (start, onBytes) => {
        const destination = { filePath: archiveFilePath, start };
        const part = { filePath, start: 0, byteLength: size };
        const transferred = await transferBytes({ ...part, destination, onBytes });
        ({ sha256 } = transferred);
        return transferred;
      });
    }
    // Size and date were fixed before the content was read and would no longer fit it. As the file
    // is still readable, writeArchive() doesn't leave it out but fails.
    if (!isSameVersion(await file.stat(), version)) {
      throw new Error(`The file changed while it was read: ${archivePath}`);
    }
    return { sha256, sizeBytes: size };
  } finally {
    await file.close();
  }
}

async function isWorthDeflating(file: FileHandle, size: number): Promise<boolean> {
  const sample = Buffer.alloc(Math.min(size, sampleByteLength));
  // The sample comes from the middle, as the start of a file may not be typical. For 1,000,000
  // bytes it begins at 467,232.
  await file.read(sample, 0, sample.length, Math.floor((size - sample.length) / 2));
  // An empty sample deflates to more than nothing, so an empty file is stored.
  return (await deflate(sample)).length < sample.length * worthwhileRatio;
}
