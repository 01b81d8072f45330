import { open, rm } from "node:fs/promises";
import path from "node:path";
import type { RomSourceDescriptor } from "@retrovane/shared/library";
import type { PlatformId } from "@retrovane/shared/platform";
import { ArchivePlace } from "../archive/archive-place.ts";
import type { ArchiveEntryDescriptor } from "../archive/archive-reader.ts";
import { DesktopArchiveReaderFactory } from "../archive/archive-reader-factory.ts";
import {
  isDiscDescriptorFilePath,
  isLikelyDiscCompanionTrackFilePath,
} from "../disc-images/descriptor-references.ts";
import type { DiscCompanionFileReference, DiscImage } from "../disc-images/disc-image.ts";
import { isPathWithin, resolveLinks } from "../path-relations.ts";
import { sliceForOthers } from "../scan/slices.ts";
import { DesktopManagedRomContentHasher } from "./content-hasher.ts";
import { ManagedGameCopier } from "./managed-game-copier.ts";
import {
  collectManagedFilePathsWithinDirectory,
  findKeptSystemId,
  listGameDirectoryPaths,
  selectPrimaryManagedRomFilePaths,
} from "./managed-game-folder.ts";
import { isManagedLibraryGameId } from "./managed-library-game-id.ts";
import type { DesktopManagedLibraryPathResolver } from "./managed-library-paths.ts";
import type { DeletedRom, ManagedRom, ManagedRomImportResult } from "./managed-rom.ts";
import {
  readLooseGame,
  type SourceGame,
  unpackArchivedGame,
  unpackGeneratedGame,
} from "./source-game.ts";

export type { DeletedRom, ManagedRom, ManagedRomImportResult } from "./managed-rom.ts";

interface ImportRequest {
  fileName: string;
  /** What the probe found for the source. */
  systemId: PlatformId;
  /** A game on this list is not brought in again. */
  deletedLibraryGameIds: ReadonlySet<string>;
  /** Stays the caller's. */
  archive?: ArchivePlace;
}

export interface ManagedRomImportRequest extends ImportRequest {
  source: RomSourceDescriptor;
  /** Names the source's place; used when its content gives no key. */
  fallbackSourceKey: string;
  /** What an archive's entry is made of; a loose file is looked at anew. */
  discImage?: DiscImage;
}

export interface ManagedGeneratedRomRequest extends ImportRequest {
  sourceKey: string;
  companionReferences: readonly DiscCompanionFileReference[];
  contents: string;
  archivePath: string;
}

/** Knows where games' managed copies live, and under which ids. */
export class DesktopManagedRomRepository {
  private readonly hasher: DesktopManagedRomContentHasher;
  private readonly copier: ManagedGameCopier;

  constructor(
    private readonly pathResolver: DesktopManagedLibraryPathResolver,
    private readonly archiveReaderFactory = new DesktopArchiveReaderFactory(),
  ) {
    this.hasher = new DesktopManagedRomContentHasher(() =>
      path.join(pathResolver.getPaths().metadataDirectoryPath, "rom-content-hashes.json"),
    );
    this.copier = new ManagedGameCopier(pathResolver, this.hasher);
  }

  getPathResolver(): DesktopManagedLibraryPathResolver {
    return this.pathResolver;
  }

  /**
   * Finds the complete managed copy of a source, or makes it. Fails when a file can't be copied or
   * unpacked.
   */
  ensureManagedRom(request: ManagedRomImportRequest): Promise<ManagedRomImportResult | DeletedRom> {
    const { fallbackSourceKey: placeKey, fileName, source } = request;
    if (source.kind === "file") {
      const { filePath } = source;
      return this.copier.ensureCopy({
        ...request,
        placeKey,
        sourceFilePath: filePath,
        probedPath: filePath,
        readGame: (staging) => readLooseGame(filePath, fileName, staging, this.hasher),
      });
    }
    const { archivePath, entryPath } = source;
    const discImage = request.discImage ?? { companions: [] };
    return this.copier.ensureCopy({
      ...request,
      placeKey,
      sourceFilePath: archivePath,
      probedPath: entryPath,
      readGame: (staging) =>
        this.withArchive(archivePath, request.archive, (archive) =>
          unpackArchivedGame(archive, { discImage, entryPath, fileName }, staging, this.hasher),
        ),
    });
  }

  /** The same for a playlist that stands for several discs of an archive. */
  ensureManagedGeneratedRom(
    request: ManagedGeneratedRomRequest,
  ): Promise<ManagedRomImportResult | DeletedRom> {
    const { archivePath, companionReferences, contents, fileName } = request;
    return this.copier.ensureCopy({
      ...request,
      placeKey: request.sourceKey,
      sourceFilePath: archivePath,
      probedPath: fileName,
      readGame: (staging) =>
        this.withArchive(archivePath, request.archive, (archive) =>
          unpackGeneratedGame(archive, contents, fileName, companionReferences, staging),
        ),
    });
  }

  /** The library's copy of an archive's entry, which then needn't be unpacked again. */
  findEntryCopy(entry: ArchiveEntryDescriptor): Promise<string | undefined> {
    return this.hasher.findEntryCopy(entry);
  }

  /** The games of the managed library, without the companions of disc images. */
  async listManagedRoms(): Promise<ManagedRom[]> {
    const { romsDirectoryPath } = this.pathResolver.getPaths();
    const roms: ManagedRom[][] = [];
    for await (const directoryPaths of sliceForOthers(
      await listGameDirectoryPaths(romsDirectoryPath),
    )) {
      roms.push(...(await Promise.all(directoryPaths.map(readGameFolder))));
    }
    return roms.flat();
  }

