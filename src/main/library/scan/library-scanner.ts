import {
  type DesktopLibrarySnapshot,
  type DesktopLibraryWatchFolder,
  defaultLibraryGameLaunchPreferences,
  type LibraryGame,
} from "@retrovane/shared/library";
import type { DesktopArchiveReaderFactory } from "../archive/archive-reader-factory.ts";
import type { DesktopLibraryGameDiscSetFile } from "../disc-sets/disc-set-file.ts";
import { DesktopLibraryGameDiscSetResolver } from "../disc-sets/disc-set-resolver.ts";
import type { DesktopManagedRomRepository } from "../managed/managed-rom-repository.ts";
import type { DesktopLibraryGameMetadataFile } from "../metadata/game-metadata-file.ts";
import { applyLibraryGameMetadataUpdate } from "../metadata/game-metadata-record.ts";
import type { DesktopRomPlatformResolver } from "../platform-probe/rom-platform-resolver.ts";
import { applyLibraryGamePlayMetrics } from "../play-metrics/last-played-label.ts";
import type { DesktopLibraryGamePlayMetricsFile } from "../play-metrics/play-metrics-file.ts";
import type { DesktopLibraryGameLaunchPreferencesFile } from "../preferences/launch-preferences-file.ts";
import { dedupeLibraryGamesByContent } from "./duplicate-games.ts";
import { GameCollector } from "./game-collector.ts";
import { compareByPath, compareLibraryGameByTitle } from "./library-order.ts";
import { DesktopLibraryScanMemory } from "./scan-memory.ts";
import type { DesktopLibraryScanOptions } from "./scan-options.ts";
import { ScanRun } from "./scan-run.ts";
import { createScannedLibraryGame } from "./scanned-game.ts";
import type { FindingsByFilePath, FoundGame } from "./source-findings.ts";

export interface DesktopLibraryScannerServices {
  archiveReaderFactory: DesktopArchiveReaderFactory;
  discSetFile: DesktopLibraryGameDiscSetFile;
  launchPreferencesFile: DesktopLibraryGameLaunchPreferencesFile;
  metadataFile: DesktopLibraryGameMetadataFile;
  playMetricsFile: DesktopLibraryGamePlayMetricsFile;
  platformResolver: DesktopRomPlatformResolver;
  repository: DesktopManagedRomRepository;
}

/** Makes one library of the managed games and the watch folders. */
export class DesktopLibraryScanner {
  private readonly collector: GameCollector;
  private readonly discSetResolver: DesktopLibraryGameDiscSetResolver;
  private readonly memory: DesktopLibraryScanMemory;
  private readonly loggedProblems = new Set<string>();

  constructor(private readonly services: DesktopLibraryScannerServices) {
    const { archiveReaderFactory, discSetFile, platformResolver, repository } = services;
    const pathResolver = repository.getPathResolver();
    this.memory = new DesktopLibraryScanMemory(pathResolver);
    this.collector = new GameCollector(
      repository,
      platformResolver,
      archiveReaderFactory,
      this.memory,
    );
    this.discSetResolver = new DesktopLibraryGameDiscSetResolver(discSetFile, pathResolver);
  }

  /** Games that a watch folder shows for the first time are copied into the managed library. */
  async scan(
    watchFolderPaths: readonly string[],
    importedSourcePaths: readonly string[],
    options: DesktopLibraryScanOptions,
  ): Promise<DesktopLibrarySnapshot> {
    const run = await this.startRun(options.signal);
    const watchFolders: DesktopLibraryWatchFolder[] = [];
    const gamesInWatchFolders: FoundGame[] = [];
    for (const path of watchFolderPaths) {
      const findings = await this.collector.collectGamesWithinDirectory(path, run, options);
      const games = this.listGames(findings).filter(
        ({ gameId }) => !run.deletedLibraryGameIds.has(gameId),
      );
      gamesInWatchFolders.push(...games);
      watchFolders.push({ gameCount: games.length, path });
    }
    await this.removeOutgrownCopies(run, gamesInWatchFolders);
    const managedGames = this.listGames(await this.collector.collectManagedGames(run));
    // A game that also lies in a watch folder is described by its place there.
    const games = new Map(
      [...managedGames, ...gamesInWatchFolders].map((game) => [game.gameId, game]),
    );
    await this.memory.save();
    await this.services.repository.saveContentHashes();

    const libraryGames = await this.applyRecords(games, options);
    return {
      featuredGameId: libraryGames[0]?.id ?? null,
      importedSources: importedSourcePaths
        .map((path) => ({ gameCount: 0, path }))
        .sort(compareByPath),
      libraryGames,
      watchFolders: watchFolders.sort(compareByPath),
    };
  }

  /** What each of the files gives the library; games that the user had deleted come back. */
  importFiles(
    filePaths: readonly string[],
    options: DesktopLibraryScanOptions,
  ): Promise<FindingsByFilePath> {
    return this.collector.importFiles(filePaths, new ScanRun(new Set()), options);
  }

