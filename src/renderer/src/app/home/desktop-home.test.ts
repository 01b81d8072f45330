/*
 * Checks how the home store merges refreshes, reports failures and keeps unchanged objects. The
 * tests hold each load open and settle it by hand, so they decide what happens while one is under
 * way. Loads are numbered in the order in which they began, and a load has to begin before it can
 * be resolved or rejected. Two tests put a model straight into the store, because updates are
 * ignored until there is one.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import { expect, test, vi } from "vitest";
import { createToastQueue } from "../toasts/toast-queue.ts";
import { DesktopHome, type DesktopHomeModel } from "./desktop-home.ts";

const createGame = (id: string, title = id) => ({ id, launchPreferences: {}, title });
const createModel = (...games: object[]): DesktopHomeModel => ({
  avatarServiceUrl: null,
  cheatsConfigured: false,
  connectedControllers: [],
  libraryGames: games as LibraryGame[],
  metadataConfigured: false,
  platformFilters: [],
  watchFolders: [{ gameCount: 1, path: "/games" }],
  websiteUrl: null,
});

function createHome() {
  // Each call of the loader adds its pair of handles here and stays pending until a test uses one.
  const loads: { reject(error: Error): void; resolve(model: DesktopHomeModel): void }[] = [];
  const toasts = createToastQueue();
  const home = new DesktopHome({
    loadDesktopHomeModel: () => new Promise((resolve, reject) => loads.push({ reject, resolve })),
    showToast: toasts.showToast,
  });
  // A timer runs after the promise callbacks already queued and those they queue in turn, so the
  // refresh has got as far as it can without another load being settled.
  const settle = () => new Promise((resolve) => setTimeout(resolve));
  return { home, loads, settle, toasts };
}

test("fifty requests during a load make one more, and wait for it", async () => {
  const { home, loads, settle } = createHome();
  const ended = vi.fn();
  home.refreshDesktopHomeModel().then(ended);
  // The first call has already begun a load by now, so these only mark its result as outdated and
  // share its promise.
  for (let i = 0; i < 50; i++) home.refreshDesktopHomeModel().then(ended);
  loads[0]?.resolve(createModel(createGame("old")));
  await settle();
  // One load for the first call and one for the fifty others make 2. No caller has been told yet,
  // not even the first, as all 51 wait for the second load.
  expect([loads.length, ended.mock.calls.length]).toEqual([2, 0]);
  expect(home.store.getState()).toMatchObject({ loading: true });
  loads[1]?.resolve(createModel(createGame("new")));
  await settle();
  expect([loads.length, ended.mock.calls.length]).toEqual([2, 51]);
  expect(home.store.getState()).toMatchObject({
    desktopHomeModel: { libraryGames: [{ id: "new" }] },
    loading: false,
  });
});

test("tells why the first library couldn't be read; a later failure keeps what there is", async () => {
  const { home, loads, settle, toasts } = createHome();
  home.refreshDesktopHomeModel();
  loads[0]?.reject(new Error("The folder is gone."));
  await settle();
  expect(home.store.getState()).toMatchObject({ loadError: "The folder is gone.", loading: false });
  // Without a model the reason goes into loadError for the whole screen to show, so a toast would
  // say it twice.
  expect(toasts.store.getState().toasts).toEqual([]);

  home.refreshDesktopHomeModel();
  loads[1]?.resolve(createModel(createGame("kept")));
  await settle();
  // The last settle has let the earlier refresh end, so this call begins a third load instead of
  // joining one.
  home.refreshDesktopHomeModel();
  loads[2]?.reject(new Error("The folder is gone."));
  await settle();
  const { desktopHomeModel, loadError } = home.store.getState();
  expect([loadError, desktopHomeModel?.libraryGames.length]).toEqual([undefined, 1]);
  expect(toasts.store.getState().toasts).toMatchObject([
    { message: "The folder is gone.", title: "Library refresh failed", tone: "danger" },
  ]);
});

test("another pad leaves thousands of games alone", () => {
  const { home } = createHome();
  const readId = vi.fn(() => "a");
  // The getter counts each reading of the id, which shows whether the games were compared one by
  // one.
  const game = Object.defineProperty(createGame("a"), "id", { enumerable: true, get: readId });
  home.store.setState({ desktopHomeModel: createModel(game) });
  // The spread passes on the very same array of games, and that alone must be enough to leave it
  // uncompared.
  home.updateDesktopHomeModel((model) => ({ ...model, connectedControllers: [{} as never] }));
  expect(home.store.getState().desktopHomeModel?.connectedControllers).toHaveLength(1);
  expect(readId).not.toHaveBeenCalled();
});

test("what hasn't changed stays the same object, also when games have moved", () => {
  const { home } = createHome();
  const show = (...games: object[]) => {
    home.updateDesktopHomeModel(() => createModel(...games));
    return home.store.getState().desktopHomeModel;
  };
  // There is no model yet, so the update isn't even called and the store stays empty.
  expect(show(createGame("a"))).toBeUndefined();
  const model = createModel(createGame("b"), createGame("c"));
  home.store.setState({ desktopHomeModel: model });
  expect(show(createGame("b"), createGame("c"))).toBe(model);
  // Game b moves from index 0 to 1 and must still be the old object, so games are matched by id
  // and not by place. Game c keeps its id but has a new title, so it has to be the new one.
  const next = show(createGame("a"), createGame("b"), createGame("c", "renamed"));
  expect(next?.watchFolders).toBe(model.watchFolders);
  expect(next?.libraryGames[1]).toBe(model.libraryGames[0]);
  expect(next?.libraryGames[2]).toEqual(createGame("c", "renamed"));
});
