/*
 * Turns an export request into a plan: the files to pack, their total size and a manifest that
 * still lacks its file list. Games are chosen by scope, deleted ones are added where their saves
 * are wanted, and the content of the games is hashed. Then the sources of several games are
 * collected side by side, each game into a list of its own. A last pass makes one record per game
 * and joins the lists, so that each archive path from the games goes in once.
 */
import { letOthersRun } from "@retrovane/node-kit/slices";
import type { BackupCategories, BackupRomScope } from "@retrovane/shared/backup";
import type { LibraryGame } from "@retrovane/shared/library";
import { mapSideBySide } from "../scan/map-side-by-side.ts";
import { type BackupFileSource, measureSource, sumSourceSizes } from "./backup-archive-codec.ts";
import {
  type BackupDiscSetRecord,
  type BackupGameRecord,
  type BackupManifest,
  desktopBackupFormatId,
  desktopBackupFormatVersion,
} from "./backup-manifest.ts";
import { ByteProgress } from "./byte-progress.ts";
import type { DesktopBackupCollaborators } from "./create-backups.ts";
import { findDeletedGames, type GameToBackUp } from "./deleted-games.ts";
import { DesktopBackupExportSourceCollector } from "./export-source-collector.ts";
import { sumFolderFileSizes } from "./library-folder-files.ts";
import { DesktopBackupSettingsSourceCollector } from "./settings-source.ts";
import type { StillCopies } from "./still-copies.ts";
import { countSystems } from "./system-records.ts";

const gamesHashedAtOnce = 4;
const gamesCollectedAtOnce = 8;
/**
 * Used for the first update and again while hashing, so the text stays the same as the bar moves.
 */
const preparationDetail = "Preparing selected library content";

export interface NormalizedExportRequest {
  categories: BackupCategories;
  romScope: BackupRomScope;
}

export interface BackupExportPlan {
  fileSources: BackupFileSource[];
  manifest: Omit<BackupManifest, "files">;
  /**
   * Measured over the finished list, so settings are in it and a shared cover counts once.
   */
  totalSizeBytes: number;
}

/**
 * Either hash may be null, when the game has no single file or the file couldn't be read.
 */
type ContentHashes = Pick<BackupGameRecord, "contentHashSha1" | "contentHashSha256">;

/** Decides what goes into a backup, and under which names. */
export class DesktopBackupExportPlanBuilder {
  private readonly collector: DesktopBackupExportSourceCollector;
  private readonly settingsCollector: DesktopBackupSettingsSourceCollector;

  constructor(private readonly collaborators: DesktopBackupCollaborators) {
    this.collector = new DesktopBackupExportSourceCollector(collaborators.pathResolver);
    this.settingsCollector = new DesktopBackupSettingsSourceCollector(collaborators.settingsFile);
  }

  /** The plan's files count as long as `copies` are there. */
  async createExportPlan(
    { categories, romScope }: NormalizedExportRequest,
    copies: StillCopies,
  ): Promise<BackupExportPlan> {
    const { getAppVersion, library, pathResolver, progressService } = this.collaborators;
    // The total is 0 for now, because the sizes are first known in `readContentHashes`, which
    // sends the real one.
    progressService.update({
      completedCount: 0,
      detail: preparationDetail,
      operation: "export",
      phase: "preparing",
      totalCount: 0,
    });
    // With settings alone, the games aren't read at all.
    const hasGames = categories.roms || categories.saveStates || categories.screenshots;
    // Discs come one by one here, so each gets a record and sources of its own even if the library
    // shows them as one game.
    const games = hasGames
      ? selectGames(await library.snapshotService.readSingleDiscs(), romScope)
      : [];
    // The system of a deleted game isn't known, so it can't be matched with chosen platforms. With
    // all systems in scope, `games` is also the whole library, against which deleted ones are told
    // apart.
    const hasDeletedGames = categories.saveStates && romScope.kind === "allSystems";
    const deletedGames = hasDeletedGames ? await findDeletedGames(pathResolver, games) : [];
    const [preferences, metadata, playMetrics, discSets] = await Promise.all([
      library.launchPreferencesFile.read(),
      library.metadataFile.read(),
      library.playMetricsFile.read(),
      library.discSetFile.read(),
    ]);
    // Deleted games are left out, and their records get null for both hashes.
    const hashes = await this.readContentHashes(games);
    const fileSources: BackupFileSource[] = [];
    // Settings come first in the list, before the files of the games.
    const settings = categories.settings
      ? await this.settingsCollector.collectSettingsSource(fileSources)
      : null;
    const allGames: GameToBackUp[] = [...games, ...deletedGames];
    const collected = await mapSideBySide(allGames, gamesCollectedAtOnce, async (game) => {
      // A list for each game, because several are collected at once and `createGameRecord` must
      // see only the files of its own.
      const sources: BackupFileSource[] = [];
      let romSizeBytes = 0;
      // This category also brings preferences, metadata, play metrics, cheats and cover. Without
      // it, the ROM size in the record is 0.
      if (categories.roms) {
        romSizeBytes = sumFolderFileSizes(this.collector.collectRomSources(game, sources));
        const records = {
          launchPreferences: preferences.launchPreferencesByLibraryGameId[game.id],
          metadata: metadata.libraryGameMetadataById[game.id],
          playMetrics: playMetrics.playMetricsByLibraryGameId[game.id],
        };
        await this.collector.collectMetadataCompanionSources(game, records, sources, copies);
      }
      if (categories.screenshots) this.collector.collectScreenshotSources(game, sources);
      if (categories.saveStates) {
        await this.collector.collectSaveStateSources(game, sources, copies);
        await this.collector.collectSaveStateLibrarySources(game, sources, copies);
        await this.collector.collectGameSaveSources(game, sources, copies);
      }
      return { game, romSizeBytes, sources };
    });
    const gameRecords: BackupGameRecord[] = [];
    const archivePaths = new Set<string>();
    for (const { game, romSizeBytes, sources } of collected) {
      // Lets other work have its turn between games, as the library may be large.
      await letOthersRun();
      // Made from the game's full list, before paths that are already taken are dropped below.
      gameRecords.push(
        createGameRecord(
          game,
          sources,
          romSizeBytes,
          hashes.get(game.id),
          discSets.discSetsById[game.id],
        ),
      );
      for (const source of sources) {
        // Games may share a cover.
        if (archivePaths.has(source.record.path)) continue;
        // If two games both have "artwork/lake.png", the first adds it and the second is skipped.
        // The file's record then names the first game only.
        archivePaths.add(source.record.path);
        fileSources.push(source);
      }
    }
    return {
      fileSources,
      manifest: {
        appVersion: getAppVersion(),
        createdAt: new Date().toISOString(),
        format: desktopBackupFormatId,
        formatVersion: desktopBackupFormatVersion,
        games: gameRecords,
        romScope,
        security: {
          includesCloudOAuthTokens: false,
          includesInstallIdentity: false,
          includesProtectedSession: false,
        },
        selectedCategories: categories,
        settings,
        systems: countSystems(gameRecords),
      },
      totalSizeBytes: await sumSourceSizes(fileSources),
    };
  }

