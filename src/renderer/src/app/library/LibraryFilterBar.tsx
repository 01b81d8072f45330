/*
 * Lets the user narrow the library by genre and choose its order. The sort key and the selected
 * genre ids live in library.store; the controls read them there and write through methods of
 * library, so the components hold no state of their own. The genres on offer are derived from the
 * games in the home model, not from a fixed list.
 */
import { useMemo } from "react";
import { useStore } from "zustand";
import { Chip, Count, FilterBar, Select } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./library.module.css";
import { createAvailableGenreFilters, getGenreCount } from "./library-counts.ts";
import type { LibrarySortKey } from "./sort-and-filter-games.ts";
import { selectLibraryGames, useDesktopHomeModel } from "./useDesktopHomeModel.ts";

const librarySortOptions: { label: string; value: LibrarySortKey }[] = [
  { label: "A-Z", value: "az" },
  { label: "Recently Played", value: "recent" },
  { label: "System", value: "system" },
];

export function LibraryFilterBar() {
  const { library } = useApplication();
  const sortKey = useStore(library.store, (state) => state.sortKey);
  return (
    <FilterBar
      label="Genres:"
      rightLabel="SORT:"
      right={
        <Select
          aria-label="Sort library"
          options={librarySortOptions}
          value={sortKey}
          onChange={library.selectSortKey}
        />
      }
    >
      <GenreChips />
    </FilterBar>
  );
}

function GenreChips() {
  const { library } = useApplication();
  const selectedIds = useStore(library.store, (state) => state.selectedGenreIds);
  const libraryGames = useDesktopHomeModel(selectLibraryGames);
  // Depends on the games alone, so toggling a chip neither recounts nor changes the numbers: a
  // count ignores the genres selected at the moment.
  const genres = useMemo(
    () =>
      createAvailableGenreFilters(libraryGames).map(({ id, label }) => ({
        count: getGenreCount(id, libraryGames),
        id,
        label,
      })),
    [libraryGames],
  );
  // Has to stay below the hooks, which must run in the same order on each render, with or without
  // genres.
  if (genres.length === 0) return <span className={styles.soft}>No genre tags yet</span>;
  return (
    <>
      <Chip active={selectedIds.length === 0} onClick={library.clearGenreFilters}>
        All
      </Chip>
      {genres.map(({ count, id, label }) => (
        <Chip
          key={id}
          active={selectedIds.includes(id)}
          onClick={() => library.toggleGenreFilter(id)}
        >
          {label} <Count active={selectedIds.includes(id)}>{count}</Count>
        </Chip>
      ))}
    </>
  );
}
