import { open, rm } from "node:fs/promises";
import path from "node:path";
import type { ArchiveEntryDescriptor } from "@retrovane/node-kit/archive/archive-reader";
import { DesktopArchiveReaderFactory } from "@retrovane/node-kit/archive/archive-reader-factory";
import type { RomSourceDescriptor } from "@retrovane/shared/library";
import type { PlatformId } from "@retrovane/shared/platform";
import { ArchivePlace } from "../disc-images/archive-place.ts";
import type { DiscCompanionFileReference, DiscImage } from "../disc-images/disc-image.ts";
import type { FileVersion } from "../find-file.ts";
import { isPathWithin, resolveLinks } from "../path-relations.ts";
import { DesktopManagedRomContentHasher } from "./content-hasher.ts";
import type { ManagedGame } from "./managed-game.ts";
import { ManagedGameCopier } from "./managed-game-copier.ts";
import { readGameFolder } from "./managed-game-folder.ts";
import { ManagedGames } from "./managed-games.ts";
import type { DesktopManagedLibraryPathResolver } from "./managed-library-paths.ts";
import type { DeletedRom, LibraryGameIds, ManagedRom } from "./managed-rom.ts";
import { SourceGameReader } from "./source-game.ts";

export type { DeletedRom, LibraryGameIds, ManagedRom } from "./managed-rom.ts";

interface ImportRequest {
  /** For the copy. */
  fileName: string;
  /** What the library shows in its place. */
  shownFileName: string;
  /** What the probe found for the source. */
  systemId: PlatformId;
  ids: LibraryGameIds;
  /** Games that lay in the source's place when it was last looked at. */
  formerGameIds?: readonly string[];
  /** Stays the caller's. */
  archive?: ArchivePlace;
}

export interface ManagedRomImportRequest extends ImportRequest {
  source: RomSourceDescriptor;
  /** What a loose file was when it was found; it must not have changed since. */
  sourceVersion?: FileVersion;
  /** What an archive's entry is made of; a loose file is looked at anew. */
  discImage?: DiscImage;
}

export interface ManagedGeneratedRomRequest extends ImportRequest {
  companionReferences: readonly DiscCompanionFileReference[];
  contents: string;
  archivePath: string;
}

/** Knows where games' managed copies live, and under which ids. */
export class DesktopManagedRomRepository {
  private readonly copier: ManagedGameCopier;
  private readonly games: ManagedGames;
  readonly hasher: DesktopManagedRomContentHasher;
  private readonly reader: SourceGameReader;

  constructor(
    private readonly pathResolver: DesktopManagedLibraryPathResolver,
    private readonly archiveReaderFactory = new DesktopArchiveReaderFactory(),
  ) {
    this.hasher = new DesktopManagedRomContentHasher(() =>
      path.join(pathResolver.getPaths().metadataDirectoryPath, "rom-content-hashes.jsonl"),
    );
    this.games = new ManagedGames(pathResolver, this.hasher);
    this.copier = new ManagedGameCopier(pathResolver, this.games, this.hasher);
    this.reader = new SourceGameReader(this.games, this.hasher);
  }

  getPathResolver(): DesktopManagedLibraryPathResolver {
    return this.pathResolver;
  }

  /**
   * Finds the complete managed copy of a source, or makes it. Fails when a file can't be copied or
   * unpacked.
   */
  ensureManagedRom(request: ManagedRomImportRequest): Promise<ManagedRom | DeletedRom> {
    const { discImage = { companions: [] }, fileName, source, sourceVersion, systemId } = request;
    if (source.kind === "file") {
      const { filePath } = source;
      return this.copier.ensureCopy({
        ...request,
        sourceFilePath: filePath,
        probedPath: filePath,
        readGame: (staging) =>
          this.reader.readLooseGame(
            { filePath, fileName, systemId, version: sourceVersion },
            staging,
          ),
      });
    }
    const { archivePath, entryPath } = source;
    return this.copier.ensureCopy({
      ...request,
      sourceFilePath: archivePath,
      probedPath: entryPath,
      readGame: (staging) =>
        this.withArchive(archivePath, request.archive, (archive) =>
          this.reader.unpackArchivedGame(
            archive,
            { discImage, entryPath, fileName, systemId },
            staging,
          ),
        ),
    });
  }

