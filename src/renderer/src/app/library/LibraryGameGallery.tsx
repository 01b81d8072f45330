/*
 * Shows the games as a grid of cards that start their game. LibraryGameGallery hands the games and
 * GameCard to useLazyGames and gives the result to Gallery. The card then joins cover, badge,
 * title and platform from the game it was given, and asks libraryView.store whether it is the one
 * pointed at.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import { memo } from "react";
import { useStore } from "zustand";
import { Card, Gallery } from "../../ui-kit/index.ts";
import { PlatformIcon } from "../platform-icons/PlatformIcon.tsx";
import { useApplication } from "../root/ApplicationContext.ts";
import { LibraryGameBadge } from "./LibraryGameBadge.tsx";
import { LibraryGameCoverArt } from "./LibraryGameCoverArt.tsx";
import { LibraryGameTitle } from "./LibraryGameTitle.tsx";
import { getArtBackground } from "./library-game-presentation.ts";
import styles from "./library-games.module.css";
import { RomCardActionsMenu } from "./RomCardActionsMenu.tsx";
import { isNotPlayed } from "./sort-and-filter-games.ts";
import { useHoverTooltip } from "./useHoverTooltip.ts";
import { type DrawnGameProps, useLazyGames } from "./useLazyGames.tsx";

export function LibraryGameGallery({ games }: { games: readonly LibraryGame[] }) {
  return <Gallery className={styles.gallery} lazyItems={useLazyGames(games, GameCard)} />;
}

/**
 * Defined once at module level and memoized: a card is drawn again for a new game object or
 * platform label, or when a value it reads from a store or context changes, not just because the
 * list around it was drawn.
 */
const GameCard = memo(function GameCard({ game, platformLabel }: DrawnGameProps) {
  const { libraryView } = useApplication();
  // Yields a boolean, not the tooltip state, so moving the pointer from one card to the next
  // redraws these two and leaves the others alone.
  const isPointedAt = useStore(
    libraryView.store,
    ({ hoveredLibraryGameTooltip }) => hoveredLibraryGameTooltip?.gameId === game.id,
  );
  const playState = isNotPlayed(game) ? "NEW" : "PLAYED";
  const play = () => libraryView.playLibraryGame(game.id);
  // The menu lies beside the card, not in it, while the hover handlers sit on the frame around
  // both.
  return (
    <div className={styles.cardFrame} {...useHoverTooltip(game.id, "compact")}>
      <Card
        className={styles.card}
        aria-label={`Play ${game.title}`}
        aria-description={`${platformLabel}, ${playState.toLowerCase()}`}
        art={<LibraryGameCoverArt game={game} />}
        artBackground={getArtBackground(game)}
        badge={<LibraryGameBadge game={game} />}
        title={<LibraryGameTitle title={game.title} active={isPointedAt} />}
        console={
          <span className={styles.console} aria-hidden="true">
            <PlatformIcon platformId={game.systemId} size="indicator" label={platformLabel} />
            <span className={styles.consoleLabel}>{platformLabel}</span>
          </span>
        }
        rating={
          <span className={styles.rating} aria-hidden="true">
            {playState}
          </span>
        }
        onClick={play}
        onPlay={play}
      />
      <RomCardActionsMenu game={game} />
    </div>
  );
});
