import type { LibraryGame } from "@retrovane/shared/library";
import type { FoundGame } from "./source-findings.ts";

/** One game of each content: the one that the user would miss most. */
export function dedupeLibraryGamesByContent(
  games: readonly LibraryGame[],
  foundGames: ReadonlyMap<string, FoundGame>,
): LibraryGame[] {
  const gameByContentKey = new Map<string, LibraryGame>();
  for (const game of games) {
    const contentKey = foundGames.get(game.id)?.contentKey;
    // A disc set is more than the disc that stands for it.
    const key = contentKey && !game.discSet ? contentKey : `id:${game.id}`;
    const rival = gameByContentKey.get(key);
    if (!rival || scoreDuplicateCandidate(game) > scoreDuplicateCandidate(rival)) {
      gameByContentKey.set(key, game);
    }
  }
  return [...gameByContentKey.values()];
}

function scoreDuplicateCandidate(game: LibraryGame): number {
  return (
    (game.remoteMetadata ? 8 : 0) +
    (game.coverAssetUrl ? 4 : 0) +
    (game.description.trim() ? 2 : 0) +
    (game.playMetrics.playCount > 0 ? 1 : 0)
  );
}
