/*
 * Joins a listing, a browser's filters and selection, and the games of the library into the values
 * that a media view renders. Entries and filters flow through memoized steps to the visible
 * entries, and the selected one is looked up among those. An effect reports that entry back to the
 * browser.
 */
import { useEffect, useMemo } from "react";
import { useStore } from "zustand";
import { selectLibraryGames, useDesktopHomeModel } from "../library/useDesktopHomeModel.ts";
import type { LibraryListing } from "./library-listing.ts";
import type { MediaBrowser } from "./media-browser.ts";
import {
  createGamesById,
  createMediaEntryKey,
  createVisibleMediaEntries,
  listMediaGames,
  type MediaEntry,
  type MediaEntryReader,
} from "./media-entries.ts";

/** What one library shows now. Something is selected as long as anything can be seen. */
export function useMediaEntries<Entry extends MediaEntry>(
  listing: LibraryListing<Entry>,
  browser: MediaBrowser<Entry>,
  reader: MediaEntryReader<Entry>,
) {
  const entries = useStore(listing.store, (state) => state.entries);
  const { gameId, query, selectedKey, sortMode } = useStore(browser.store);
  const gamesById = useGamesById();
  const games = useMemo(() => listMediaGames(entries, gamesById), [entries, gamesById]);
  // `reader` is among the dependencies, so callers should pass the same object on each render; a
  // new one would filter and sort again every time.
  const visibleEntries = useMemo(
    () => createVisibleMediaEntries(entries, reader, gamesById, { gameId, query, sortMode }),
    [entries, gameId, gamesById, query, reader, sortMode],
  );
  // When a filter hides the selected entry, the first visible one takes its place. It is undefined
  // only if nothing is visible.
  const selected =
    visibleEntries.find((entry) => createMediaEntryKey(entry) === selectedKey) ?? visibleEntries[0];
  // While the list is closed or loading, the entries may not be the final ones, so the fallback
  // isn't reported to the browser as the selection.
  const isListed = useStore(listing.store, ({ loading, open }) => open && !loading);
  useEffect(() => {
    if (isListed && selected) browser.keepShown(selected);
  }, [browser, isListed, selected]);
  return { entries, gameId, games, gamesById, selected, visibleEntries };
}

export function useGamesById() {
  const libraryGames = useDesktopHomeModel(selectLibraryGames);
  return useMemo(() => createGamesById(libraryGames), [libraryGames]);
}