  /** The game of a file that lies in a game's folder. */
  async resolveExistingManagedRom(filePath: string): Promise<ManagedRom | undefined> {
    const managedFilePath = path.resolve(filePath);
    const directoryPath = this.resolveGameDirectoryPath(managedFilePath);
    if (!directoryPath) return undefined;
    const filePaths = await collectManagedFilePathsWithinDirectory(directoryPath);
    if (!filePaths.includes(managedFilePath)) return undefined;
    return {
      gameId: path.basename(directoryPath).toLowerCase(),
      managedFilePath,
      keptSystemId: findKeptSystemId(filePaths),
    };
  }

  async isManagedDiscCompanionFilePath(filePath: string): Promise<boolean> {
    const directoryPath = this.resolveGameDirectoryPath(filePath);
    if (!directoryPath) return false;
    const filePaths = await collectManagedFilePathsWithinDirectory(directoryPath);
    return filePaths.some(isDiscDescriptorFilePath)
      ? !isDiscDescriptorFilePath(filePath)
      : isLikelyDiscCompanionTrackFilePath(filePath);
  }

  /** Equal keys mean equal games; a descriptor counts with the tracks in its game's folder. */
  async resolveContentKeyForFilePath(filePath: string): Promise<string | undefined> {
    const hash = await this.hasher.resolveContentHashForFilePath(filePath);
    const directoryPath = this.resolveGameDirectoryPath(filePath);
    if (!hash || !directoryPath || !isDiscDescriptorFilePath(filePath)) return hash;
    const lines = [hash];
    for (const companionPath of await collectManagedFilePathsWithinDirectory(directoryPath)) {
      if (isDiscDescriptorFilePath(companionPath)) continue;
      const relativePath = path.relative(directoryPath, companionPath);
      lines.push(`${relativePath}:${await this.hasher.describeContent(companionPath)}`);
    }
    return lines.join("\n");
  }

  async isInsideManagedLibrary(filePath: string): Promise<boolean> {
    const { rootDirectoryPath } = this.pathResolver.getPaths();
    return isPathWithin(await resolveLinks(filePath), await resolveLinks(rootDirectoryPath));
  }

  /** Companions included. */
  async listGameFilePaths(gameIds: Iterable<string>): Promise<string[]> {
    const { romsDirectoryPath } = this.pathResolver.getPaths();
    const filePaths = [...new Set(gameIds)].map((gameId) =>
      collectManagedFilePathsWithinDirectory(path.join(romsDirectoryPath, gameId)),
    );
    return (await Promise.all(filePaths)).flat();
  }

  /** So that a game which is about to go can still be told from one that takes its place. */
  async rememberContent(gameIds: Iterable<string>): Promise<void> {
    for (const filePath of await this.listGameFilePaths(gameIds)) {
      await this.hasher.resolveContentSample(filePath).catch(() => {});
    }
    await this.hasher.save();
  }

  /** So that files which were read need not be read again after a restart. */
  saveContentHashes(): Promise<void> {
    return this.hasher.save();
  }

  /** With its tracks, but without copies that have the same content and another name. */
  async removeCopy(managedFilePath: string): Promise<void> {
    const directoryPath = this.resolveGameDirectoryPath(managedFilePath);
    if (!directoryPath) return;
    const isOnlyCopy = (await readGameFolder(directoryPath)).length === 1;
    await rm(isOnlyCopy ? directoryPath : managedFilePath, { force: true, recursive: true });
  }

  /** After this the games' copies survive a power cut. */
  async flushManagedRoms(gameIds: Iterable<string>): Promise<void> {
    const filePaths = await this.listGameFilePaths(gameIds);
    for (const filePath of filePaths) await flushToDisk(filePath);
    // Elsewhere than on Windows new names have to be flushed with their folders.
    const directoryPaths = new Set([
      ...filePaths.map((filePath) => path.dirname(filePath)),
      this.pathResolver.getPaths().romsDirectoryPath,
    ]);
    if (process.platform !== "win32") {
      for (const directoryPath of directoryPaths) await flushToDisk(directoryPath);
    }
    await this.hasher.save();
  }

  private async withArchive(
    archivePath: string,
    openArchive: ArchivePlace | undefined,
    read: (archive: ArchivePlace) => Promise<SourceGame>,
  ): Promise<SourceGame> {
    if (openArchive) return read(openArchive);
    const archiveReader = await this.archiveReaderFactory.openArchive(archivePath);
    if (!archiveReader) throw new Error(`${path.basename(archivePath)} can't be opened.`);
    try {
      return await read(new ArchivePlace(archiveReader));
    } finally {
      await archiveReader.dispose?.();
    }
  }

  private resolveGameDirectoryPath(filePath: string): string | undefined {
    const { romsDirectoryPath } = this.pathResolver.getPaths();
    const relativePath = path.relative(romsDirectoryPath, path.resolve(filePath));
    const [folderName = "", ...rest] = relativePath.split(path.sep);
    const isInGameFolder = isManagedLibraryGameId(folderName) && rest.length > 0;
    return isInGameFolder ? path.join(romsDirectoryPath, folderName) : undefined;
  }
}

async function readGameFolder(directoryPath: string): Promise<ManagedRom[]> {
  const filePaths = await collectManagedFilePathsWithinDirectory(directoryPath);
  const gameId = path.basename(directoryPath).toLowerCase();
  const keptSystemId = findKeptSystemId(filePaths);
  return selectPrimaryManagedRomFilePaths(filePaths).map((managedFilePath) => ({
    gameId,
    managedFilePath,
    keptSystemId,
  }));
}

async function flushToDisk(filePath: string): Promise<void> {
  // Windows flushes only what is open for writing.
  const file = await open(filePath, process.platform === "win32" ? "r+" : "r");
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}
