/*
 * Narrows, sorts, counts and names kept entries without holding any state. A map built from the
 * games is handed to each function that needs a title. An entry's own fields are read through a
 * reader, so one routine serves different kinds of entry. The search text goes through the same
 * lowercasing as the texts it is looked up in.
 */
import type { LibraryGame } from "@retrovane/shared/library";

/** Something that was kept while a game ran: a clip, a saved state, a screenshot. */
export interface MediaEntry {
  gameId: string;
  id: string;
}

export type GamesById = ReadonlyMap<string, LibraryGame>;

/** Also by the ids of their other discs: one of them may have stood for the game before. */
export function createGamesById(games: readonly LibraryGame[]): GamesById {
  // A game stands under its own id and its discs' ids. Repeated pairs do no harm, but if two games
  // share an id, the later one wins.
  const listIds = ({ discSet, id }: LibraryGame) => [
    id,
    ...(discSet?.discs.map((disc) => disc.libraryGameId) ?? []),
  ];
  return new Map(games.flatMap((game) => listIds(game).map((id) => [id, game])));
}

export type MediaLibrarySortMode = "game-title" | "newest" | "oldest" | "system";

/** How one kind of entry is searched and sorted. */
export interface MediaEntryReader<Entry extends MediaEntry> {
  /**
   * Must be readable by Date.parse; a time that isn't counts as 0.
   */
  getTime(entry: Entry): string;
  getGameTitle(entry: Entry, gamesById: GamesById): string;
  getSystem(entry: Entry, gamesById: GamesById): string;
  getSearchTexts(entry: Entry, gamesById: GamesById): readonly string[];
}

export interface MediaLibraryFilters {
  /** Null shows all games. */
  gameId: string | null;
  query: string;
  sortMode: MediaLibrarySortMode;
}

/** Ids are unique only within a game. */
export function createMediaEntryKey({ gameId, id }: MediaEntry): string {
  return `${gameId}:${id}`;
}

export function createVisibleMediaEntries<Entry extends MediaEntry>(
  entries: readonly Entry[],
  reader: MediaEntryReader<Entry>,
  gamesById: GamesById,
  { gameId, query, sortMode }: MediaLibraryFilters,
): Entry[] {
  const wanted = normaliseMediaQuery(query);
  // The texts are joined with spaces, so a query may run from the end of one into the next.
  const visible = entries.filter(
    (entry) =>
      (gameId === null || entry.gameId === gameId) &&
      (!wanted ||
        reader.getSearchTexts(entry, gamesById).join(" ").toLocaleLowerCase().includes(wanted)),
  );
  // Each sort key is read once per entry, before comparing. The fallback to 0 keeps NaN out of the
  // comparison: an unreadable time sorts as 1970, last among the newest and first among the
  // oldest.
  const sortable = visible.map((entry) => ({
    entry,
    system: reader.getSystem(entry, gamesById),
    time: Date.parse(reader.getTime(entry)) || 0,
    title: reader.getGameTitle(entry, gamesById),
  }));
  type Sortable = (typeof sortable)[number];
  const newestFirst = (a: Sortable, b: Sortable) => b.time - a.time;
  const byTitle = (a: Sortable, b: Sortable) => compareNames(a.title, b.title) || newestFirst(a, b);
  const compare = {
    "game-title": byTitle,
    newest: newestFirst,
    oldest: (a: Sortable, b: Sortable) => a.time - b.time,
    system: (a: Sortable, b: Sortable) => compareNames(a.system, b.system) || byTitle(a, b),
  }[sortMode];
  // Sorts the fresh array in place; the caller's entries keep their order.
  return sortable.sort(compare).map(({ entry }) => entry);
}

export interface MediaGameOption {
  count: number;
  gameId: string;
  title: string;
}

/** The games that have entries, by title. */
export function listMediaGames(
  entries: readonly MediaEntry[],
  gamesById: GamesById,
): MediaGameOption[] {
  const countByGameId = new Map<string, number>();
  for (const { gameId } of entries) {
    countByGameId.set(gameId, (countByGameId.get(gameId) ?? 0) + 1);
  }
  // Counted by id, not title, so two missing games give two options called "Unknown game".
  return [...countByGameId]
    .map(([gameId, count]) => ({ count, gameId, title: getLibraryGameTitle(gameId, gamesById) }))
    .sort((a, b) => compareNames(a.title, b.title));
}

export function getLibraryGameTitle(gameId: string, gamesById: GamesById): string {
  return gamesById.get(gameId)?.title ?? "Unknown game";
}

export function normaliseMediaQuery(query: string): string {
  return query.trim().toLocaleLowerCase();
}

export function formatMediaSize(bytes: number): string {
  const mebibytes = bytes / (1024 * 1024);
  // 1,048,575 bytes are just under one mebibyte and give "1024 KB"; 0 bytes still give "1 KB".
  return mebibytes < 1
    ? `${Math.max(1, Math.round(bytes / 1024))} KB`
    : `${mebibytes.toFixed(1)} MB`;
}

const collator = new Intl.Collator(undefined, { sensitivity: "base" });

function compareNames(a: string, b: string): number {
  return collator.compare(a, b);
}
