/*
 * Gives a virtual list what it needs to draw games on demand: their count, the position of a key
 * and the element for an index. Keys are game ids, in the elements as in the lookup.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import type { ComponentType } from "react";
import { getPlatformLabel } from "./library-game-presentation.ts";
import { usePlatformLabels } from "./useDesktopHomeModel.ts";

export interface DrawnGameProps {
  game: LibraryGame;
  platformLabel: string;
}

/** The cards or rows of a gallery or list, made only where they are drawn. */
export function useLazyGames(
  games: readonly LibraryGame[],
  DrawnGame: ComponentType<DrawnGameProps>,
) {
  const platformLabels = usePlatformLabels();
  return {
    count: games.length,
    // Gives -1 for a game that is no longer listed.
    find: (key: string) => games.findIndex(({ id }) => id === key),
    // An index past the end gives undefined instead of an element.
    make: (index: number) => {
      const game = games[index];
      return (
        game && (
          <DrawnGame
            key={game.id}
            game={game}
            platformLabel={getPlatformLabel(game, platformLabels)}
          />
        )
      );
    },
  };
}
