/*
 * Draws the search, game and sort controls of a media library and the count of what they leave
 * visible. The controls read query and sort mode from the browser's store and write through
 * browser.filter, handing over just the field that changed. The chosen game and the counts arrive
 * as props instead, worked out by the caller. MediaFilterBar frames whatever filters it gets as
 * children; TextAndGameFilters is one such set, and FilterField labels a single control.
 */
import { type ReactNode, useId } from "react";
import { useStore } from "zustand";
import { Input, Select } from "../../ui-kit/index.ts";
import type { MediaBrowser } from "./media-browser.ts";
import type { MediaEntry, MediaGameOption, MediaLibrarySortMode } from "./media-entries.ts";
import styles from "./media-library.module.css";

/**
 * The Record type makes a sort mode without a label a compile error.
 */
const sortLabels: Record<MediaLibrarySortMode, string> = {
  newest: "Newest first",
  oldest: "Oldest first",
  "game-title": "Game title",
  system: "System",
};

/**
 * Stands for no game among the Select's string values; browser.filter receives null in its place.
 */
const allGames = "";

interface MediaFilterBarProps<Entry extends MediaEntry> {
  browser: MediaBrowser<Entry>;
  /** In lower case, such as "clips". */
  things: string;
  /** What they are called once counted. */
  counted?: string;
  totalCount: number;
  /**
   * Equal to totalCount it gives a text such as "12 clips", otherwise "3 of 12" without the noun.
   */
  visibleCount: number;
  sortModes?: readonly MediaLibrarySortMode[];
  children: ReactNode;
}

/** How a library is searched and sorted, and how much of it is seen. */
export function MediaFilterBar<Entry extends MediaEntry>({
  browser,
  things,
  counted = things,
  totalCount,
  visibleCount,
  sortModes = ["newest", "oldest", "game-title", "system"],
  children,
}: MediaFilterBarProps<Entry>) {
  const sortMode = useStore(browser.store, (state) => state.sortMode);
  return (
    <section aria-label={`Filters for ${things}`} className={styles.filters}>
      {children}
      <FilterField label="Sort">
        <Select
          aria-label={`Sort ${things}`}
          options={sortModes.map((value) => ({ label: sortLabels[value], value }))}
          size="md"
          value={sortMode}
          width={150}
          onChange={(chosen) => browser.filter({ sortMode: chosen })}
        />
      </FilterField>
      <p className={styles.count}>
        <strong>{visibleCount}</strong> {visibleCount === totalCount ? counted : `of ${totalCount}`}
      </p>
    </section>
  );
}

interface TextAndGameFiltersProps<Entry extends MediaEntry> {
  browser: MediaBrowser<Entry>;
  /**
   * Null when no game is chosen, which selects the All games option.
   */
  gameId: string | null;
  games: readonly MediaGameOption[];
  placeholder: string;
  things: string;
  /**
   * Counts the whole library, not the matches, as it labels the choice that lifts the game filter.
   */
  totalCount: number;
}

export function TextAndGameFilters<Entry extends MediaEntry>({
  browser,
  gameId,
  games,
  placeholder,
  things,
  totalCount,
}: TextAndGameFiltersProps<Entry>) {
  const query = useStore(browser.store, (state) => state.query);
  return (
    <>
      <FilterField label="Search" isWide>
        <Input
          aria-label={`Search ${things}`}
          placeholder={placeholder}
          type="search"
          value={query}
          onChange={(event) => browser.filter({ query: event.target.value })}
        />
      </FilterField>
      <FilterField label="Game">
        <Select
          aria-label={`Filter ${things} by game`}
          options={[
            { label: `All games (${totalCount})`, value: allGames },
            ...games.map(({ count, gameId: value, title }) => ({
              label: `${title} (${count})`,
              value,
            })),
          ]}
          size="md"
          value={gameId ?? allGames}
          width={210}
          onChange={(chosen) => browser.filter({ gameId: chosen || null })}
        />
      </FilterField>
    </>
  );
}

export function FilterField({
  label,
  isWide = false,
  children,
}: {
  label: string;
  isWide?: boolean;
  children: ReactNode;
}) {
  // Ties the group to its visible label; a generated id stays unique with several fields on one
  // page.
  const id = useId();
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields of a form
    <div role="group" aria-labelledby={id} className={isWide ? styles.wideField : styles.field}>
      <span id={id}>{label}</span>
      {children}
    </div>
  );
}
