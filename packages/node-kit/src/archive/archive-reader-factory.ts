/*
 * Chooses a reader for an archive by the extension of its name, and then by whether the file can
 * really be opened. Zips are tried with the built-in reader first and go to the 7z reader when
 * that can't unpack everything. `openArchive` answers undefined where `requireArchive` throws.
 */
import { stat } from "node:fs/promises";
import path from "node:path";
import { toDiskPath } from "../disk-names.ts";
import { normalizeFileExtension } from "../file-extension.ts";
import type { ArchiveKind, ArchiveReader } from "./archive-reader.ts";
import { SevenZipArchiveReader } from "./seven-zip-archive-reader.ts";
import { ZipArchiveReader } from "./zip-archive-reader.ts";

const archiveKindByExtension: Record<string, ArchiveKind> = { "7z": "sevenZip", zip: "zip" };

export class DesktopArchiveReaderFactory {
  readonly supportedArchiveExtensions: readonly string[] = Object.keys(archiveKindByExtension);

  getArchiveKindForPath(filePath: string): ArchiveKind | undefined {
    const extension = normalizeFileExtension(filePath);
    // A plain lookup would also find inherited members, for a file ending in ".constructor" for
    // example.
    return Object.hasOwn(archiveKindByExtension, extension)
      ? archiveKindByExtension[extension]
      : undefined;
  }

  isSupportedArchivePath(filePath: string): boolean {
    return this.getArchiveKindForPath(filePath) !== undefined;
  }

  /** Absent when the file is no archive, can't be read, or (as 7z) holds nothing. */
  async openArchive(filePath: string): Promise<ArchiveReader | undefined> {
    const kind = this.getArchiveKindForPath(filePath);
    if (!kind) return undefined;
    // Opening a named pipe would wait for ever.
    const status = await stat(toDiskPath(filePath)).catch(() => undefined);
    if (!status?.isFile()) return undefined;
    const reader = new SevenZipArchiveReader(filePath, kind);
    // An error while a 7z is listed reaches the caller; only an empty list gives undefined.
    if (kind === "sevenZip") return (await hasEntries(reader)) ? reader : undefined;
    const zipReader = await ZipArchiveReader.open(filePath).catch(() => undefined);
    // Many times as fast as starting the program for each archive.
    if (zipReader?.canUnpackAll) return zipReader;
    // If the 7z reader finds no entries or fails, the zip reader is still better than nothing,
    // though it can't unpack all. It is undefined if it didn't open either.
    return (await hasEntries(reader).catch(() => false)) ? reader : zipReader;
  }

  /** Says why where there is nothing to open. */
  async requireArchive(filePath: string): Promise<ArchiveReader> {
    const reader = await this.openArchive(filePath);
    if (reader) return reader;
    // Throws the system's own error when the file is missing.
    const status = await stat(toDiskPath(filePath));
    const isZip = this.getArchiveKindForPath(filePath) === "zip";
    // Opened again just for its error, which `openArchive` swallowed.
    if (isZip && status.isFile()) await ZipArchiveReader.open(filePath);
    throw new Error(`${path.basename(filePath)} can't be opened.`);
  }
}

async function hasEntries(reader: ArchiveReader): Promise<boolean> {
  return (await reader.listEntries()).length > 0;
}
