/*
 * Deletes imported originals in two passes. The first compares every chosen file with what the
 * library holds and collects those that may go, each with the version it had just before its
 * content was read. The second takes the version again and removes a file only when both agree, so
 * one that changed or vanished in between is left alone. A file that fails one check, or that
 * something still refers to, is struck from the collection whatever another source says of it.
 */
import { rm } from "node:fs/promises";
import type { DesktopArchiveReaderFactory } from "@retrovane/node-kit/archive/archive-reader-factory";
import { toDiskPath } from "@retrovane/node-kit/disk-names";
import { readChecksum } from "@retrovane/node-kit/file-content";
import { collectDiscCompanionFileReferences } from "../disc-images/disc-image.ts";
import { type FileVersion, findFile, isSameVersion } from "../find-file.ts";
import type { DesktopManagedRomRepository } from "../managed/managed-rom-repository.ts";
import type { DesktopLibraryScanner } from "../scan/library-scanner.ts";
import type { FindingsByFilePath, FoundGame } from "../scan/source-findings.ts";
import { listPreciousChecksums } from "./precious-content.ts";

interface OriginalFilesServices {
  archiveReaderFactory: DesktopArchiveReaderFactory;
  repository: DesktopManagedRomRepository;
  scanner: DesktopLibraryScanner;
}

/**
 * Deletes files that the user imported, with what else they chose of the same disc images. A file
 * stays when the library lacks anything of it, or when it is the library's own.
 */
export async function deleteOriginalFiles(
  chosenFilePaths: readonly string[],
  findings: FindingsByFilePath,
  services: OriginalFilesServices,
): Promise<void> {
  const { repository } = services;
  const disposable = await findDisposableFiles(new Set(chosenFilePaths), findings, services);
  if (disposable.size === 0) return;
  const games = [...findings.values()].flatMap((source) => source.games);
  // Comes before the first deletion: when this fails, the call rejects with every original still
  // in place.
  await repository.flushManagedRoms(games.map((game) => game.gameId));
  for (const [filePath, checkedVersion] of disposable) {
    if (await repository.isInsideManagedLibrary(filePath)) continue;
    // Comparing many files takes time, so each is looked at again right before it goes.
    const version = await findFile(filePath);
    if (version && isSameVersion(version, checkedVersion))
      await rm(toDiskPath(filePath)).catch(() => {});
  }
}

/** With what each file was when its content was compared. */
async function findDisposableFiles(
  chosenFilePaths: ReadonlySet<string>,
  findings: FindingsByFilePath,
  services: OriginalFilesServices,
): Promise<Map<string, FileVersion>> {
  const keptGames = await services.scanner.listManagedGames();
  const disposable = new Map<string, FileVersion>();
  // Filled over all sources and subtracted at the end, so the order of the findings doesn't
  // matter: a file disposable for one source and needed by another stays.
  const needed = new Set<string>();
  for (const [filePath, { companionFilePaths, games, problems }] of findings) {
    const originals = [filePath, ...companionFilePaths].filter((each) => chosenFilePaths.has(each));
    // Taken before any content is read, so that a change during the comparison shows up later as a
    // different version.
    const versions = await Promise.all(originals.map(findFile));
    // A playlist can name its discs by the place where they lie now, and a sheet that the library
    // doesn't take keeps its image.
    const references = await listReferencedFilePaths(
      games.length > 0 ? games.map((game) => game.managedFilePath) : [filePath],
    );
    // The length check matters because every() is true for an empty list. Reading the contents
    // comes last, after the cheaper reasons to keep the files.
    const isWhollyKept =
      games.length > 0 &&
      problems.length === 0 &&
      games.every((game) => keptGames.has(game.gameId)) &&
      (await areAllFiles(references)) &&
      (await isContentKept(originals, games, services));
    for (const [index, original] of originals.entries()) {
      const version = versions[index];
      if (isWhollyKept && version) disposable.set(original, version);
      else needed.add(original);
    }
    // Also when the source is wholly kept: if a managed playlist names /roms/disc1.cue, that file
    // stays even though it was chosen and has a copy.
    for (const reference of references) needed.add(reference);
  }
  for (const filePath of needed) disposable.delete(filePath);
  return disposable;
}

async function listReferencedFilePaths(filePaths: readonly string[]): Promise<string[]> {
  const references = await Promise.all(
    filePaths.map((filePath) => collectDiscCompanionFileReferences(filePath)),
  );
  return references.flat().map((reference) => reference.sourceFilePath);
}

async function areAllFiles(filePaths: readonly string[]): Promise<boolean> {
  const files = await Promise.all(filePaths.map(findFile));
  return !files.includes(undefined);
}

/** Reads everything anew: what follows can't be undone. */
async function isContentKept(
  originals: readonly string[],
  games: readonly FoundGame[],
  { archiveReaderFactory, repository }: OriginalFilesServices,
): Promise<boolean> {
  const keptChecksums = new Set<number | undefined>();
  for (const filePath of await repository.listGameFilePaths(games.map((game) => game.gameId))) {
    keptChecksums.add(await readChecksum(filePath));
  }
  for (const original of originals) {
    // For an archive, each precious entry must be in the library, not the archive itself; one with
    // nothing precious passes.
    const checksums = await listPreciousChecksums(original, archiveReaderFactory);
    if (!checksums.every((checksum) => keptChecksums.has(checksum))) return false;
  }
  return true;
}
