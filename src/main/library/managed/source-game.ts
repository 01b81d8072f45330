import { stat } from "node:fs/promises";
import path from "node:path";
import { isSafeRelativeArchivePath } from "../archive/archive-entry-paths.ts";
import type { ArchivePlace } from "../archive/archive-place.ts";
import { createEntryKey } from "../archive/entry-key.ts";
import {
  type DiscCompanionFileReference,
  type DiscImage,
  readDiscImage,
} from "../disc-images/disc-image.ts";
import { FolderPlace } from "../disc-images/file-place.ts";
import { toDiskPath } from "../disk-names.ts";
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

/** A file whose hash isn't known is copied on the way, so that its source is read once. */
export async function readLooseGame(
  filePath: string,
  fileName: string,
  staging: StagingFolder,
  hasher: DesktopManagedRomContentHasher,
): Promise<SourceGame> {
  const version = await stat(toDiskPath(filePath));
  // Browsers put an empty file in the place of one that they are still loading.
  if (version.size === 0) throw new Error(`"${fileName}" is empty.`);
  const image = await readDiscImage(filePath, new FolderPlace());
  requireOneFolder(fileName, image.companions);
  const companions: GameFile[] = [];
  for (const { relativePath, sourceFilePath, text } of image.companions) {
    companions.push(
      ...(await addReadableText({ relativePath, filePath: sourceFilePath }, text, staging)),
    );
  }
  const relativePath = nameMainFile(fileName);
  const [main, ...original] = await addReadableText(
    { relativePath, filePath, version },
    image.text,
    staging,
  );
  if (main.isStaged) {
    const contentHash = await hashStagedFile(main);
    return createSourceGame(main, [...original, ...companions], contentHash);
  }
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
  place: ArchivePlace,
  source: { entryPath: string; fileName: string; discImage: DiscImage },
  staging: StagingFolder,
  hasher: DesktopManagedRomContentHasher,
): Promise<SourceGame> {
  const { discImage, entryPath, fileName } = source;
  const { archivePath, kind, maximumWholeEntryByteLength } = place.reader;
  const entry = await unpackEntry(place, entryPath, nameMainFile(fileName), staging);
  if (!entry) {
    const archiveName = path.basename(archivePath);
    throw new Error(`"${path.posix.basename(entryPath)}" in ${archiveName} can't be unpacked.`);
  }
  const { size } = await stat(entry.filePath);
  if (size === 0) throw new Error(`"${fileName}" is empty.`);
  const [main, ...original] = await addReadableText(entry, discImage.text, staging);
  const companions = [
    ...original,
    ...(await unpackCompanions(place, discImage.companions, staging)),
  ];
  const isKnownByContent =
    kind === "zip" && size <= Math.min(maximumWholeEntryByteLength, maximumContentHashByteLength);
  if (!isKnownByContent) return createSourceGame(main, companions);
  const contentHash = main.isStaged
    ? await hashStagedFile(main)
    : await hasher.readContentHash(main.filePath);
  return createSourceGame(main, companions, contentHash);
}

/** A playlist written for the discs of an archive. */
export async function unpackGeneratedGame(
  place: ArchivePlace,
  contents: string,
  fileName: string,
  companions: readonly DiscCompanionFileReference[],
  staging: StagingFolder,
): Promise<SourceGame> {
  const main = await staging.writeIn(sanitizeManagedFileName(fileName), contents);
  return createSourceGame(main, await unpackCompanions(place, companions, staging));
}

/** The files of a "ccd" image find each other by the name that they share. */
function nameMainFile(fileName: string): string {
  if (normalizeFileExtension(fileName) === "ccd") return fileName;
  // Names from an archive can be longer than any that a disk takes.
  const name = sanitizeManagedFileName(fileName);
  const isTooLong = (process.platform === "win32" ? name.length : Buffer.byteLength(name)) > 255;
  return isTooLong ? fitFileName(name, name.length, path.extname(name)) : name;
}

/** Whoever writes a sheet could otherwise have any of the user's files copied, and later shared. */
function requireOneFolder(
  fileName: string,
  companions: readonly DiscCompanionFileReference[],
): void {
  const stray = companions.find(({ state }) => state === "elsewhere");
  if (!stray) return;
  throw new Error(
    `"${fileName}" needs "${path.basename(stray.sourceFilePath)}" from another folder. Put the game's files into one folder and import it again.`,
  );
}

/** The text takes the file's place, and the file stays beside it as its author wrote it. */
async function addReadableText(
  file: GameFile,
  text: string | undefined,
  staging: StagingFolder,
): Promise<[GameFile, ...GameFile[]]> {
  if (text === undefined) return [file];
  const { entryKey, relativePath } = file;
  const original = await staging.copyIn({ ...file, relativePath: `${relativePath}.original` });
  return [await staging.writeIn(relativePath, text), { ...original, entryKey }];
}

async function unpackCompanions(
  place: ArchivePlace,
  companions: readonly DiscCompanionFileReference[],
  staging: StagingFolder,
): Promise<GameFile[]> {
  const missingPaths: string[] = [];
  for (const { relativePath, sourceFilePath } of companions) {
    if (!(await place.reader.resolveExistingEntryPath(sourceFilePath))) {
      missingPaths.push(sourceFilePath);
    } else if (!isSafeRelativeArchivePath(relativePath)) {
      missingPaths.push(relativePath);
    }
  }
  failWhenIncomplete("Missing referenced file", missingPaths);

  await place.prepare(companions.map(({ sourceFilePath }) => sourceFilePath));
  const files: GameFile[] = [];
  const failedPaths: string[] = [];
  for (const { relativePath, sourceFilePath, text } of companions) {
    const file = await unpackEntry(place, sourceFilePath, relativePath, staging);
    if (file) files.push(...(await addReadableText(file, text, staging)));
    else failedPaths.push(sourceFilePath);
  }
  failWhenIncomplete("Could not extract referenced file", failedPaths);
  return files;
}

async function unpackEntry(
  place: ArchivePlace,
  entryPath: string,
  relativePath: string,
  staging: StagingFolder,
): Promise<GameFile | undefined> {
  const entry = await place.reader.getEntry(entryPath);
  if (!entry) return undefined;
  const entryKey = createEntryKey(entry);
  const copyPath = await place.findCopy(entryPath);
  if (copyPath) return { relativePath, filePath: copyPath, entryKey };
  let isUnpacked = false;
  const file = await staging.add(relativePath, async (filePath) => {
    await requireRoom(path.dirname(filePath), entry.size ?? 0);
    isUnpacked = await place.reader.extractEntryToFile(entryPath, filePath);
  });
  return isUnpacked ? { ...file, entryKey } : undefined;
}

async function hashStagedFile({ filePath }: GameFile): Promise<string> {
  const { size } = await stat(filePath);
  return hashFile(filePath, size);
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
