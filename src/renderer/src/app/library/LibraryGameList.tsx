/*
 * Shows the games as rows under a fixed set of column heads. As in the gallery, useLazyGames turns
 * the games and a row component into the items of the list, and each row asks libraryView.store
 * whether it is pointed at. Playing is done by a button that spans the row's content, the other
 * actions by the menu next to it.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import { memo } from "react";
import { useStore } from "zustand";
import { classNames, ListHead, ListHeadCell, ListView, Thumbnail } from "../../ui-kit/index.ts";
import { PlatformIcon } from "../platform-icons/PlatformIcon.tsx";
import { useApplication } from "../root/ApplicationContext.ts";
import { LibraryGameTitle } from "./LibraryGameTitle.tsx";
import {
  createGenreSummary,
  createLibraryGameGenreLabels,
  getArtBackground,
  getSourceKindLabel,
  getSourceLabel,
} from "./library-game-presentation.ts";
import styles from "./library-games.module.css";
import { RomCardActionsMenu } from "./RomCardActionsMenu.tsx";
import { useHoverTooltip } from "./useHoverTooltip.ts";
import { type DrawnGameProps, useLazyGames } from "./useLazyGames.tsx";

/**
 * Heads and row cells line up because they share systemColumn and sourceColumn: a column added,
 * moved or removed here needs the same change in the row. The last head has no text since the rows
 * end in their actions menu there.
 */
export function LibraryGameList({ games }: { games: readonly LibraryGame[] }) {
  return (
    <div>
      <ListHead>
        <ListHeadCell flex className={styles.gameHead}>
          GAME
        </ListHeadCell>
        <ListHeadCell className={styles.systemColumn}>SYSTEM</ListHeadCell>
        <ListHeadCell className={styles.sourceColumn}>SOURCE</ListHeadCell>
        <ListHeadCell width={38} />
      </ListHead>
      <ListView className={styles.list} lazyItems={useLazyGames(games, LibraryGameListRow)} />
    </div>
  );
}

const LibraryGameListRow = memo(function LibraryGameListRow({
  game,
  platformLabel,
}: DrawnGameProps) {
  const { libraryView } = useApplication();
  // Compares inside the selector, so a row is redrawn when it gains or loses the pointer, not each
  // time the tooltip moves to some other row.
  const isPointedAt = useStore(
    libraryView.store,
    ({ hoveredLibraryGameTooltip }) => hoveredLibraryGameTooltip?.gameId === game.id,
  );
  // The menu stays outside the button, as HTML allows no button within a button. The "detail"
  // variant makes the tooltip show the cover, which the row itself leaves out.
  return (
    <div className={styles.row} {...useHoverTooltip(game.id, "detail")}>
      <button
        type="button"
        className={styles.rowButton}
        onClick={() => libraryView.playLibraryGame(game.id)}
      >
        <Thumbnail size={38} shape="soft" style={{ background: getArtBackground(game) }}>
          <PlatformIcon platformId={game.systemId} size="list" label={platformLabel} />
        </Thumbnail>
        <span className={styles.names}>
          <span className={styles.rowTitle}>
            <LibraryGameTitle title={game.title} active={isPointedAt} />
          </span>
          <span className={styles.genres}>
            {createGenreSummary(createLibraryGameGenreLabels(game))}
          </span>
        </span>
        <span className={classNames(styles.cell, styles.systemColumn)}>{platformLabel}</span>
        <span className={classNames(styles.cell, styles.sourceColumn)}>
          {getSourceLabel(game)}
          <span className={styles.kind}>{getSourceKindLabel(game)}</span>
        </span>
      </button>
      <RomCardActionsMenu game={game} />
    </div>
  );
});
