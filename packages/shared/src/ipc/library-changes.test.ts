/*
 * Sends a series of libraries through `findLibraryChanges` and `applyLibraryChanges`, each based
 * on the one before. `sent` stands for the back end's memory and `received` for the page's, and
 * both have to move on in every round.
 */
import { expect, test } from "vitest";
import type { DesktopLibrarySnapshot, LibraryGame } from "../library/index.ts";
import { applyLibraryChanges, findLibraryChanges, type SentLibrary } from "./library-changes.ts";

const createGame = (id: string) => ({ genreTags: ["racing"], id, title: id }) as LibraryGame;

const createLibrary = (libraryGames: LibraryGame[]): DesktopLibrarySnapshot => ({
  featuredGameId: libraryGames[0]?.id ?? null,
  importedSources: libraryGames.slice(3).map(({ id }) => ({ gameCount: 0, path: id })),
  libraryGames,
  watchFolders: [{ gameCount: libraryGames.length, path: "/games" }],
});

/** Every round drops, edits, adds and moves other games, and leaves most as they are. */
function changeGames(games: LibraryGame[], round: number): LibraryGame[] {
  const changed = games.flatMap((game, index) => {
    // In round 0, game 0 is dropped, game 10 edited (70 % 23 is 1) and game 20 gets a new one
    // before it (140 % 23 is 2).
    const change = (index * 7 + round * 5) % 23;
    if (change === 0) return [];
    if (change === 1) return [{ ...game, title: `${game.title}, edited` }];
    if (change === 2) return [createGame(`${round}-${index}`), game];
    return [game];
  });
  // The splice runs first and takes up to three games out of `changed`, so the spread after it
  // holds only the rest.
  return [...changed.splice((round * 11) % 40, 3), ...changed];
}

test("a library is whole again after each change, though only what is new has crossed", () => {
  const many = Array.from({ length: 50 }, (_, index) => createGame(`${index}`));
  const libraries = [createLibrary([]), createLibrary(many)];
  for (let round = 0, games = many; round < 50; round += 1) {
    games = changeGames(games, round);
    libraries.push(createLibrary(games));
    // The repeat passes the very same array, which crosses as null. After the empty library every
    // game has to cross whole again.
    if (round % 10 === 0) libraries.push(createLibrary(games), createLibrary([]));
  }
  let sent: SentLibrary | undefined;
  let received: SentLibrary | undefined;
  for (const [number, library] of libraries.entries()) {
    const before = sent?.library.libraryGames ?? [];
    const beforeInPage = received?.library.libraryGames ?? [];
    const next = { library, number };
    const changes = findLibraryChanges(next, sent);
    const crossed = changes.libraryGames?.filter((game) => typeof game === "object") ?? [];
    expect(crossed).toEqual(library.libraryGames.filter((game) => !before.includes(game)));
    // The trip through JSON gives the page objects of its own, as a real crossing would.
    received = applyLibraryChanges(JSON.parse(JSON.stringify(changes)), received);
    expect(received).toEqual(next);
    const kept = received?.library.libraryGames.filter((game) => beforeInPage.includes(game));
    // Games that crossed as places must still be the page's earlier objects, not equal copies.
    expect(kept).toHaveLength(library.libraryGames.length - crossed.length);
    sent = next;
  }
});
