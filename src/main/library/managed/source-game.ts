/*
 * Turns a loose file, an archive entry or a generated playlist into a list of game files with
 * their hashes and sizes. Each way in gathers the main file and its companions, then hands them to
 * identifyAll, which drops repeated paths. A file outside the staging folder stays where it lies
 * if its hash is known or the library may already have it, and is copied in otherwise. A sheet
 * with a changed text is staged twice, as that text and as the original. The main file stays
 * first, since StagingFolder.moveTo puts the first file in place last.
 */
import { stat } from "node:fs/promises";
import path from "node:path";
import { isSafeRelativeArchivePath } from "@retrovane/node-kit/archive/archive-entry-paths";
import { createEntryKey } from "@retrovane/node-kit/archive/entry-key";
import { toDiskPath } from "@retrovane/node-kit/disk-names";
import { normalizeFileExtension } from "@retrovane/node-kit/file-extension";
import {
  canHoldGame,
  defaultPlatformDescriptors,
  type PlatformId,
} from "@retrovane/shared/platform";
import type { ArchivePlace } from "../disc-images/archive-place.ts";
import {
  type DiscCompanionFileReference,
  type DiscImage,
  readDiscImage,
} from "../disc-images/disc-image.ts";
import { FolderPlace } from "../disc-images/file-place.ts";
import { hashFile } from "../file-threads/file-threads.ts";
import { type FileVersion, findFile } from "../find-file.ts";
import type { DesktopManagedRomContentHasher } from "./content-hasher.ts";
import { originalSheetSuffix } from "./game-content.ts";
import { failWhenIncomplete, refuseStrayFile } from "./incomplete-disc-image.ts";
import { type ManagedGames, smallFileByteLength } from "./managed-games.ts";
import { fitFileName, sanitizeManagedFileName } from "./path-segments.ts";
import type { GameFile, IdentifiedFile, StagingFolder } from "./staging-folder.ts";

/** Reads the files of one game where they lie now: the ROM, sheet or playlist first. */
export class SourceGameReader {
  constructor(
    private readonly games: ManagedGames,
    private readonly hasher: DesktopManagedRomContentHasher,
  ) {}

  async readLooseGame(
    source: { filePath: string; fileName: string; systemId: PlatformId; version?: FileVersion },
    staging: StagingFolder,
  ): Promise<IdentifiedFile[]> {
    const { fileName, filePath, systemId } = source;
    const version = source.version ?? (await stat(toDiskPath(filePath)));
    // Browsers put an empty file in the place of one that they are still loading.
    if (version.size === 0) throw new Error(`"${fileName}" is empty.`);
    requirePossibleSize(fileName, version.size, systemId);
    const image = await readDiscImage(filePath, new FolderPlace());
    const stray = image.companions.find(({ state }) => state === "elsewhere");
    if (stray) refuseStrayFile(fileName, stray.sourceFilePath);
    // Lost companions are gathered, so that one failure can name them all. Files found in the
    // meantime may already have been staged.
    const lostPaths: string[] = [];
    const main = { relativePath: nameMainFile(fileName), filePath, version };
    const files = await addReadableText(main, image.text, staging);
    for (const { relativePath, sourceFilePath, text } of image.companions) {
      if (!(await findFile(sourceFilePath))) lostPaths.push(relativePath);
      else {
        const file = { relativePath, filePath: sourceFilePath };
        files.push(...(await addReadableText(file, text, staging)));
      }
    }
    failWhenIncomplete("Missing referenced file", lostPaths);
    return this.identifyAll(files, staging);
  }

  /** Fails when the archive can't give the entry or a companion. */
  async unpackArchivedGame(
    place: ArchivePlace,
    source: { entryPath: string; fileName: string; discImage: DiscImage; systemId: PlatformId },
    staging: StagingFolder,
  ): Promise<IdentifiedFile[]> {
    const { discImage, entryPath, fileName, systemId } = source;
    const entry = await place.reader.getEntry(entryPath);
    // An entry that isn't found or states no size is measured as 0 bytes. The check comes before
    // unpacking, so that a game that is too large fails before its main file is written.
    requirePossibleSize(fileName, entry?.size ?? 0, systemId);
    const main = await unpackEntry(place, entryPath, nameMainFile(fileName), staging);
    if (!main) {
      const archiveName = path.basename(place.reader.archivePath);
      throw new Error(`"${path.posix.basename(entryPath)}" in ${archiveName} can't be unpacked.`);
    }
    // The archive may state no size, so emptiness is judged by the file that came out.
    const { size } = await stat(main.filePath);
    if (size === 0) throw new Error(`"${fileName}" is empty.`);
    const files = [
      ...(await addReadableText(main, discImage.text, staging)),
      ...(await unpackCompanions(place, discImage.companions, staging)),
    ];
    return this.identifyAll(files, staging);
  }

  /** A playlist written for the discs of an archive. */
  async unpackGeneratedGame(
    place: ArchivePlace,
    contents: string,
    fileName: string,
    companions: readonly DiscCompanionFileReference[],
    staging: StagingFolder,
  ): Promise<IdentifiedFile[]> {
    const main = await staging.writeIn(sanitizeManagedFileName(fileName), contents);
    const files = [main, ...(await unpackCompanions(place, companions, staging))];
    return this.identifyAll(files, staging);
  }

