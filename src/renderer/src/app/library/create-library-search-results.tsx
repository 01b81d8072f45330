import type { LibraryGame } from "@retrovane/shared/library";
import type { SearchResult } from "../../ui-kit/index.ts";
import { PlatformIcon } from "../platform-icons/PlatformIcon.tsx";
import {
  getPlatformLabel,
  getSourceKindLabel,
  type PlatformLabels,
} from "./library-game-presentation.ts";
import {
  createSearchTextReader,
  normaliseQuery,
  readWrittenDescription,
} from "./sort-and-filter-games.ts";

const mostResults = 8;

/** The first games of the whole library that a text finds, whatever of it is shown. */
export function createLibrarySearchResults(
  libraryGames: readonly LibraryGame[],
  searchQuery: string,
  platformLabels: PlatformLabels,
): SearchResult[] {
  return findGames(libraryGames, normaliseQuery(searchQuery)).map((game) => {
    const label = getPlatformLabel(game, platformLabels);
    return {
      icon: <PlatformIcon platformId={game.systemId} label={label} />,
      id: game.id,
      meta: getSourceKindLabel(game),
      subtitle: `${label} / ${game.fileName}`,
      title: game.title,
    };
  });
}

const readSearchText = createSearchTextReader((game) => [
  game.title,
  game.fileName,
  readWrittenDescription(game),
  game.systemId,
]);

function findGames(libraryGames: readonly LibraryGame[], query: string): LibraryGame[] {
  const found: LibraryGame[] = [];
  for (const game of libraryGames) {
    if (found.length === mostResults) break;
    if (readSearchText(game).includes(query)) found.push(game);
  }
  return found;
}
