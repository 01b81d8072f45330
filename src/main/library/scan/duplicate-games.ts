import type { LibraryGame } from "@retrovane/shared/library";

/** One game of each content: the one that the user would miss most. */
export async function dedupeLibraryGamesByContent(
  games: readonly LibraryGame[],
  resolveContentKey: (game: LibraryGame) => Promise<string | undefined>,
): Promise<LibraryGame[]> {
  const contentKeys = await Promise.all(games.map(resolveContentKey));
  const gameByKey = new Map<string, LibraryGame>();
  games.forEach((game, index) => {
    const key = contentKeys[index] ?? `id:${game.id}`;
    const rival = gameByKey.get(key);
    if (!rival || scoreDuplicateCandidate(game) > scoreDuplicateCandidate(rival)) {
      gameByKey.set(key, game);
    }
  });
  return [...gameByKey.values()];
}

function scoreDuplicateCandidate(game: LibraryGame): number {
  return (
    (game.remoteMetadata ? 8 : 0) +
    (game.coverAssetUrl ? 4 : 0) +
    (game.description.trim() ? 2 : 0) +
    (game.playMetrics.playCount > 0 ? 1 : 0)
  );
}
