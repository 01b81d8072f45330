import type { LibraryGame } from "@retrovane/shared/library";

/**
 * One game of each content: the one that the user would miss most. A disc that lies in a set needs no
 * game of its own; the set itself is more than the disc that stands for it.
 */
export function dedupeLibraryGamesByContent(
  games: readonly LibraryGame[],
  getContentKey: (gameId: string) => string,
): LibraryGame[] {
  const discs = games.flatMap((game) => game.discSet?.discs ?? []);
  const keysInSets = new Set(discs.map((disc) => getContentKey(disc.libraryGameId)));
  const gameByContentKey = new Map<string, LibraryGame>();
  for (const game of games) {
    const key = game.discSet ? `set:${game.id}` : getContentKey(game.id);
    if (keysInSets.has(key)) continue;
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