  /** The games that the managed library holds by itself, without any watch folder. */
  async listManagedGameIds(): Promise<Set<string>> {
    const run = await this.startRun();
    const games = this.listGames(await this.collector.collectManagedGames(run));
    return new Set(
      games.map((game) => game.gameId).filter((id) => !run.deletedLibraryGameIds.has(id)),
    );
  }

  /** Games with the same content as the given ones, which the library shows only once. */
  async listDuplicateGameIds(gameIds: readonly string[]): Promise<string[]> {
    const games = this.listGames(await this.collector.collectManagedGames(await this.startRun()));
    const contentKeys = new Set(
      games.filter(({ gameId }) => gameIds.includes(gameId)).map(({ contentKey }) => contentKey),
    );
    return games
      .filter(
        ({ contentKey, gameId }) =>
          contentKey && contentKeys.has(contentKey) && !gameIds.includes(gameId),
      )
      .map(({ gameId }) => gameId);
  }

  private async startRun(signal?: AbortSignal): Promise<ScanRun> {
    const { deletedLibraryGameIds } = await this.services.metadataFile.read();
    return new ScanRun(new Set(deletedLibraryGameIds), signal);
  }

  /** Unless the game was played, or another file in a watch folder is that game. */
  private async removeOutgrownCopies(
    { outgrownGames }: ScanRun,
    gamesInWatchFolders: readonly FoundGame[],
  ): Promise<void> {
    if (outgrownGames.length === 0) return;
    const { playMetricsByLibraryGameId } = await this.services.playMetricsFile.read();
    const neededIds = new Set(gamesInWatchFolders.map((game) => game.gameId));
    for (const { gameId, managedFilePath } of outgrownGames) {
      if (neededIds.has(gameId) || gameId in playMetricsByLibraryGameId) continue;
      await this.services.repository
        .removeCopy(managedFilePath)
        .catch((error) => console.warn("[library] outgrown copy not removed", { error }));
    }
  }

  /** The order counts: disc sets go by the stored titles, duplicates by everything before. */
  private async applyRecords(
    foundGames: ReadonlyMap<string, FoundGame>,
    { discSetResolutionEnabled = true, duplicateDetectionEnabled }: DesktopLibraryScanOptions,
  ): Promise<LibraryGame[]> {
    const [metadata, { launchPreferencesByLibraryGameId }, { playMetricsByLibraryGameId }] =
      await Promise.all([
        this.services.metadataFile.read(),
        this.services.launchPreferencesFile.read(),
        this.services.playMetricsFile.read(),
      ]);
    const deletedGameIds = new Set(metadata.deletedLibraryGameIds);
    const getContentKey = (gameId: string) =>
      (duplicateDetectionEnabled && foundGames.get(gameId)?.contentKey) || `id:${gameId}`;
    const found = [...foundGames.values()].filter(({ gameId }) => !deletedGameIds.has(gameId));
    // Of equal games the first one stays: it has to be the one that the user knows.
    const isKnown = ({ gameId }: FoundGame) =>
      gameId in metadata.libraryGameMetadataById ||
      gameId in launchPreferencesByLibraryGameId ||
      gameId in playMetricsByLibraryGameId;
    const knownFirst = [...found.filter(isKnown), ...found.filter((game) => !isKnown(game))];
    let games = knownFirst.map((each) => {
      const game = createScannedLibraryGame(each);
      const described = {
        ...applyLibraryGameMetadataUpdate(game, metadata.libraryGameMetadataById[game.id]),
        launchPreferences:
          launchPreferencesByLibraryGameId[game.id] ?? defaultLibraryGameLaunchPreferences,
      };
      return applyLibraryGamePlayMetrics(described, playMetricsByLibraryGameId[game.id]);
    });
    if (discSetResolutionEnabled) {
      games = await this.discSetResolver.resolveLibraryGamesWithDiscSets(games, getContentKey);
    }
    return dedupeLibraryGamesByContent(games, getContentKey).sort(compareLibraryGameByTitle);
  }

  /** Says once of each file why its games are missing: every scan meets it again. */
  private listGames(findings: FindingsByFilePath): FoundGame[] {
    for (const [filePath, { problems }] of findings) {
      for (const { message: error } of problems) {
        // A copy that fails names its temporary place, another one each time.
        const problem = `${filePath}\n${error.replace(/\.tmp-[\d-]+/g, "")}`;
        if (this.loggedProblems.has(problem)) continue;
        this.loggedProblems.add(problem);
        if (this.services.archiveReaderFactory.isSupportedArchivePath(filePath)) {
          console.warn("[library] archive import skipped", { archivePath: filePath, error });
        } else {
          console.warn("[library] game import skipped", { filePath, error });
        }
      }
    }
    return [...findings.values()].flatMap(({ games }) => games);
  }
}
