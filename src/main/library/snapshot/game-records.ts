import {
  defaultLibraryGameLaunchPreferences,
  type LibraryGame,
  type LibraryGameLaunchPreferences,
  type LibraryGameMetadataPayload,
  type LibraryGamePlayMetrics,
} from "@retrovane/shared/library";
import { isDiscOfSameGame } from "../disc-sets/disc-set-match.ts";
import { applyLibraryGameMetadataUpdate } from "../metadata/game-metadata-record.ts";
import { applyLibraryGamePlayMetrics } from "../play-metrics/last-played-label.ts";

/** What is recorded about games, by their ids. */
export interface GameRecords {
  launchPreferences: Record<string, LibraryGameLaunchPreferences>;
  metadata: Record<string, LibraryGameMetadataPayload>;
  playMetrics: Record<string, LibraryGamePlayMetrics>;
}

/** Lays what is recorded about a game over what was found. */
export function layRecordsOver(game: LibraryGame, records: GameRecords): LibraryGame {
  const launchPreferences = records.launchPreferences[game.id];
  return {
    ...applyLibraryGamePlayMetrics(
      applyLibraryGameMetadataUpdate(game, records.metadata[game.id]),
      records.playMetrics[game.id],
    ),
    launchPreferences: launchPreferences ?? defaultLibraryGameLaunchPreferences,
  };
}

/**
 * The same for a game on several discs. It was played as long as all of them, and what the user has
 * given it stays when another disc comes to lead: what its leader lacks is taken from discs of the
 * same name.
 */
export function layDiscRecordsOver(
  game: LibraryGame,
  discs: readonly LibraryGame[],
  records: GameRecords,
): LibraryGame {
  const namesakes = [game, ...discs.filter((disc) => isDiscOfSameGame(disc, game))];
  const find = <Entry extends object>(
    entries: Record<string, Entry>,
    among: readonly LibraryGame[],
  ): Entry[] => among.map(({ id }) => entries[id]).filter((entry) => entry !== undefined);
  const [metadata] = find(records.metadata, namesakes);
  const [launchPreferences] = find(records.launchPreferences, namesakes);
  const playMetrics = find(records.playMetrics, discs);
  return layRecordsOver(game, {
    launchPreferences: launchPreferences ? { [game.id]: launchPreferences } : {},
    metadata: metadata ? { [game.id]: { ...metadata, libraryGameId: game.id } } : {},
    playMetrics: playMetrics.length > 0 ? { [game.id]: sumPlayMetrics(playMetrics) } : {},
  });
}

function sumPlayMetrics(metrics: readonly LibraryGamePlayMetrics[]): LibraryGamePlayMetrics {
  const times = metrics.flatMap(({ lastPlayedAt }) => lastPlayedAt ?? []);
  return {
    lastPlayedAt: times.sort().at(-1) ?? null,
    playCount: metrics.reduce((sum, { playCount }) => sum + playCount, 0),
    secondsPlayed: metrics.reduce((sum, { secondsPlayed }) => sum + secondsPlayed, 0),
  };
}
