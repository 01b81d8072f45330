/*
 * Draws the main column: import panel, filters, and the games that pass them as a gallery or a
 * list. The games come from the library store already filtered, and may be drawn a little after
 * the choice that led to them. When a new choice's games appear, the column scrolls back to their
 * start; other changes leave the position alone. An empty view offers a way on that depends on
 * whether the library itself is empty.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import { HardDrive } from "lucide-react";
import { memo, useLayoutEffect, useRef } from "react";
import { useStore } from "zustand";
import { Button, Content, EmptyState, SectionLabel } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import { LibraryFilterBar } from "./LibraryFilterBar.tsx";
import { LibraryGameGallery } from "./LibraryGameGallery.tsx";
import { LibraryGameList } from "./LibraryGameList.tsx";
import { LibraryImportPanel } from "./LibraryImportPanel.tsx";
import styles from "./library.module.css";
import type { LibraryGameFilters } from "./sort-and-filter-games.ts";
import { useAfterInput } from "./useAfterInput.ts";
import { selectLibraryGames, useDesktopHomeModel } from "./useDesktopHomeModel.ts";

export function LibraryBrowserPanel() {
  return (
    <Content className={styles.browser}>
      <LibraryImportPanel />
      <LibraryFilterBar />
      <LibraryGames />
    </Content>
  );
}

function LibraryGames() {
  const { library } = useApplication();
  const viewMode = useStore(library.store, (state) => state.viewMode);
  const selectedCount = useStore(library.store, (state) => state.selectedPlatformIds.length);
  const games = useAfterInput(useStore(library.store, (state) => state.filteredLibraryGames));
  // Reads the choice without subscribing to it, since it only matters in the drawing that brings
  // other games.
  const ref = useStartForEach(games, describeChoice(library.store.getState()));
  const Games = viewMode === "gallery" ? Gallery : List;
  return (
    <div ref={ref}>
      <SectionLabel withLine>
        {selectedCount === 0 ? "All systems" : `${selectedCount} systems selected`} - {games.length}{" "}
        titles
      </SectionLabel>
      {games.length === 0 ? <NoGames /> : <Games games={games} />}
    </div>
  );
}

/**
 * One string can be compared by value, where the arrays would differ by identity. Selected
 * platforms a and b, for example, become the part "a,b".
 */
function describeChoice(state: LibraryGameFilters): string {
  const { activeNavigationFilterId, searchQuery, selectedGenreIds, selectedPlatformIds, sortKey } =
    state;
  return [
    activeNavigationFilterId,
    selectedGenreIds,
    selectedPlatformIds,
    sortKey,
    searchQuery,
  ].join("|");
}

/** Whoever has scrolled down sees the first of the games that another choice shows. */
function useStartForEach(games: readonly LibraryGame[], choice: string) {
  const ref = useRef<HTMLDivElement>(null);
  const shownChoice = useRef(choice);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a choice shows once its games do
  useLayoutEffect(() => {
    const list = ref.current;
    // The parent has to be the element that scrolls, so another element put between the two would
    // stop the scrolling.
    const scroller = list?.parentElement;
    // A refreshed library brings new games under the same choice and must not move the reader. Nor
    // does the first drawing, or the return from a game, as the choice is then the one already
    // noted.
    if (!scroller || choice === shownChoice.current) return;
    shownChoice.current = choice;
    const top = list.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
    // With the list's top at -300 and the column's at 100, top is -400, and a scrollTop of 1000
    // becomes 600: the list then starts at the column's edge. From 0 up its start isn't above the
    // edge, and nothing moves.
    if (top < 0) scroller.scrollTop += top;
  }, [games]);
  return ref;
}

/**
 * Wrapped once out here, so the component types stay the same between drawings. A new count or
 * label then doesn't redraw the games while their array is unchanged.
 */
const Gallery = memo(LibraryGameGallery);
const List = memo(LibraryGameList);

function NoGames() {
  const { library } = useApplication();
  // Looks at all games and not the filtered ones: showing all would not help an empty library, so
  // that one gets a folder to watch instead.
  const isLibraryEmpty = useDesktopHomeModel(selectLibraryGames).length === 0;
  const isImporting = useStore(library.store, (state) => state.importActive);
  return (
    <div className={styles.noGames}>
      <EmptyState
        icon={<HardDrive aria-hidden="true" />}
        message="No games in this view."
        hint="Drop games here or use Add Games."
      />
      {isLibraryEmpty ? (
        <Button size="md" disabled={isImporting} onClick={library.addWatchFolder}>
          Watch a Folder
        </Button>
      ) : (
        <Button size="md" onClick={library.showAllGames}>
          Show All Games
        </Button>
      )}
    </div>
  );
}
