/*
 * Turns a library into the sorted and filtered games of a view, and into the short list that a
 * search proposes. The filter function sorts first and filters afterwards, so its results keep the
 * sorted order, while the proposals keep the order of the array they are given. Both normalise the
 * query in the same way and look for it in lower-case text cached per game object. A game
 * therefore has to be replaced, not changed in place, before a search sees its new text.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import type { PlatformId } from "@retrovane/shared/platform";

export type LibrarySortKey = "az" | "recent" | "system";
export const defaultLibrarySortKey: LibrarySortKey = "az";
export type LibraryNavigationFilterId = "all" | "recent" | "new" | "needsMetadata";

export interface LibraryGameFilters {
  activeNavigationFilterId: LibraryNavigationFilterId;
  searchQuery: string;
  /** Empty selections hold everything. */
  selectedGenreIds: readonly string[];
  selectedPlatformIds: readonly PlatformId[];
  sortKey: LibrarySortKey;
}

/** The games to show. Built once for a library, so that a key press costs no sorting. */
export function createLibraryGameFilter(
  libraryGames: readonly LibraryGame[],
): (filters: LibraryGameFilters) => readonly LibraryGame[] {
  const sorted = new Map<LibrarySortKey, readonly LibraryGame[]>();
  const sort = (sortKey: LibrarySortKey) => {
    // Sorted on the first use of a key, then reused. toSorted makes a copy, so the caller's array
    // keeps its own order.
    const games = sorted.get(sortKey) ?? libraryGames.toSorted(comparisons[sortKey]);
    sorted.set(sortKey, games);
    return games;
  };
  return (filters) => {
    const { activeNavigationFilterId, selectedGenreIds, selectedPlatformIds, sortKey } = filters;
    // A query of nothing but spaces becomes empty here and so hides no game.
    const query = normaliseQuery(filters.searchQuery);
    return sort(sortKey).filter(
      (game) =>
        (selectedPlatformIds.length === 0 || selectedPlatformIds.includes(game.systemId)) &&
        matchesNavigationFilter(game, activeNavigationFilterId) &&
        (selectedGenreIds.length === 0 ||
          selectedGenreIds.some((id) => game.genreTags.includes(id))) &&
        (query === "" || readSearchText(game).includes(query)),
    );
  };
}

function normaliseQuery(query: string): string {
  return query.trim().toLowerCase();
}

/** What the user or the metadata service wrote, without the scan's own "Managed from ...". */
export function readWrittenDescription({ description }: Pick<LibraryGame, "description">): string {
  // Only a description that is this sentence from start to end is dropped. "Managed from /games."
  // gives "", but a second line of text after it keeps the whole description.
  return /^Managed from .*\.$/.test(description) ? "" : description;
}

const readSearchText = createSearchTextReader((game) => [
  game.title,
  readWrittenDescription(game),
  game.fileName,
  game.systemId,
  ...game.genreTags,
]);

const mostProposals = 8;

/** What the search proposes: the first games that it finds in the whole library. */
export function findGames(
  libraryGames: readonly LibraryGame[],
  searchQuery: string,
): LibraryGame[] {
  const query = normaliseQuery(searchQuery);
  const found: LibraryGame[] = [];
  for (const game of libraryGames) {
    // Checked before the push, so the list ends at eight. An empty query is part of every text and
    // gives the first eight games.
    if (found.length === mostProposals) break;
    if (readProposalText(game).includes(query)) found.push(game);
  }
  return found;
}

const readProposalText = createSearchTextReader((game) => [
  game.title,
  game.fileName,
  readWrittenDescription(game),
  game.systemId,
]);

/** Puts the texts of a game together only once, so that a key press just looks through them. */
function createSearchTextReader(
  listTexts: (game: LibraryGame) => readonly string[],
): (game: LibraryGame) => string {
  // The weak keys let a game's text go together with the game once nothing else holds it.
  const searchTexts = new WeakMap<LibraryGame, string>();
  return (game) => {
    const text = searchTexts.get(game) ?? listTexts(game).join(" ").toLowerCase();
    searchTexts.set(game, text);
    return text;
  };
}

function matchesNavigationFilter(game: LibraryGame, filterId: LibraryNavigationFilterId): boolean {
  if (filterId === "recent") return isPlayed(game);
  if (filterId === "new") return !isPlayed(game);
  // What is left is "needsMetadata", which goes by the missing cover alone.
  return filterId === "all" || game.coverAssetUrl === null;
}

/** Stricter than the badges and counts, which read the label alone. */
function isPlayed(game: LibraryGame): boolean {
  const { lastPlayedAt, playCount } = game.playMetrics;
  return playCount > 0 || lastPlayedAt !== null || !isNotPlayed(game);
}

export function isNotPlayed({ lastPlayedLabel }: Pick<LibraryGame, "lastPlayedLabel">): boolean {
  return /never|not played/i.test(lastPlayedLabel);
}

const { compare } = new Intl.Collator();
const compareTitles = (left: LibraryGame, right: LibraryGame) => compare(left.title, right.title);

const comparisons: Record<LibrarySortKey, (left: LibraryGame, right: LibraryGame) => number> = {
  az: compareTitles,
  // Later dates come first. Equal dates subtract to 0, which hands the choice to the titles.
  recent: (left, right) =>
    readLastPlayedAt(right) - readLastPlayedAt(left) || compareTitles(left, right),
  system: (left, right) => compare(left.systemId, right.systemId) || compareTitles(left, right),
};

function readLastPlayedAt({ playMetrics }: LibraryGame): number {
  // A missing or unreadable date parses to NaN, which would break the comparison; 0 puts such
  // games behind those played since 1970.
  return Date.parse(playMetrics.lastPlayedAt ?? "") || 0;
}
