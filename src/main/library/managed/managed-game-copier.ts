import path from "node:path";
import type { PlatformId } from "@retrovane/shared/platform";
import { findFile, findManagedFile } from "../find-file.ts";
import { resolvePlatformHintByExtension } from "../platform-probe/path-hints.ts";
import type { DesktopManagedRomContentHasher } from "./content-hasher.ts";
import { ManagedGameIdentity } from "./game-identity.ts";
import { failWhenIncomplete } from "./incomplete-disc-image.ts";
import { KeyedQueue } from "./keyed-queue.ts";
import {
  collectManagedFilePathsWithinDirectory,
  createKeptSystemFileName,
  findKeptSystemId,
} from "./managed-game-folder.ts";
import type { DesktopManagedLibraryPathResolver } from "./managed-library-paths.ts";
import type { DeletedRom, ManagedRomImportResult } from "./managed-rom.ts";
import type { SourceGame } from "./source-game.ts";
import { type GameFile, StagingFolder } from "./staging-folder.ts";

export interface GameCopyRequest {
  /** The game's key when its content gives none. */
  placeKey: string;
  /** The loose file or the archive. */
  sourceFilePath: string;
  /** The path that the console was looked for in. */
  probedPath: string;
  systemId: PlatformId;
  deletedLibraryGameIds: ReadonlySet<string>;
  readGame: (staging: StagingFolder) => Promise<SourceGame>;
}

/** Sees to it that the library holds a complete copy of a game, exactly once. */
export class ManagedGameCopier {
  private readonly identity: ManagedGameIdentity;
  private readonly queue = new KeyedQueue();

  constructor(
    private readonly pathResolver: DesktopManagedLibraryPathResolver,
    private readonly hasher: DesktopManagedRomContentHasher,
  ) {
    this.identity = new ManagedGameIdentity(pathResolver, hasher);
  }

  async ensureCopy(request: GameCopyRequest): Promise<ManagedRomImportResult | DeletedRom> {
    const staging = new StagingFolder(this.pathResolver.getPaths().romsDirectoryPath);
    try {
      const game = await request.readGame(staging);
      // Games that may want the same id wait for each other.
      return await this.queue.run(game.contentHash ?? request.placeKey, async () => {
        const gameId = await this.identity.resolveGameId(game, request.placeKey);
        if (request.deletedLibraryGameIds.has(gameId)) return { deletedGameId: gameId };
        return this.completeCopy(gameId, game, request, staging);
      });
    } finally {
      await staging.dispose();
    }
  }

  /** Brings in what the game's folder lacks: everything at first, later perhaps a lost track. */
  private async completeCopy(
    gameId: string,
    game: SourceGame,
    request: GameCopyRequest,
    staging: StagingFolder,
  ): Promise<ManagedRomImportResult> {
    const { romsDirectoryPath } = this.pathResolver.getPaths();
    const directoryPath = path.join(romsDirectoryPath, gameId);
    const keptSystemId = findKeptSystemId(
      await collectManagedFilePathsWithinDirectory(directoryPath),
    );
    const { missingFiles, sourceFilePaths } = await compareWithFolder(game, directoryPath);

    const arrivals: GameFile[] = [];
    for (const file of missingFiles) {
      arrivals.push(file.isStaged ? file : await staging.copyIn(file));
    }
    const newlyKeptSystemId =
      keptSystemId || resolvePlatformHintByExtension(request.probedPath) !== request.systemId
        ? undefined
        : request.systemId;
    if (newlyKeptSystemId) {
      arrivals.push(await staging.writeIn(createKeptSystemFileName(newlyKeptSystemId), ""));
    }
    if (arrivals.length > 0) await staging.moveTo(directoryPath, arrivals);

    for (const file of missingFiles) await this.rememberContent(file, directoryPath, game);
    for (const { entryKey, relativePath } of game.files) {
      if (entryKey)
        await this.hasher.rememberEntry(path.join(directoryPath, relativePath), entryKey);
    }
    const managedFilePaths = game.files.map((file) => path.join(directoryPath, file.relativePath));
    return {
      gameId,
      managedFilePath: managedFilePaths[0] as string,
      keptSystemId: keptSystemId ?? newlyKeptSystemId,
      filePaths: [request.sourceFilePath, ...sourceFilePaths, ...managedFilePaths],
    };
  }

  /** So that the next scan, or a game that looks like this one, can be compared without reading it. */
  private async rememberContent(
    file: GameFile,
    directoryPath: string,
    { contentHash, files }: SourceGame,
  ): Promise<void> {
    const managedFilePath = path.join(directoryPath, file.relativePath);
    const copy = findManagedFile(managedFilePath);
    if (contentHash && copy && file.relativePath === files[0].relativePath) {
      await this.hasher.remember(managedFilePath, copy, { hash: contentHash });
      if (files.length === 1) return;
    }
    await this.hasher.resolveContentSample(managedFilePath);
    const hash = await this.hasher.readContentHash(managedFilePath);
    if (file.version && !file.isStaged) {
      await this.hasher.remember(file.filePath, file.version, { hash });
    }
  }
}

/** A copy counts as complete at its source's size; a file that only the folder has is fine too. */
async function compareWithFolder(game: SourceGame, directoryPath: string) {
  const missingFiles: GameFile[] = [];
  const sourceFilePaths: string[] = [];
  const lostPaths: string[] = [];
  for (const file of game.files) {
    const source = file.isStaged ? findManagedFile(file.filePath) : await findFile(file.filePath);
    const copy = findManagedFile(path.join(directoryPath, file.relativePath));
    if (!source && !copy) lostPaths.push(file.relativePath);
    if (source && source.size !== copy?.size) missingFiles.push({ version: source, ...file });
    if (source && !file.isStaged) sourceFilePaths.push(file.filePath);
  }
  failWhenIncomplete("Missing referenced file", lostPaths);
  return { missingFiles, sourceFilePaths };
}
