import type { DesktopArchiveReaderFactory } from "@retrovane/node-kit/archive/archive-reader-factory";
import type { DesktopLibraryGameDiscSetFile } from "../disc-sets/disc-set-file.ts";
import type {
  DesktopManagedRomRepository,
  LibraryGameIds,
} from "../managed/managed-rom-repository.ts";
import type { DesktopLibraryGameMetadataFile } from "../metadata/game-metadata-file.ts";
import type { DesktopRomPlatformResolver } from "../platform-probe/rom-platform-resolver.ts";
import type { DesktopLibraryGamePlayMetricsFile } from "../play-metrics/play-metrics-file.ts";
import type { DesktopLibraryGameLaunchPreferencesFile } from "../preferences/launch-preferences-file.ts";
import { GameCollector } from "./game-collector.ts";
import { DesktopLibraryScanMemory } from "./scan-memory.ts";
import { type ScanOptions, ScanRun } from "./scan-run.ts";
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

const noGameIds = {
  deletedLibraryGameIds: new Set<string>(),
  knownLibraryGameIds: new Set<string>(),
};

/** Finds the games in the managed library, and brings in those that lie elsewhere. */
export class DesktopLibraryScanner {
  private readonly collector: GameCollector;
  private readonly memory: DesktopLibraryScanMemory;
  private readonly loggedProblems = new Set<string>();

  constructor(private readonly services: DesktopLibraryScannerServices) {
    const { archiveReaderFactory, platformResolver, repository } = services;
    this.memory = new DesktopLibraryScanMemory(repository.getPathResolver());
    this.collector = new GameCollector(
      repository,
      platformResolver,
      archiveReaderFactory,
      this.memory,
    );
  }

  /** By id, whether the user has deleted them or not. */
  async listManagedGames(): Promise<Map<string, FoundGame>> {
    const games = await this.services.repository.listGames();
    const found = await this.collector.listManagedGames(new ScanRun(noGameIds, games));
    await this.memory.save();
    return found;
  }

  /** What a folder held when it was last looked through, without any look at it. */
  recallFolder(folderPath: string): Promise<FindingsByFilePath> {
    return this.memory.recallFolder(folderPath);
  }

  /** Games that a watch folder shows for the first time are copied into the managed library. */
  async lookThroughFolder(folderPath: string, run: ScanRun): Promise<FindingsByFilePath> {
    const findings = await this.collector.collectGamesWithinDirectory(folderPath, run);
    this.logProblems(findings);
    if (!run.options.signal?.aborted) await this.memory.keepOnly(folderPath, findings);
    return findings;
  }

  /** What each of the files gives the library; games that the user had deleted come back. */
  async importFiles(filePaths: readonly string[], run: ScanRun): Promise<FindingsByFilePath> {
    run.ids.deletedLibraryGameIds.clear();
    const findings = await this.collector.importFiles(filePaths, run);
    this.logProblems(findings);
    return findings;
  }

  async startRun(options: ScanOptions): Promise<ScanRun> {
    this.collector.tryDamagedGamesAgain();
    const games = await this.services.repository.listGames();
    return new ScanRun(await this.readGameIds(), games, options);
  }

  /** Removes what others of the given games have outgrown, unless the user has made it their own. */
  async finishRun(run: ScanRun, neededGameIds: ReadonlySet<string>): Promise<void> {
    const { discSetFile, repository } = this.services;
    // The user may have begun to play one of them meanwhile.
    const { knownLibraryGameIds } = await this.readGameIds();
    const outgrownIds = [...run.outgrownGameIds].filter(
      (gameId) => !neededGameIds.has(gameId) && !knownLibraryGameIds.has(gameId),
    );
    if (outgrownIds.length > 0) {
      await repository.removeGames(outgrownIds);
      await discSetFile.tidyLibraryGameReferences(outgrownIds);
    }
    await this.save();
  }

  /** Whatever ends the program now, nothing has to be read again. */
  async save(): Promise<void> {
    await this.memory.save();
    await this.services.repository.saveContentHashes();
  }

  private async readGameIds(): Promise<LibraryGameIds> {
    const { launchPreferencesFile, metadataFile, playMetricsFile } = this.services;
    const [metadata, preferences, playMetrics] = await Promise.all([
      metadataFile.read(),
      launchPreferencesFile.read(),
      playMetricsFile.read(),
    ]);
    return {
      deletedLibraryGameIds: new Set(metadata.deletedLibraryGameIds),
      knownLibraryGameIds: new Set([
        ...Object.keys(metadata.libraryGameMetadataById),
        ...Object.keys(preferences.launchPreferencesByLibraryGameId),
        ...Object.keys(playMetrics.playMetricsByLibraryGameId),
      ]),
    };
  }

  /** Says once of each file why its games are missing: every scan meets it again. */
  private logProblems(findings: FindingsByFilePath): void {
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
  }
}