  /** Known from earlier unless a file has changed; else it has to be read. */
  private async readContentHashes(
    games: readonly LibraryGame[],
  ): Promise<ReadonlyMap<string, ContentHashes>> {
    const { library, progressService } = this.collaborators;
    // A game that isn't entered here gets nulls through the default in `createGameRecord`.
    const hashes = new Map<string, ContentHashes>();
    const files: { filePath: string; id: string; size: number }[] = [];
    for (const { id, source } of games) {
      await letOthersRun();
      if (source.kind !== "file") continue;
      files.push({ filePath: source.filePath, id, size: measureSource(source) });
    }
    // Progress counts bytes, not games: of two files with 100 and 300 bytes, the first moves the
    // bar by a quarter.
    const totalCount = files.reduce((sum, { size }) => sum + size, 0);
    progressService.update({ totalCount });
    const progress = new ByteProgress(progressService, totalCount);
    await mapSideBySide(files, gamesHashedAtOnce, async ({ filePath, id, size }) => {
      const hasher = library.contentHasher;
      // A file that can't be read gives null instead of breaking off the export. The second hash
      // is tried even if the first has failed.
      const contentHashSha1 = await hasher.readContentHash(filePath).catch(() => null);
      const contentHashSha256 = await hasher.readSha256(filePath).catch(() => null);
      hashes.set(id, { contentHashSha1, contentHashSha256 });
      // Counted after a failure too, or the bar would stop short of the total.
      progress.add(size, () => preparationDetail);
    });
    // Once, after all files are hashed, so that the next export can use the results.
    await library.contentHasher.save();
    return hashes;
  }
}

/**
 * Gives a new array in either case, so the caller's list is left as it is. An empty list of
 * platforms selects nothing.
 */
export function selectGames(
  games: readonly LibraryGame[],
  romScope: BackupRomScope,
): LibraryGame[] {
  if (romScope.kind === "allSystems") return [...games];
  return games.filter(({ systemId }) => romScope.platformIds.includes(systemId));
}

/**
 * Optional parts are spread in, so a record without a disc set or a deletion lacks the key
 * altogether. On import, the game whose record has the set is taken for the leader, and the set's
 * other discs for hidden ones.
 */
function createGameRecord(
  { fileName, id, isDeleted, systemId: platformId, title }: GameToBackUp,
  sources: readonly BackupFileSource[],
  romSizeBytes: number,
  hashes: ContentHashes = { contentHashSha1: null, contentHashSha256: null },
  discSet?: BackupDiscSetRecord,
): BackupGameRecord {
  // Empty if ROMs weren't selected, and so is `romFilePaths`.
  const roms = sources.filter(({ record }) => record.role === "rom");
  return {
    ...hashes,
    ...(discSet && {
      discSet: {
        autoGroupKey: discSet.autoGroupKey,
        bootDiscLibraryGameId: discSet.bootDiscLibraryGameId,
        discLibraryGameIds: discSet.discLibraryGameIds,
        title: discSet.title,
      },
    }),
    fileName,
    id,
    ...(isDeleted && { isDeleted }),
    platformId,
    romFilePaths: roms.map(({ record }) => record.path),
    romSizeBytes,
    title,
  };
}
