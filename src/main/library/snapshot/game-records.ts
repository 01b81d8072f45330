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
 * The same for a game on several discs, which was played as long as all of them. Where its leader has
 * no title and cover of its own, those of a disc of the same name stay: it may have led before.
 */
export function layDiscRecordsOver(
  game: LibraryGame,
  discs: readonly LibraryGame[],
  { metadata, playMetrics }: GameRecords,
): LibraryGame {
  const described = [game, ...discs].find(
    (disc) => metadata[disc.id] && isDiscOfSameGame(disc, game),
  );
  const update = described && metadata[described.id];
  return applyLibraryGamePlayMetrics(
    applyLibraryGameMetadataUpdate(game, update && { ...update, libraryGameId: game.id }),
    sumPlayMetrics(discs.flatMap(({ id }) => playMetrics[id] ?? [])),
  );
}

function sumPlayMetrics(metrics: readonly LibraryGamePlayMetrics[]): LibraryGamePlayMetrics {
  const times = metrics.flatMap(({ lastPlayedAt }) => lastPlayedAt ?? []);
  return {
    lastPlayedAt: times.sort().at(-1) ?? null,
    playCount: metrics.reduce((sum, { playCount }) => sum + playCount, 0),
    secondsPlayed: metrics.reduce((sum, { secondsPlayed }) => sum + secondsPlayed, 0),
  };
}
