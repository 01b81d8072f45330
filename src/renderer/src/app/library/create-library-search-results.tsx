/*
 * Turns the games that match a query into entries for the search field; findGames decides which
 * match and in what order.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import type { SearchResult } from "../../ui-kit/index.ts";
import { PlatformIcon } from "../platform-icons/PlatformIcon.tsx";
import {
  getPlatformLabel,
  getSourceKindLabel,
  type PlatformLabels,
} from "./library-game-presentation.ts";
import { findGames } from "./sort-and-filter-games.ts";

export function createLibrarySearchResults(
  libraryGames: readonly LibraryGame[],
  searchQuery: string,
  platformLabels: PlatformLabels,
): SearchResult[] {
  return findGames(libraryGames, searchQuery).map((game) => {
    const label = getPlatformLabel(game, platformLabels);
    // The id must remain the game's own, as the search field's handler launches by it.
    return {
      icon: <PlatformIcon platformId={game.systemId} label={label} />,
      id: game.id,
      meta: getSourceKindLabel(game),
      subtitle: `${label} / ${game.fileName}`,
      title: game.title,
    };
  });
}
