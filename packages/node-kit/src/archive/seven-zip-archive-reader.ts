/*
 * Serves the entries of one archive, either from the output of a 7-Zip run or from files that an
 * earlier run unpacked into the cache folder. Lookups go through one listing, which is read when
 * first needed and kept as a promise, so that calls at the same time share one run. The cache
 * recognises entries by object identity, so it must be given the very objects of that listing.
 * Preparing entries is optional: what isn't cached is unpacked by a run of its own.
 */
import { createWriteStream } from "node:fs";
import { copyFile, readFile, stat } from "node:fs/promises";
import { pipeline } from "node:stream/promises";
import { readFilePrefix } from "../file-content.ts";
import { createArchiveEntryLookupKey } from "./archive-entry-paths.ts";
import type { ArchiveEntryDescriptor, ArchiveKind, ArchiveReader } from "./archive-reader.ts";
import { replaceWhenComplete } from "./entry-extraction.ts";
import { SevenZipCacheFolder } from "./seven-zip-cache-folder.ts";
import { parseSevenZipListOutput } from "./seven-zip-listing.ts";
import {
  captureSevenZipOutput,
  createSevenZipArguments,
  startSevenZip,
  waitForSuccess,
} from "./seven-zip-program.ts";
import { createEntryTable, type StoredArchiveEntry, selectSafeEntries } from "./stored-entries.ts";

const maximumListOutputBytes = 32 * 1024 * 1024;
/**
 * Bounds what one call holds in memory. An entry of exactly 2 MiB is still read whole; one of 3
 * MiB gives undefined and has to be extracted.
 */
const maximumWholeEntryBytes = 2 * 1024 * 1024;

interface Listing {
  entries: StoredArchiveEntry[];
  files: Map<string, StoredArchiveEntry>;
  hidesEntries: boolean;
}

/** Reads an archive by running the 7-Zip program. */
export class SevenZipArchiveReader implements ArchiveReader {
  readonly maximumWholeEntryByteLength = maximumWholeEntryBytes;
  private readonly cache: SevenZipCacheFolder;
  private listing?: Promise<Listing>;

  /**
   * The kind is only reported to callers; no command line here depends on it.
   */
  constructor(
    readonly archivePath: string,
    readonly kind: ArchiveKind = "sevenZip",
  ) {
    this.cache = new SevenZipCacheFolder(archivePath);
  }

  async listEntries(): Promise<ArchiveEntryDescriptor[]> {
    return (await this.getListing()).entries;
  }

  async hidesEntries(): Promise<boolean> {
    return (await this.getListing()).hidesEntries;
  }

  getEntry(entryPath: string): Promise<ArchiveEntryDescriptor | undefined> {
    return this.resolve(entryPath);
  }

  async resolveExistingEntryPath(entryPath: string): Promise<string | undefined> {
    return (await this.resolve(entryPath))?.entryPath;
  }

  async readEntryBuffer(entryPath: string): Promise<Buffer | undefined> {
    const entry = await this.resolve(entryPath);
    // An entry of unknown size counts as 0 here; if it proves too large, the check for truncated
    // output below turns it away.
    if (!entry || (entry.size ?? 0) > maximumWholeEntryBytes) return undefined;
    const cachedFilePath = await this.cache.find(entry);
    if (cachedFilePath) return readFile(cachedFilePath);
    const output = await this.captureEntry(entry, maximumWholeEntryBytes);
    // A run stopped at the limit counts as succeeded, so truncation has to be checked separately.
    const isWhole = output.succeeded && !output.truncated && hasSize(entry, output.bytes.length);
    return isWhole ? output.bytes : undefined;
  }

  async readEntryText(entryPath: string): Promise<string | undefined> {
    return (await this.readEntryBuffer(entryPath))?.toString("utf8");
  }

  async readEntryPrefix(entryPath: string, byteLength: number): Promise<Buffer | undefined> {
    const entry = await this.resolve(entryPath);
    if (!entry || byteLength <= 0) return undefined;
    const cachedFilePath = await this.cache.find(entry);
    // Success isn't asked for: the program is stopped once it gives more than byteLength, and what
    // came before a failure is returned too.
    const bytes = cachedFilePath
      ? await readFilePrefix(cachedFilePath, byteLength)
      : (await this.captureEntry(entry, byteLength)).bytes;
    // An empty entry gives undefined here, though readEntryBuffer gives an empty buffer for it.
    return bytes.length > 0 ? bytes : undefined;
  }

  async extractEntryToFile(entryPath: string, destinationFilePath: string): Promise<boolean> {
    const entry = await this.resolve(entryPath);
    // Leaves before replaceWhenComplete, which would create the destination's folder.
    if (!entry) return false;
    return replaceWhenComplete(destinationFilePath, async (temporaryFilePath) => {
      const cachedFilePath = await this.cache.find(entry);
      if (cachedFilePath) {
        await copyFile(cachedFilePath, temporaryFilePath);
        return true;
      }
      const { child, output } = await startSevenZip(this.createExtractArguments(entry));
      // Both must be awaited together: the child closes only after its output has ended, and a
      // full pipe would hold the program up.
      const [succeeded] = await Promise.all([
        waitForSuccess(child),
        pipeline(output, createWriteStream(temporaryFilePath)),
      ]);
      // False makes replaceWhenComplete discard the temporary file and keep the old destination.
      return succeeded && hasSize(entry, (await stat(temporaryFilePath)).size);
    });
  }

  async prepareEntriesForRandomAccess(entryPaths: readonly string[]): Promise<void> {
    const { files } = await this.getListing();
    await this.cache.prepare(
      entryPaths.flatMap((entryPath) => files.get(createArchiveEntryLookupKey(entryPath)) ?? []),
    );
  }

  /**
   * Reading still works afterwards, since the listing stays and uncached entries are unpacked
   * singly.
   */
  dispose(): Promise<void> {
    return this.cache.dispose();
  }

  private async resolve(entryPath: string): Promise<StoredArchiveEntry | undefined> {
    return (await this.getListing()).files.get(createArchiveEntryLookupKey(entryPath));
  }

  private getListing(): Promise<Listing> {
    this.listing ??= this.readListing();
    return this.listing;
  }

  private async readListing(): Promise<Listing> {
    const { succeeded, truncated, bytes } = await captureSevenZipOutput(
      createSevenZipArguments("l", ["-slt"], this.archivePath),
      { bytes: maximumListOutputBytes, stopThere: false },
    );
    // A failed or cut-off listing counts as empty, so the reader shows no entries rather than some
    // of them.
    const text = succeeded && !truncated ? bytes.toString("utf8") : "";
    const allEntries = await parseSevenZipListOutput(text);
    const entries = selectSafeEntries(allEntries);
    return {
      entries,
      files: createEntryTable(entries),
      hidesEntries: entries.length < allEntries.length,
    };
  }

  private captureEntry(entry: StoredArchiveEntry, byteLength: number) {
    return captureSevenZipOutput(this.createExtractArguments(entry), {
      bytes: byteLength,
      stopThere: true,
    });
  }

  private createExtractArguments(entry: StoredArchiveEntry): string[] {
    // The stored path is needed because the program matches names literally, and the normalized
    // one may differ.
    return createSevenZipArguments("x", ["-so", "-y"], this.archivePath, [entry.storedPath]);
  }
}

/** The program also ends well when it finds nothing to extract. */
function hasSize(entry: StoredArchiveEntry, byteLength: number): boolean {
  // With a size of 4, an output of 0 bytes fails; without a known size any length passes.
  return byteLength === (entry.size ?? byteLength);
}
