/*
 * Draws a single tooltip for the whole library. libraryView.store says which game is pointed at,
 * where, and in which variant; the game's own data is looked up in the home model on each render,
 * so the tooltip follows changes to the game and disappears once the game is gone. ShownTooltip
 * does the placing and drawing.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import { useRef } from "react";
import { createPortal } from "react-dom";
import { useStore } from "zustand";
import { Badge, usePopupStyle } from "../../ui-kit/index.ts";
import { useApplication } from "../root/ApplicationContext.ts";
import styles from "./hover-tooltip.module.css";
import { LibraryGameCoverArt } from "./LibraryGameCoverArt.tsx";
import {
  createLibraryGameGenreLabels,
  getArtBackground,
  getPlatformLabel,
} from "./library-game-presentation.ts";
import type { LibraryGameHoverTooltipState } from "./library-view.ts";
import { placeHoverTooltip } from "./place-hover-tooltip.ts";
import {
  selectLibraryGames,
  useDesktopHomeModel,
  usePlatformLabels,
} from "./useDesktopHomeModel.ts";

const maxVisibleGenreLabels = 4;

/** What there is to say about the game that is pointed at. */
export function LibraryGameHoverTooltip() {
  const { libraryView } = useApplication();
  const tooltip = useStore(libraryView.store, (state) => state.hoveredLibraryGameTooltip);
  const libraryGames = useDesktopHomeModel(selectLibraryGames);
  // Without a tooltip there is no search, and an id that isn't in the library finds nothing; both
  // end in null below.
  const game = tooltip && libraryGames.find(({ id }) => id === tooltip.gameId);
  return game ? <ShownTooltip key={game.id} game={game} {...tooltip} /> : null;
}

function ShownTooltip({
  anchor,
  game,
  variant,
}: LibraryGameHoverTooltipState & { game: LibraryGame }) {
  const platformLabel = getPlatformLabel(game, usePlatformLabels());
  // useRef takes its argument on the first render only. The key by game id mounts a new tooltip
  // for another game, which is how that game's anchor gets in here.
  const anchorRef = useRef(anchor);
  const style = usePopupStyle(true, anchorRef, placeHoverTooltip);
  // Drawn into the body so that a scrolling or clipping ancestor in the library can't cut it off.
  return createPortal(
    <div role="tooltip" className={styles.tooltip} data-variant={variant} style={style}>
      {variant === "detail" && (
        <div className={styles.art} style={{ background: getArtBackground(game) }}>
          <LibraryGameCoverArt game={game} />
        </div>
      )}
      <div className={styles.text}>
        <span className={styles.platform}>{platformLabel}</span>
        <strong className={styles.title}>{game.title}</strong>
        <span className={styles.genres}>
          {renderGenreLabels(createLibraryGameGenreLabels(game))}
        </span>
      </div>
    </div>,
    document.body,
  );
}

function renderGenreLabels(genreLabels: readonly string[]) {
  if (genreLabels.length === 0) return <Badge>No genres</Badge>;
  // Six labels give four badges and "+2"; with three the result is -1 and no extra badge is drawn.
  // Labels serve as keys, so they have to be unique.
  const hiddenCount = genreLabels.length - maxVisibleGenreLabels;
  return (
    <>
      {genreLabels.slice(0, maxVisibleGenreLabels).map((label) => (
        <Badge key={label}>{label}</Badge>
      ))}
      {hiddenCount > 0 && <Badge>+{hiddenCount}</Badge>}
    </>
  );
}
