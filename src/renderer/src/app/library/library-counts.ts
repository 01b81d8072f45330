/*
 * Counts the games behind each navigation filter, console and genre, and picks the genres worth
 * offering as filters. The functions keep no state and walk the array they are given, so a caller
 * who wants totals that hold still while the user searches must pass the whole library.
 */
import {
  defaultGameGenreDescriptors,
  type GameGenreDescriptor,
  type LibraryGame,
} from "@retrovane/shared/library";
import type { PlatformId } from "@retrovane/shared/platform";
import { isNotPlayed, type LibraryNavigationFilterId } from "./sort-and-filter-games.ts";

/** All are taken over the whole library, whatever of it is shown. */
export function getNavigationFilterCount(
  filterId: LibraryNavigationFilterId,
  libraryGames: readonly LibraryGame[],
): number {
  const { length: count } = libraryGames;
  if (filterId === "new") return libraryGames.filter(isNotPlayed).length;
  // Played games are the complement of new ones, so the two always add up to "all": with 5 games
  // of which 2 are new, 3 are recent.
  if (filterId === "recent") return count - getNavigationFilterCount("new", libraryGames);
  if (filterId === "all") return count;
  // Reached by each remaining id, such as "needsMetadata". Only a null cover counts as missing.
  return libraryGames.filter(({ coverAssetUrl }) => coverAssetUrl === null).length;
}

export function getPlatformCount(
  platformId: PlatformId,
  libraryGames: readonly LibraryGame[],
): number {
  return libraryGames.filter(({ systemId }) => systemId === platformId).length;
}

export function getGenreCount(genreId: string, libraryGames: readonly LibraryGame[]): number {
  return libraryGames.filter(({ genreTags }) => genreTags.includes(genreId)).length;
}

export function createAvailableGenreFilters(
  libraryGames: readonly LibraryGame[],
): GameGenreDescriptor[] {
  const usedIds = new Set(libraryGames.flatMap(({ genreTags }) => genreTags));
  // Filtering the default table keeps its order and leaves out tags that it doesn't know.
  return defaultGameGenreDescriptors.filter(({ id }) => usedIds.has(id));
}
