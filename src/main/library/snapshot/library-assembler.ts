/*
 * Builds the sorted list of games from what was found and what is recorded. Each found game that
 * isn't marked as deleted gets its records laid over it; then discs are joined into sets,
 * duplicates dropped and the rest sorted by title. The two middle steps depend on the options.
 * Between slices and steps other work gets a turn, so that a large library doesn't hold up the
 * process.
 */
import { letOthersRun, sliceForOthers } from "@retrovane/node-kit/slices";
import type { LibraryGame } from "@retrovane/shared/library";
import type { DesktopLibraryGameDiscSetFile } from "../disc-sets/disc-set-file.ts";
import { DesktopLibraryGameDiscSetResolver } from "../disc-sets/disc-set-resolver.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import type { DesktopLibraryGameMetadataFile } from "../metadata/game-metadata-file.ts";
import type { DesktopLibraryGamePlayMetricsFile } from "../play-metrics/play-metrics-file.ts";
import type { DesktopLibraryGameLaunchPreferencesFile } from "../preferences/launch-preferences-file.ts";
import { dedupeLibraryGamesByContent } from "../scan/duplicate-games.ts";
import { createScannedLibraryGame } from "../scan/scanned-game.ts";
import type { FoundGame } from "../scan/source-findings.ts";
import { type GameRecords, layDiscRecordsOver, layRecordsOver } from "./game-records.ts";

/**
 * The disc set resolver is given this whole object too; the assembler itself reads the metadata,
 * launch preferences and play metrics.
 */
interface LibraryRecordFiles {
  discSetFile: DesktopLibraryGameDiscSetFile;
  getPlayedGameId(): string | undefined;
  launchPreferencesFile: DesktopLibraryGameLaunchPreferencesFile;
  metadataFile: DesktopLibraryGameMetadataFile;
  playMetricsFile: DesktopLibraryGamePlayMetricsFile;
}

interface AssemblyOptions {
  /** Games with the same content appear once. */
  duplicateDetectionEnabled: boolean;
  /** Discs of one game appear as one. */
  discSetResolutionEnabled: boolean;
}

/** Lays what is recorded about games over what was found. */
export class LibraryAssembler {
  private readonly discSetResolver: DesktopLibraryGameDiscSetResolver;

  constructor(
    private readonly files: LibraryRecordFiles,
    pathResolver: DesktopManagedLibraryPathResolver,
  ) {
    this.discSetResolver = new DesktopLibraryGameDiscSetResolver(files, pathResolver);
  }

  /** The order counts: disc sets go by the stored titles, duplicates by everything before. */
  async assemble(
    foundGames: ReadonlyMap<string, FoundGame>,
    { discSetResolutionEnabled, duplicateDetectionEnabled }: AssemblyOptions,
  ): Promise<LibraryGame[]> {
    const [metadata, { launchPreferencesByLibraryGameId }, { playMetricsByLibraryGameId }] =
      await Promise.all([
        this.files.metadataFile.read(),
        this.files.launchPreferencesFile.read(),
        this.files.playMetricsFile.read(),
      ]);
    const records: GameRecords = {
      launchPreferences: launchPreferencesByLibraryGameId,
      metadata: metadata.libraryGameMetadataById,
      playMetrics: playMetricsByLibraryGameId,
    };
    const deletedGameIds = new Set(metadata.deletedLibraryGameIds);
    // With detection off, or without a known content key, a game "a" gets the key "id:a". No two
    // ids share such a key, so the game is no duplicate of another.
    const getContentKey = (gameId: string) =>
      (duplicateDetectionEnabled && foundGames.get(gameId)?.contentKey) || `id:${gameId}`;
    // Of equal games the first one stays: it has to be the one that the user knows.
    const known: LibraryGame[] = [];
    const others: LibraryGame[] = [];
    for await (const found of sliceForOthers(foundGames.values())) {
      for (const each of found) {
        if (deletedGameIds.has(each.gameId)) continue;
        // An entry in any one of the three records is enough to make a game known.
        const isKnown = Object.values(records).some((byId) => byId[each.gameId]);
        (isKnown ? known : others).push(layRecordsOver(createScannedLibraryGame(each), records));
      }
    }
    // If A has no records and B, found later, has the same content and a play count, the order
    // becomes B, A, and B is the one that stays.
    let games = [...known, ...others];
    if (discSetResolutionEnabled) {
      // This has to be kept before the resolver replaces the list: afterwards the discs are needed
      // one by one, with their own records.
      const singleDiscs = new Map(games.map((game) => [game.id, game]));
      games = await this.discSetResolver.resolveLibraryGamesWithDiscSets(games, getContentKey);
      for (const [index, game] of games.entries()) {
        // Games without a set already got their records in the loop above.
        if (!game.discSet) continue;
        await letOthersRun();
        // A disc that isn't among the listed games is skipped, and adds nothing to the sums.
        const discs = game.discSet.discs.flatMap(
          (disc) => singleDiscs.get(disc.libraryGameId) ?? [],
        );
        games[index] = layDiscRecordsOver(game, discs, records);
      }
    }
    await letOthersRun();
    // Duplicates have to go before the sorting, which would undo the order that puts known games
    // first.
    const distinctGames = dedupeLibraryGamesByContent(games, getContentKey);
    await letOthersRun();
    return distinctGames.sort(compareLibraryGameByTitle);
  }
}

/**
 * Games with equal titles keep their earlier order, since sorting is stable.
 */
function compareLibraryGameByTitle(a: LibraryGame, b: LibraryGame): number {
  return a.title.localeCompare(b.title);
}
