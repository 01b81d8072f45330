/*
 * Turns managed copies, files below a watch folder and files chosen one by one into findings for
 * each path. Managed copies and watched files go through the scan memory first, and only what it
 * doesn't know is looked at; chosen files bypass it. Both kinds of import visit playlists, then
 * sheets, then the rest, so that a file named by an earlier one is left out. Archives and plain
 * files have a collector each. Work runs side by side within limits, and a failure becomes a
 * problem in the findings of its own file.
 */
import path from "node:path";
import type { DesktopArchiveReaderFactory } from "@retrovane/node-kit/archive/archive-reader-factory";
import { normalizeFileExtension } from "@retrovane/node-kit/file-extension";
import { letOthersRun, sliceForOthers } from "@retrovane/node-kit/slices";
import { isResourceFork } from "@retrovane/node-kit/temporary-names";
import {
  isDiscDescriptorFilePath,
  isLikelyDiscCompanionTrackFilePath,
} from "../disc-images/descriptor-references.ts";
import { listCompanionFilePaths } from "../disc-images/disc-image.ts";
import { listFilesWithin, quickByteLength } from "../file-threads/file-threads.ts";
import { gameExtensions, hasGameExtension } from "../game-extensions.ts";
import type { ManagedGame } from "../managed/managed-game.ts";
import type { DesktopManagedRomRepository } from "../managed/managed-rom-repository.ts";
import type { DesktopRomPlatformResolver } from "../platform-probe/rom-platform-resolver.ts";
import { DesktopArchiveLibraryGameCollector } from "./archive-game-collector.ts";
import { findDescribedImage } from "./described-image.ts";
import { GameFileCollector } from "./game-file-collector.ts";
import { mapSideBySide } from "./map-side-by-side.ts";
import type { DesktopLibraryScanMemory } from "./scan-memory.ts";
import type { ScanRun } from "./scan-run.ts";
import { isAnyFileStillWritten } from "./settled-files.ts";
import {
  createFindings,
  type FindingsByFilePath,
  type FoundGame,
  type SourceFindings,
} from "./source-findings.ts";

/**
 * Small single files go 32 at a time. Descriptors, big files and files of unknown size follow 8 at
 * a time, as each may cost far more reading.
 */
const smallFilesAtOnce = 32;
const othersAtOnce = 8;

const isPlaylist = (filePath: string) => normalizeFileExtension(filePath) === "m3u";
const isSheet = (filePath: string) => isDiscDescriptorFilePath(filePath) && !isPlaylist(filePath);

/** Finds the games in the managed library, in watch folders and in files that the user chose. */
export class GameCollector {
  private readonly fileCollector: GameFileCollector;
  private readonly archiveCollector: DesktopArchiveLibraryGameCollector;
  /**
   * Keyed by the object, not by the id: when the repository hands out a new object for a game, it
   * is looked at again. A stored undefined is an answer too, namely that no game was found.
   */
  private readonly foundGames = new WeakMap<ManagedGame, FoundGame | undefined>();
  /** Those that couldn't be read well. */
  private readonly damagedGames = new Set<ManagedGame>();

  constructor(
    private readonly repository: DesktopManagedRomRepository,
    platformResolver: DesktopRomPlatformResolver,
    private readonly archiveReaderFactory: DesktopArchiveReaderFactory,
    private readonly memory: DesktopLibraryScanMemory,
  ) {
    this.fileCollector = new GameFileCollector(repository, platformResolver);
    this.archiveCollector = new DesktopArchiveLibraryGameCollector(
      repository,
      platformResolver,
      archiveReaderFactory,
    );
  }

  /** By id, as their copies alone tell them. Looks only at those that have changed. */
  async listManagedGames(run: ScanRun): Promise<Map<string, FoundGame>> {
    const all = [...(await this.repository.listGames()).values()];
    const games = all.filter((game) => game.primaryFilePaths.length > 0);
    // Keyed by the first primary file, since the memory and the finder work with paths. The filter
    // above makes sure that there is one.
    const unknown = new Map(
      games
        .filter((game) => !this.foundGames.has(game))
        .map((game) => [game.primaryFilePaths[0] ?? "", game]),
    );
    // Has to precede recallOrFind: FileStamps.load passes over files that already have a stamp, so
    // the one kept with the game spares a look at the disk.
    for (const [filePath, game] of unknown) run.stamps.set(filePath, game.stamp);
    const findings = await this.recallOrFind([...unknown.keys()], run, async (filePath) => {
      const game = unknown.get(filePath);
      return game ? this.fileCollector.findManagedGame(game) : createFindings();
    });
    for (const [filePath, game] of unknown) {
      const { games: [found] = [], problems = [] } = findings.get(filePath) ?? {};
      // Stored even when nothing was found, or the game would count as unknown in each later call.
      this.foundGames.set(game, found);
      if (problems.length > 0) this.damagedGames.add(game);
    }
    return new Map(
      games.flatMap((game) => {
        // Covers games found in earlier calls as well as those just looked at. The content key
        // comes from the managed game and replaces the one in the finding.
        const found = this.foundGames.get(game);
        return found ? [[game.gameId, { ...found, contentKey: game.contentKey }]] : [];
      }),
    );
  }

