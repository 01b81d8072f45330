import { stat } from "node:fs/promises";
import path from "node:path";
import {
  isSafeRelativeArchivePath,
  normalizeArchiveEntryPath,
} from "../archive/archive-entry-paths.ts";
import type { ArchiveReader } from "../archive/archive-reader.ts";
import { collectDiscCompanionFileReferences } from "../disc-images/companion-files.ts";
import { hashFile } from "../file-content.ts";
import { normalizeFileExtension } from "../file-extension.ts";
import { requireRoom } from "../free-space.ts";
import {
  type DesktopManagedRomContentHasher,
  maximumContentHashByteLength,
} from "./content-hasher.ts";
import { failWhenIncomplete } from "./incomplete-disc-image.ts";
import { fitFileName, sanitizeManagedFileName } from "./path-segments.ts";
import type { GameFile, StagingFolder } from "./staging-folder.ts";

/** The files of one game as its source has them. */
export interface SourceGame {
  /** The ROM, sheet or playlist first, then the files that it needs. */
  files: [GameFile, ...GameFile[]];
  /** SHA-1 of the first file, where the game's id is made of it. */
  contentHash?: string;
}

export interface ArchiveCompanionReference {
  entryPath: string;
  /** Where the file goes, seen from the managed copy's folder. */
  relativePath: string;
}

/** A file whose hash isn't known is copied on the way, so that its source is read once. */
export async function readLooseGame(
  filePath: string,
  fileName: string,
  staging: StagingFolder,
  hasher: DesktopManagedRomContentHasher,
): Promise<SourceGame> {
  const version = await stat(filePath);
  // Browsers put an empty file in the place of one that they are still loading.
  if (version.size === 0) throw new Error(`"${fileName}" is empty.`);
  const main: GameFile = {
    relativePath: nameMainFile(fileName),
    filePath,
    version,
  };
  const companions = (await collectDiscCompanionFileReferences(filePath)).map(
    ({ relativePath, sourceFilePath }) => ({ relativePath, filePath: sourceFilePath }),
  );
  if (version.size > maximumContentHashByteLength) return createSourceGame(main, companions);

  const knownHash = await hasher.recallContentHash(filePath, version);
  if (knownHash) return createSourceGame(main, companions, knownHash);

  const stagedMain = await staging.copyIn(main);
  const contentHash = await hashFile(stagedMain.filePath, version.size);
  await hasher.remember(filePath, version, { hash: contentHash });
  return createSourceGame(stagedMain, companions, contentHash);
}

/** Fails when the archive can't give the entry or a companion. */
export async function unpackArchivedGame(
  archiveReader: ArchiveReader,
  entryPath: string,
  fileName: string,
  companionReferences: readonly ArchiveCompanionReference[],
  staging: StagingFolder,
): Promise<SourceGame> {
  const mainPath = nameMainFile(fileName);
  const main = await unpackEntry(archiveReader, entryPath, mainPath, staging);
  if (!main) {
    const archiveName = path.basename(archiveReader.archivePath);
    throw new Error(`"${path.posix.basename(entryPath)}" in ${archiveName} can't be unpacked.`);
  }
  const { size } = await stat(main.filePath);
  if (size === 0) throw new Error(`"${fileName}" is empty.`);
  const companions = await unpackCompanions(archiveReader, companionReferences, staging);
  const isKnownByContent =
    archiveReader.kind === "zip" &&
    size <= Math.min(archiveReader.maximumWholeEntryByteLength, maximumContentHashByteLength);
  const contentHash = isKnownByContent ? await hashFile(main.filePath, size) : undefined;
  return createSourceGame(main, companions, contentHash);
}

/** A playlist written for the discs of an archive. */
export async function unpackGeneratedGame(
  archiveReader: ArchiveReader,
  contents: string,
  fileName: string,
  companionReferences: readonly ArchiveCompanionReference[],
  staging: StagingFolder,
): Promise<SourceGame> {
  const main = await staging.writeIn(sanitizeManagedFileName(fileName), contents);
  return createSourceGame(
    main,
    await unpackCompanions(archiveReader, companionReferences, staging),
  );
}

/** The files of a "ccd" image find each other by the name that they share. */
function nameMainFile(fileName: string): string {
  if (normalizeFileExtension(fileName) === "ccd") return fileName;
  // Names from an archive can be longer than any that a disk takes.
  const name = sanitizeManagedFileName(fileName);
  const isTooLong = (process.platform === "win32" ? name.length : Buffer.byteLength(name)) > 255;
  return isTooLong ? fitFileName(name, name.length, path.extname(name)) : name;
}

async function unpackCompanions(
  archiveReader: ArchiveReader,
  references: readonly ArchiveCompanionReference[],
  staging: StagingFolder,
): Promise<GameFile[]> {
  const missingPaths: string[] = [];
  for (const { entryPath, relativePath } of references) {
    if (!(await archiveReader.resolveExistingEntryPath(entryPath))) missingPaths.push(entryPath);
    else if (!isSafeRelativeArchivePath(relativePath)) missingPaths.push(relativePath);
  }
  failWhenIncomplete("Missing referenced file", missingPaths);

  await archiveReader.prepareEntriesForRandomAccess?.(references.map(({ entryPath }) => entryPath));
  const files: GameFile[] = [];
  const failedPaths: string[] = [];
  for (const { entryPath, relativePath } of references) {
    const destinationPath = normalizeArchiveEntryPath(relativePath);
    const file = await unpackEntry(archiveReader, entryPath, destinationPath, staging);
    if (file) files.push(file);
    else failedPaths.push(entryPath);
  }
  failWhenIncomplete("Could not extract referenced file", failedPaths);
  return files;
}

async function unpackEntry(
  archiveReader: ArchiveReader,
  entryPath: string,
  relativePath: string,
  staging: StagingFolder,
): Promise<GameFile | undefined> {
  const { size = 0 } = (await archiveReader.getEntry(entryPath)) ?? {};
  let isUnpacked = false;
  const file = await staging.add(relativePath, async (filePath) => {
    await requireRoom(path.dirname(filePath), size);
    isUnpacked = await archiveReader.extractEntryToFile(entryPath, filePath);
  });
  return isUnpacked ? file : undefined;
}

/** A playlist may name itself, and two sheets the same track. */
function createSourceGame(
  main: GameFile,
  companions: readonly GameFile[],
  contentHash?: string,
): SourceGame {
  const byPlace = new Map(companions.map((file) => [file.relativePath, file]));
  byPlace.delete(main.relativePath);
  return { files: [main, ...byPlace.values()], contentHash };
}
