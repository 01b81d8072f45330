import { HardDrive } from "lucide-react";
import { memo, useDeferredValue, useLayoutEffect, useRef } from "react";
import { useStore } from "zustand";
import { Button, Content, EmptyState, SectionLabel } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import type { LibraryGameFilters } from "./filter-library-games.ts";
import { LibraryFilterBar } from "./LibraryFilterBar.tsx";
import { LibraryGameGallery } from "./LibraryGameGallery.tsx";
import { LibraryGameList } from "./LibraryGameList.tsx";
import { LibraryImportPanel } from "./LibraryImportPanel.tsx";
import styles from "./library.module.css";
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
  const shownGames = useStore(library.store, (state) => state.filteredLibraryGames);
  const choice = useStore(library.store, describeChoice);
  // The search box and the filters answer first; then the games are drawn.
  const games = useDeferredValue(shownGames);
  const ref = useStartForEach(useDeferredValue(choice));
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
function useStartForEach(choice: string) {
  const ref = useRef<HTMLDivElement>(null);
  const shownChoice = useRef(choice);
  useLayoutEffect(() => {
    const games = ref.current;
    const scroller = games?.parentElement;
    if (!scroller || choice === shownChoice.current) return;
    shownChoice.current = choice;
    const top = games.getBoundingClientRect().top - scroller.getBoundingClientRect().top;
    if (top < 0) scroller.scrollTop += top;
  }, [choice]);
  return ref;
}

const Gallery = memo(LibraryGameGallery);
const List = memo(LibraryGameList);

function NoGames() {
  const { library } = useApplication();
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