  /** A damaged disk answers slowly: only each new look at the folders asks it again. */
  tryDamagedGamesAgain(): void {
    // The entry has to be deleted, not set to undefined, because listManagedGames asks with has().
    for (const game of this.damagedGames) this.foundGames.delete(game);
    this.damagedGames.clear();
  }

  /** Files that belong to the disc image of another one have no findings. */
  async collectGamesWithinDirectory(folderPath: string, run: ScanRun): Promise<FindingsByFilePath> {
    // The library's own root is left out of the walk, so a watch folder that contains it doesn't
    // bring the managed copies in a second time.
    const { rootDirectoryPath } = this.repository.getPathResolver().getPaths();
    const wantedFilePaths: string[] = [];
    const files = await listFilesWithin(folderPath, {
      extensions: new Set([
        ...gameExtensions,
        ...this.archiveReaderFactory.supportedArchiveExtensions,
      ]),
      leftOutFolderPath: rootDirectoryPath,
    });
    for await (const slice of sliceForOthers(files)) {
      for (const { filePath, version } of slice) {
        // Set before the file is judged, so that unwanted files have a version too. The test for
        // files still being written and the choice of small files both rely on it later.
        run.stamps.setVersion(filePath, version);
        if (this.isWanted(filePath, run)) wantedFilePaths.push(filePath);
      }
    }
    return visitDescriptorsFirst(wantedFilePaths, (someFilePaths) =>
      this.recallOrFind(someFilePaths, run, (filePath) => this.importWatchedFile(filePath, run)),
    );
  }

  /** The same for files that the user chose one by one. */
  async importFiles(filePaths: readonly string[], run: ScanRun): Promise<FindingsByFilePath> {
    // No folder walk has supplied versions here. Without them, findSideBySide would treat each
    // file as a big one.
    await run.stamps.load(filePaths);
    return visitDescriptorsFirst(filePaths, (someFilePaths) =>
      findSideBySide(someFilePaths, run, async (filePath) => {
        // A file that already belongs to a managed game isn't imported again. Its primary file
        // yields that game; any other file of it, such as a track, yields empty findings.
        const game = await this.repository.findGameOfFile(filePath);
        if (!game) return this.importChosenFile(filePath, run);
        const isGame = game.primaryFilePaths.includes(path.resolve(filePath));
        return isGame ? this.fileCollector.findManagedGame(game) : createFindings();
      }),
    );
  }

  private isWanted(filePath: string, { options }: ScanRun): boolean {
    if (isResourceFork(path.basename(filePath))) return false;
    const isArchive = this.archiveReaderFactory.isSupportedArchivePath(filePath);
    return isArchive ? options.zipArchivesEnabled === true : hasGameExtension(filePath);
  }

  private async importChosenFile(filePath: string, run: ScanRun): Promise<SourceFindings> {
    const findings = this.isWanted(filePath, run)
      ? await this.importFile(filePath, run)
      : createFindings();
    // Only a file that gave neither a game nor a problem is tried as a sheet that describes an
    // image. A problem is an answer that the user should see.
    if (findings.games.length > 0 || findings.problems.length > 0) return findings;
    const imagePath = await findDescribedImage(filePath);
    if (!imagePath) return findings;
    const imageFindings = await this.importFile(imagePath, run);
    if (imageFindings.games.length === 0 && imageFindings.problems.length === 0) {
      // findSideBySide catches this and files it as a problem under the sheet that the user chose.
      throw new Error(`No game was found in "${path.basename(imagePath)}".`);
    }
    // The findings are filed under the sheet, so the image itself must be among the companions;
    // otherwise visitDescriptorsFirst could import it once more in a later turn.
    const companionFilePaths = [imagePath, ...(await listCompanionFilePaths(filePath))];
    return { ...imageFindings, companionFilePaths };
  }

  /** Unlike a file that the user chose, this one may be there only in part. */
  private async importWatchedFile(filePath: string, run: ScanRun): Promise<SourceFindings> {
    if (run.options.signal?.aborted) return createFindings();
    const companionFilePaths = await listCompanionFilePaths(filePath);
    // The watcher signals once all of the game is there.
    if (await this.isAnyStillWritten([filePath, ...companionFilePaths], run)) {
      // The companions are named even while the import waits, so that the tracks aren't taken for
      // games of their own in the meantime.
      return createFindings({ companionFilePaths });
    }
    // Ids that this path led to before go along as former ids. With no earlier findings the value
    // is undefined, and importFile falls back to an empty list. For archives they aren't used.
    const earlier = await this.memory.recallEarlier(filePath);
    const formerGameIds = earlier?.games.map((game) => game.gameId);
    const findings = await this.importFile(filePath, run, formerGameIds);
    // Reached only when the import didn't throw, so failed files don't count.
    run.importedFiles += 1;
    return findings;
  }

