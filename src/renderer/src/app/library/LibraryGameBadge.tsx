import type { LibraryGame } from "@retrovane/shared/library";
import { Badge } from "../../ui-kit/index.ts";
import { countDiscs, isNotPlayed } from "./library-game-presentation.ts";

export function LibraryGameBadge({ game }: { game: LibraryGame }) {
  if (countDiscs(game) > 1) return <Badge>{countDiscs(game)} DISC</Badge>;
  if (isNotPlayed(game)) return <Badge variant="new">NEW</Badge>;
  return game.coverAssetUrl === null ? <Badge>META</Badge> : null;
}
