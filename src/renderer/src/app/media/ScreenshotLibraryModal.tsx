/*
 * Shows the screenshot library as a grid of captures with a preview, a lightbox and a search field
 * that also picks a game. useMediaEntries works out the visible entries and the selection from the
 * listing, the browser's state and the reader. Arrow keys, the preview and the lightbox share one
 * step function, which hands the visible entries and the selection to the viewer. When the index
 * of the selection changes, an effect scrolls its card into view.
 */
import type { ScreenshotLibraryEntry } from "@retrovane/shared/emulation";
import { Camera, FolderOpen, ImageOff, X } from "lucide-react";
import { useEffect, useEffectEvent, useMemo, useRef } from "react";
import { useStore } from "zustand";
import {
  Badge,
  Button,
  Gallery,
  Search,
  type SearchResult,
  SectionLabel,
} from "../../ui-kit/index.ts";
import { formatDateTime } from "../format-date.ts";
import { PlatformIcon } from "../platform-icons/PlatformIcon.tsx";
import { useApplication } from "../root/ApplicationContext.ts";
import { FilterField, MediaFilterBar } from "./MediaFilterBar.tsx";
import { MediaLibraryModal } from "./MediaLibraryModal.tsx";
import {
  createMediaEntryKey,
  type GamesById,
  getLibraryGameTitle,
  type MediaEntryReader,
  type MediaGameOption,
  normaliseMediaQuery,
} from "./media-entries.ts";
import libraryStyles from "./media-library.module.css";
import { ScreenshotLightbox } from "./ScreenshotLightbox.tsx";
import { ScreenshotPreview } from "./ScreenshotPreview.tsx";
import styles from "./screenshots.module.css";
import { scrollCardIntoView } from "./scroll-card-into-view.ts";
import { useMediaEntries } from "./useMediaEntries.ts";

const screenshotReader: MediaEntryReader<ScreenshotLibraryEntry> = {
  getGameTitle: ({ gameId }, gamesById) => getLibraryGameTitle(gameId, gamesById),
  getSearchTexts: ({ fileName, gameId }, gamesById) => {
    const game = gamesById.get(gameId);
    // A game absent from gamesById adds nothing, but its captures can still be found by file name
    // or game id.
    return [...(game ? [game.title, game.fileName, game.systemId] : []), fileName, gameId];
  },
  getSystem: ({ gameId }, gamesById) => gamesById.get(gameId)?.systemId ?? "",
  getTime: ({ capturedAt }) => capturedAt,
};

/**
 * Counts games alone; the All games row comes on top, so at most nine results appear.
 */
const mostGamesShown = 8;
/**
 * The id of the row that lifts the game filter. It must not equal a real game id, and it is turned
 * into null before it reaches the browser.
 */
const allGamesId = "__all_screenshot_games__";

export function ScreenshotLibraryModal() {
  const { screenshotBrowser, screenshots, screenshotViewer } = useApplication();
  const { entries, gameId, games, gamesById, selected, visibleEntries } = useMediaEntries(
    screenshots.listing,
    screenshotBrowser,
    screenshotReader,
  );
  const isOpen = useStore(screenshots.listing.store, ({ open }) => open);
  // The wrapper around Gallery, whose first child element is taken to be the grid of cards.
  const capturesRef = useRef<HTMLDivElement>(null);
  const step = (direction: -1 | 1) => screenshotViewer.step(visibleEntries, selected, direction);

  // An effect event sees the entries and selection of the latest draw, so the listener need not be
  // replaced whenever those change.
  const stepByKey = useEffectEvent((event: KeyboardEvent) => {
    const direction = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    // In a text field the arrows move the caret, so they must not step.
    const isTyping = event.target instanceof HTMLElement && event.target.matches("input, textarea");
    // A key that another handler has already used is left alone too, and with nothing visible
    // there is nowhere to step.
    if (!direction || isTyping || event.defaultPrevented || visibleEntries.length === 0) return;
    event.preventDefault();
    step(direction as -1 | 1);
  });
  useEffect(() => {
    if (!isOpen) {
      // Closing the library also leaves the large view, so the next opening does not start in it.
      screenshotViewer.setLarge(false);
      return;
    }
    // Listening on window makes stepping work without the focus being on a card. The cleanup
    // removes this very function on closing or unmounting.
    window.addEventListener("keydown", stepByKey);
    return () => window.removeEventListener("keydown", stepByKey);
  }, [isOpen, screenshotViewer]);

  // The search is by identity; -1 covers both no selection and one that is not among the visible
  // entries.
  const selectedIndex = selected ? visibleEntries.indexOf(selected) : -1;
  // Depends on the index, not the entry, so a redraw that leaves the selection in place does not
  // scroll again. The grid is missing when the library is empty or nothing matches. What
  // scrollCardIntoView returns becomes the effect's cleanup.
  useEffect(() => {
    const grid = capturesRef.current?.firstElementChild;
    if (!isOpen || !grid || selectedIndex < 0) return;
    return scrollCardIntoView(grid, selectedIndex);
  }, [isOpen, selectedIndex]);

  return (
    <>
      <MediaLibraryModal
        title="Screenshot Library"
        things="screenshots"
        listing={screenshots.listing}
        visibleCount={visibleEntries.length}
        headerActions={
          <>
            <Badge>
              {visibleEntries.length === entries.length
                ? `${entries.length} saved`
                : `${visibleEntries.length} of ${entries.length}`}
            </Badge>
            <Button
              disabled={!selected}
              onClick={() => selected && screenshots.revealScreenshot(selected)}
            >
              <FolderOpen size={14} aria-hidden="true" />
              Show Selected
            </Button>
          </>
        }
        filters={
          <MediaFilterBar
            browser={screenshotBrowser}
            things="screenshots"
            counted="captures"
            totalCount={entries.length}
            visibleCount={visibleEntries.length}
          >
            <GameSearch
              gameId={gameId}
              games={games}
              gamesById={gamesById}
              totalCount={entries.length}
            />
          </MediaFilterBar>
        }
        emptyIcon={<ImageOff size={42} />}
        emptyMessage="No screenshots yet."
        emptyHint="Use the camera button while a game is running."
        preview={
          selected && (
            <ScreenshotPreview gamesById={gamesById} screenshot={selected} onStep={step} />
          )
        }
        browser={
          <section aria-label="Captures" className={libraryStyles.browser}>
            <SectionLabel withLine>Captures</SectionLabel>
            <div ref={capturesRef}>
              <Gallery className={styles.grid}>
                {visibleEntries.map((screenshot) => (
                  <button
                    key={createMediaEntryKey(screenshot)}
                    type="button"
                    aria-pressed={screenshot === selected}
                    className={styles.card}
                    onClick={() => screenshotBrowser.select(screenshot)}
                  >
                    <img src={screenshot.imageUrl} alt="" loading="lazy" />
                    <strong>{getLibraryGameTitle(screenshot.gameId, gamesById)}</strong>
                    <span>{formatDateTime(screenshot.capturedAt)}</span>
                  </button>
                ))}
              </Gallery>
            </div>
          </section>
        }
      />
      {isOpen && selected && (
        <ScreenshotLightbox gamesById={gamesById} screenshot={selected} onStep={step} />
      )}
    </>
  );
}