  private importFile(
    filePath: string,
    run: ScanRun,
    formerGameIds: readonly string[] = [],
  ): Promise<SourceFindings> {
    return this.archiveReaderFactory.isSupportedArchivePath(filePath)
      ? this.archiveCollector.collectGamesWithinArchive(filePath, run)
      : this.fileCollector.importGame(filePath, run, formerGameIds);
  }

  private async isAnyStillWritten(
    filePaths: readonly string[],
    { stamps }: ScanRun,
  ): Promise<boolean> {
    // Loads only files without a stamp, mostly companions that the walk didn't list. Those written
    // a while ago aren't fresh and need no closer look.
    await stamps.load(filePaths);
    return isAnyFileStillWritten(filePaths.filter((filePath) => stamps.isFresh(filePath)));
  }

  /** What the memory knows costs a look at the files' status; only the rest is read. */
  private async recallOrFind(
    filePaths: readonly string[],
    run: ScanRun,
    find: (filePath: string) => Promise<SourceFindings>,
  ): Promise<FindingsByFilePath> {
    const remembered = await this.memory.recall(filePaths, run);
    const unknown = filePaths.filter((filePath) => !remembered.has(filePath));
    const found = await findSideBySide(unknown, run, async (filePath) => {
      const findings = await find(filePath);
      // When find throws, this is skipped and nothing is remembered for the file. Problems that
      // find returns within its findings are handed to the memory.
      await this.memory.remember(filePath, findings, run);
      return findings;
    });
    // Follows the order of the given paths, whether an answer was remembered or found just now.
    return new Map(
      filePaths.map((filePath) => [
        filePath,
        remembered.get(filePath) ?? found.get(filePath) ?? createFindings(),
      ]),
    );
  }
}

/** One file that fails doesn't keep the others out. */
async function findSideBySide(
  filePaths: readonly string[],
  { stamps }: ScanRun,
  find: (filePath: string) => Promise<SourceFindings>,
): Promise<FindingsByFilePath> {
  const findings: FindingsByFilePath = new Map();
  const findSafely = async (filePath: string) => {
    const problem = (error: Error) => createFindings({ problems: [error] });
    findings.set(filePath, await find(filePath).catch(problem));
  };
  const isSmall = (filePath: string) => {
    // A file without a version counts as infinitely large and so goes with the slower group.
    const { size = Number.POSITIVE_INFINITY } = stamps.getVersion(filePath) ?? {};
    const isOneFile = hasGameExtension(filePath) && !isDiscDescriptorFilePath(filePath);
    return isOneFile && size <= quickByteLength;
  };
  await mapSideBySide(filePaths.filter(isSmall), smallFilesAtOnce, findSafely);
  const others = filePaths.filter((filePath) => !isSmall(filePath));
  await mapSideBySide(others, othersAtOnce, findSafely);
  // The work may finish in any order, so the map is built anew in the order of the paths. The cast
  // holds because findSafely sets findings for a failure too.
  return new Map(filePaths.map((filePath) => [filePath, findings.get(filePath) as SourceFindings]));
}

/** Playlists name sheets and tracks, sheets name tracks: nothing that is named is a game itself. */
async function visitDescriptorsFirst(
  filePaths: readonly string[],
  visit: (filePaths: readonly string[]) => Promise<FindingsByFilePath>,
): Promise<FindingsByFilePath> {
  const visited: FindingsByFilePath = new Map();
  const companionKeys = new Set<string>();
  // A likely track that is no descriptor fits none of the three turns, so it is missing from the
  // result even when no sheet names it.
  const isOther = (filePath: string) =>
    !isDiscDescriptorFilePath(filePath) && !isLikelyDiscCompanionTrackFilePath(filePath);
  for (const isInTurn of [isPlaylist, isSheet, isOther]) {
    await letOthersRun();
    // Filtered anew in each turn, after the visit before it has added its companions; the turns
    // can't run side by side. Paths are compared in lower case, so a sheet that names "GAME.BIN"
    // also covers "game.bin".
    const inTurn = filePaths.filter(
      (filePath) => isInTurn(filePath) && !companionKeys.has(filePath.toLowerCase()),
    );
    for (const [filePath, findings] of await visit(inTurn)) {
      visited.set(filePath, findings);
      for (const companion of findings.companionFilePaths) {
        companionKeys.add(companion.toLowerCase());
      }
    }
  }
  return visited;
}
