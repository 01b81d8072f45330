/*
 * Sends requests from two windows through the shortened library handlers and checks what each one
 * gets. The order of the requests matters, as each reply is measured against the last library sent
 * to that same window.
 */
import type { LibraryChanges } from "@retrovane/shared/ipc";
import type { LibraryGame } from "@retrovane/shared/library";
import { expect, it, vi } from "vitest";
import { FakeWindow } from "../windows/testing/fake-window.ts";
import { handleRequests, type PageRequestHandlers } from "./handle-requests.ts";
import { replyWithLibraryChanges } from "./library-replies.ts";
import { receivePageRequests } from "./testing/page-requests.ts";

const { ask } = receivePageRequests();
const games = ["Fox", "Moss", "Star"].map((title) => ({ title }) as LibraryGame);
const getLibrary = vi.fn(async () => ({ importedSources: [], libraryGames: games }));
handleRequests(
  replyWithLibraryChanges({
    deleteLibraryGame: getLibrary,
    getLibrarySnapshot: getLibrary,
    getWholeLibrarySnapshot: getLibrary,
    // Gives no library, so its reply must pass through untouched.
    reportLibraryShown: () => undefined,
  } as unknown as PageRequestHandlers<"library">),
);

it("sends each page what has changed since its own last library, and the whole when asked", async () => {
  const [window, other] = [new FakeWindow(), new FakeWindow()];
  const askGames = async (...[key, from]: [Parameters<typeof ask>[0], FakeWindow]) =>
    ((await ask(key, undefined, { window: from })) as LibraryChanges).libraryGames;

  expect(await askGames("getLibrarySnapshot", window)).toEqual(games);
  const libraryGames = games.slice(1);
  getLibrary.mockResolvedValue({ importedSources: [], libraryGames });
  // The single rejection is used up before the lasting value, so the first delete fails and later
  // requests get two games.
  getLibrary.mockRejectedValueOnce(new Error("The game is being played."));
  await expect(askGames("deleteLibraryGame", window)).rejects.toThrow("The game is being played.");
  expect(await ask("reportLibraryShown", undefined, { window })).toBeUndefined();
  // The numbers are places in the window's last list, where Moss was 1 and Star 2. The failed
  // delete must not have changed that list.
  expect(await askGames("deleteLibraryGame", window)).toEqual([1, 2]);
  expect(await askGames("getLibrarySnapshot", other)).toEqual(libraryGames);
  expect(await askGames("getWholeLibrarySnapshot", window)).toEqual(libraryGames);
  // Null means the same games as before, so the whole reply must have been noted as well.
  expect(await askGames("getLibrarySnapshot", window)).toBeNull();
});