interface GameSearchProps {
  gameId: string | null;
  games: readonly MediaGameOption[];
  gamesById: GamesById;
  totalCount: number;
}

/** Searches as one types, and offers the games to choose one. */
function GameSearch({ gameId, games, gamesById, totalCount }: GameSearchProps) {
  const { screenshotBrowser } = useApplication();
  const query = useStore(screenshotBrowser.store, (state) => state.query);
  const results = useMemo(
    () => createScreenshotGameSearchResults(games, gamesById, query, totalCount),
    [games, gamesById, query, totalCount],
  );
  // Undefined without a game filter, and also when the filtered game is not among the options.
  const chosen = games.find((game) => game.gameId === gameId);
  // Choosing a game clears the query: the text typed to find the game would otherwise go on
  // filtering its captures. The All games row and the clear button reset both filters.
  return (
    <FilterField label="Search or game" isWide>
      <div className={styles.search}>
        <Search
          aria-label="Search screenshots or choose a game"
          highlightFirst={false}
          maxResultsHeight={280}
          placeholder={
            chosen ? "Search within selected game" : "Search title, system, file, or choose a game"
          }
          results={results}
          resultsLabel="Games"
          value={query}
          onChange={(event) => screenshotBrowser.filter({ query: event.target.value })}
          onResultSelect={({ id }) =>
            screenshotBrowser.filter({ gameId: id === allGamesId ? null : id, query: "" })
          }
        />
        {chosen && (
          <Button
            active
            aria-label="Clear selected game filter"
            onClick={() => screenshotBrowser.filter({ gameId: null, query: "" })}
          >
            {chosen.title} ({chosen.count})
            <X size={12} aria-hidden="true" />
          </Button>
        )}
      </div>
    </FilterField>
  );
}

export function createScreenshotGameSearchResults(
  games: readonly MediaGameOption[],
  gamesById: GamesById,
  query: string,
  totalCount: number,
): SearchResult[] {
  const wanted = normaliseMediaQuery(query);
  const found = games.flatMap(({ count, gameId }) => {
    const game = gamesById.get(gameId);
    // An empty array adds nothing in flatMap, so games missing from gamesById are left out.
    if (!game) return [];
    // Joined into one text, so a query can match across neighbouring fields, such as the end of a
    // title and the start of a file name.
    const text = [game.title, game.fileName, game.description, game.systemId].join(" ");
    // If wanted is empty, includes gives true and all known games stay.
    if (!text.toLocaleLowerCase().includes(wanted)) return [];
    return {
      icon: <PlatformIcon platformId={game.systemId} />,
      id: gameId,
      meta: String(count),
      subtitle: `${game.systemId.toUpperCase()} / ${count} capture${count === 1 ? "" : "s"}`,
      title: game.title,
    };
  });
  // The first row is there even when no game matches. With 12 matches, slice keeps the first 8 in
  // the order of games, and the result has 9 rows.
  return [
    {
      icon: <Camera size={15} aria-hidden="true" />,
      id: allGamesId,
      meta: "All",
      subtitle: "Show every saved capture",
      title: `All games (${totalCount})`,
    },
    ...found.slice(0, mostGamesShown),
  ];
}