  private async identifyAll(
    files: readonly GameFile[],
    staging: StagingFolder,
  ): Promise<IdentifiedFile[]> {
    const identified: IdentifiedFile[] = [];
    // The first file under a path wins. A playlist that names itself therefore keeps its place at
    // the front, and a shared track is hashed or copied once.
    const places = new Set<string>();
    for (const file of files) {
      // A playlist may name itself, and two sheets the same track.
      if (places.has(file.relativePath)) continue;
      places.add(file.relativePath);
      identified.push(await this.identify(file, staging));
    }
    return identified;
  }

  /** A file that is new to the library is copied on the way, so that its source is read once. */
  private async identify(file: GameFile, staging: StagingFolder): Promise<IdentifiedFile> {
    const version = file.version ?? (await stat(toDiskPath(file.filePath)));
    const { size } = version;
    // A staged file is already in its place and needs only its hash. Its path is temporary, so the
    // hash isn't remembered for it.
    if (file.isStaged) return { ...file, hash: await hashFile(file.filePath, size), size };
    const knownHash = await this.hasher.recallContentHash(file.filePath, version);
    // The file stays at its source. The version goes along, so that a later copyIn fails if the
    // file has changed since its hash was taken.
    if (knownHash) return { ...file, hash: knownHash, size, version };
    const isLarge = size > smallFileByteLength;
    // A large file that resembles one in the library is only hashed, as it may turn out to be
    // there already and need no copy. Small files skip this test and are copied at once.
    if (isLarge && (await this.games.hasLikenessOf({ filePath: file.filePath, size }))) {
      const hash = await this.hasher.readContentHash(file.filePath);
      return { ...file, hash, size, version };
    }
    const staged = await staging.copyIn({ ...file, version });
    // The hash is remembered for the source's path, not the staged one, so that the next reading
    // of the same version finds it.
    await this.hasher.remember(file.filePath, version, { hash: staged.hash });
    return staged;
  }
}

function requirePossibleSize(fileName: string, byteLength: number, systemId: PlatformId): void {
  if (canHoldGame(systemId, byteLength)) return;
  const console = defaultPlatformDescriptors.find(({ id }) => id === systemId)?.displayName;
  throw new Error(`"${fileName}" is too large for a ${console} game.`);
}

/** The files of a "ccd" image find each other by the name that they share. */
function nameMainFile(fileName: string): string {
  if (normalizeFileExtension(fileName) === "ccd") return fileName;
  // Names from an archive can be longer than any that a disk takes.
  const name = sanitizeManagedFileName(fileName);
  // Windows counts UTF-16 units, other systems bytes. A name of 100 Japanese characters with
  // ".bin" has 104 units, which Windows takes, but 304 bytes, which is too long elsewhere.
  const isTooLong = (process.platform === "win32" ? name.length : Buffer.byteLength(name)) > 255;
  // With the full length as limit, fitFileName first takes off the extension and then cuts the
  // rest to 240 bytes with it. The 304 bytes above become 78 characters and ".bin", 238 bytes.
  return isTooLong ? fitFileName(name, name.length, path.extname(name)) : name;
}

/** The text takes the file's place, and the file stays beside it as its author wrote it. */
async function addReadableText(
  file: GameFile,
  text: string | undefined,
  staging: StagingFolder,
): Promise<GameFile[]> {
  if (text === undefined) return [file];
  const { entryKey, relativePath } = file;
  // This copy must come before the text is written. A file unpacked from an archive can already
  // lie in the staging folder under relativePath, and writeIn would overwrite it there.
  const original = await staging.copyIn({
    ...file,
    relativePath: relativePath + originalSheetSuffix,
  });
  return [await staging.writeIn(relativePath, text), { ...original, entryKey }];
}

async function unpackCompanions(
  place: ArchivePlace,
  companions: readonly DiscCompanionFileReference[],
  staging: StagingFolder,
): Promise<GameFile[]> {
  // All companions are checked before the first is unpacked, so an incomplete game fails without
  // the work of extracting large tracks. A relative path that can't be used below the game's
  // folder counts as missing too.
  const missingPaths: string[] = [];
  for (const { relativePath, sourceFilePath } of companions) {
    if (!(await place.reader.resolveExistingEntryPath(sourceFilePath))) {
      missingPaths.push(sourceFilePath);
    } else if (!isSafeRelativeArchivePath(relativePath)) {
      missingPaths.push(relativePath);
    }
  }
  failWhenIncomplete("Missing referenced file", missingPaths);

  // The archive hears of all wanted entries at once, before they are asked for one by one.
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

/**
 * Gives undefined both for an entry that isn't there and for one whose extraction reports failure;
 * the callers make the error message from it.
 */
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
  // A copy that was found isn't marked as staged, so identify treats it like a loose file: it may
  // recall its hash or copy it in.
  if (copyPath) return { relativePath, filePath: copyPath, entryKey };
  // The result of the extraction is kept here because staging.add doesn't pass on what its
  // callback returns.
  let isUnpacked = false;
  const file = await staging.add(relativePath, entry.size ?? 0, async (filePath) => {
    isUnpacked = await place.reader.extractEntryToFile(entryPath, filePath);
  });
  return isUnpacked ? { ...file, entryKey } : undefined;
}