  /** The same for a playlist that stands for several discs of an archive. */
  ensureManagedGeneratedRom(request: ManagedGeneratedRomRequest): Promise<ManagedRom | DeletedRom> {
    const { archivePath, companionReferences, contents, fileName } = request;
    return this.copier.ensureCopy({
      ...request,
      sourceFilePath: archivePath,
      probedPath: fileName,
      readGame: (staging) =>
        this.withArchive(archivePath, request.archive, (archive) =>
          this.reader.unpackGeneratedGame(
            archive,
            contents,
            fileName,
            companionReferences,
            staging,
          ),
        ),
    });
  }

  /** The library's copy of an archive's entry, which then needn't be unpacked again. */
  findEntryCopy(entry: ArchiveEntryDescriptor): Promise<string | undefined> {
    return this.hasher.findEntryCopy(entry);
  }

  /** By id, also those that are gone. */
  listGames(): Promise<ReadonlyMap<string, ManagedGame>> {
    return this.games.list();
  }

  /** Without those that are gone. */
  async listGameIds(): Promise<Set<string>> {
    const games = [...(await this.games.list()).values()];
    return new Set(games.flatMap((game) => (game.primaryFilePaths.length > 0 ? game.gameId : [])));
  }

  /** The game in whose folder a file lies. */
  async findGameOfFile(filePath: string): Promise<ManagedGame | undefined> {
    const { romsDirectoryPath } = this.pathResolver.getPaths();
    const relativePath = path.relative(romsDirectoryPath, path.resolve(filePath));
    const [folderName = ""] = relativePath.split(path.sep);
    const game = (await this.games.list()).get(folderName.toLowerCase());
    return game?.files.some((file) => file.filePath === path.resolve(filePath)) ? game : undefined;
  }

  async isInsideManagedLibrary(filePath: string): Promise<boolean> {
    const { rootDirectoryPath } = this.pathResolver.getPaths();
    return isPathWithin(await resolveLinks(filePath), await resolveLinks(rootDirectoryPath));
  }

  /** Companions included. */
  async listGameFilePaths(gameIds: Iterable<string>): Promise<string[]> {
    const games = await Promise.all([...new Set(gameIds)].map((id) => this.games.find(id)));
    return games.flatMap(({ directoryPath }) =>
      [...readGameFolder(directoryPath).keys()].map((each) => path.join(directoryPath, each)),
    );
  }

  /** The games with their duplicates. */
  async listEqualGameIds(gameIds: readonly string[]): Promise<string[]> {
    const games = await Promise.all(gameIds.map((gameId) => this.games.listEqualGames(gameId)));
    return [...new Set([...gameIds, ...games.flat().map((game) => game.gameId)])];
  }

  /**
   * By these the games can still be told after they are gone, wherever they turn up. A content that
   * another game has as well isn't among them.
   */
  async readContentKeys(gameIds: readonly string[]): Promise<string[]> {
    const contentKeys: string[] = [];
    for (const gameId of gameIds) {
      const { contentKey } = await this.games.readContent(gameId);
      await this.games.rememberSamples(gameId);
      const equal = contentKey ? await this.games.listEqualGames(gameId) : [];
      if (contentKey && equal.every((game) => gameIds.includes(game.gameId))) {
        contentKeys.push(contentKey);
      }
    }
    return contentKeys;
  }

  async removeGames(gameIds: readonly string[]): Promise<void> {
    for (const gameId of gameIds) {
      const { directoryPath } = await this.games.find(gameId);
      await rm(directoryPath, { force: true, maxRetries: 3, recursive: true });
      await this.games.refresh(gameId);
    }
    // To find their duplicates, many others may have been read.
    await this.hasher.save();
  }

  /** To be called after somebody else has changed the games' folders. */
  refresh(): void {
    this.games.forget();
  }

  /** So that files which were read need not be read again after a restart. */
  saveContentHashes(): Promise<void> {
    return this.hasher.save();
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

  private async withArchive<Result>(
    archivePath: string,
    openArchive: ArchivePlace | undefined,
    read: (archive: ArchivePlace) => Promise<Result>,
  ): Promise<Result> {
    if (openArchive) return read(openArchive);
    const archiveReader = await this.archiveReaderFactory.requireArchive(archivePath);
    try {
      return await read(new ArchivePlace(archiveReader));
    } finally {
      await archiveReader.dispose?.();
    }
  }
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
