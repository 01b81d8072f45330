/*
 * Picks at most one badge per game; the first match wins: several discs, then not played, then no
 * cover.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import { Badge } from "../../ui-kit/index.ts";
import { countDiscs } from "./library-game-presentation.ts";
import { isNotPlayed } from "./sort-and-filter-games.ts";

export function LibraryGameBadge({ game }: { game: LibraryGame }) {
  // An unplayed game with two discs shows "2 DISC", not "NEW".
  if (countDiscs(game) > 1) return <Badge aria-hidden="true">{countDiscs(game)} DISC</Badge>;
  if (isNotPlayed(game)) {
    return (
      <Badge variant="new" aria-hidden="true">
        NEW
      </Badge>
    );
  }
  return game.coverAssetUrl === null ? <Badge aria-hidden="true">META</Badge> : null;
}
