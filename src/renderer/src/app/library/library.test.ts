/*
 * Tests Library with faked services over five fixed games. createLibrary builds a fresh instance,
 * gives it the games as the home page would, and hands back the fakes, the collected toasts and a
 * reader for the visible titles. The tables cover filters, sorting and the stored sort key; the
 * other tests follow imports and updates through success, failure and overlap. The faked refresh
 * doesn't call showHome, so the library goes on knowing the same five games after an import.
 */
import {
  type DesktopLibraryImport,
  idleProgressSnapshot,
  type LibraryGame,
} from "@retrovane/shared/library";
import type { PlatformDescriptor } from "@retrovane/shared/platform";
import { expect, test, vi } from "vitest";
import type { DesktopToast } from "../toasts/toast-queue.ts";
import { Library } from "./library.ts";
import { createLibraryGame } from "./testing/create-library-game.ts";

/**
 * The label and the numbers are set together, so that a game made with this counts as played by
 * either.
 */
const played = (lastPlayedAt: string | null, playCount = 1) => ({
  lastPlayedLabel: "Played today",
  playMetrics: { lastPlayedAt, playCount, secondsPlayed: 60 },
});

/**
 * The games are chosen to collide. "ember reach" is in lower case to show that sorting ignores
 * capitals, Tiny Keep has plays but no date, and the description of Blue Courier contains a word
 * that the search must not find.
 */
const libraryGames = [
  createLibraryGame("Winter Relay", { genreTags: ["sports"], ...played("2026-01-02T10:00:00Z") }),
  createLibraryGame("Moss Kingdom", { coverAssetUrl: "cover", systemId: "nes" }),
  createLibraryGame("ember reach", {
    description: "A long way home.",
    genreTags: ["role-playing"],
    ...played("2026-02-02T10:00:00Z"),
  }),
  createLibraryGame("Blue Courier", {
    description: "Managed from My Roms Library.",
    systemId: "gg",
  }),
  createLibraryGame("Tiny Keep", {
    playMetrics: { lastPlayedAt: null, playCount: 2, secondsPlayed: 9 },
  }),
];
/**
 * Only the ids are filled in, as showHome reads nothing else of a console.
 */
const platformFilters = ["gb", "nes", "gg"].map((id) => ({ id })) as PlatformDescriptor[];

function createLibrary(stored: string | null = null) {
  const snapshot = {
    featuredGameId: null,
    importedSources: [],
    libraryGames,
    watchFolders: [],
  };
  const toasts: DesktopToast[] = [];
  // Each service gets a mock of its own, so a test can make one fail or count its calls without
  // touching the rest. All resolve to the same snapshot, which brings nothing new.
  const change = () => vi.fn(async (): Promise<DesktopLibraryImport> => snapshot);
  const dependencies = {
    addImportedSourcePaths: change(),
    addImportedSources: change(),
    addWatchFolder: change(),
    deleteLibraryGame: change(),
    // A file named "link" plays the part of one that has no path on disk.
    getPathForFile: (file: File) => (file.name === "link" ? "" : `/games/${file.name}`),
    importArtworkAsset: vi.fn(async () => ({ coverAssetUrl: "new cover" })),
    localStorage: { getItem: () => stored, setItem: vi.fn() },
    forgetLaunchError: vi.fn(),
    refreshDesktopHomeModel: vi.fn(async () => {}),
    refreshMissingLibraryGameMetadata: vi.fn(async () => idleProgressSnapshot),
    removeImportedSource: change(),
    resolveLibraryGameMetadata: vi.fn(),
    revealLibraryGameSource: vi.fn(async () => {}),
    showToast: (toast: DesktopToast) => toasts.push(toast),
    updateLibraryGameDiscSet: change(),
    updateLibraryGameLaunchPreferences: change(),
    updateLibraryGameMetadata: change(),
    updateLibraryGameSystem: change(),
  };
  const library = new Library(dependencies);
  // Until this call the library has no games, and every list of titles would be empty.
  library.showHome({ libraryGames, platformFilters });
  // Reads the store at each call, so it can be used before and after a change.
  const titles = () => library.store.getState().filteredLibraryGames.map(({ title }) => title);
  return { dependencies, library, snapshot, titles, toasts };
}

// Every row compares the whole list in order, so it checks the sorting along with the filter. In
// the row by last play, the three games without a date follow the dated ones by title; in the row
// by system, the title decides among the three games of one console.
test.each<[string, (library: Library) => void, string[]]>([
  [
    "nothing chosen",
    () => {},
    ["Blue Courier", "ember reach", "Moss Kingdom", "Tiny Keep", "Winter Relay"],
  ],
  ["capitals and blanks", (it) => it.setSearchQuery("  EMBER "), ["ember reach"]],
  ["a description", (it) => it.setSearchQuery("way home"), ["ember reach"]],
  ["the folder that the scan names", (it) => it.setSearchQuery("roms"), []],
  ["a genre's id", (it) => it.setSearchQuery("role-playing"), ["ember reach"]],
  [
    "played",
    (it) => it.selectNavigationFilter("recent"),
    ["ember reach", "Tiny Keep", "Winter Relay"],
  ],
  ["new", (it) => it.selectNavigationFilter("new"), ["Blue Courier", "Moss Kingdom"]],
  [
    "needs art",
    (it) => it.selectNavigationFilter("needsMetadata"),
    ["Blue Courier", "ember reach", "Tiny Keep", "Winter Relay"],
  ],
  [
    "one of two genres",
    (it) => ["sports", "role-playing"].forEach(it.toggleGenreFilter),
    ["ember reach", "Winter Relay"],
  ],
  [
    "by last play",
    (it) => it.selectSortKey("recent"),
    ["ember reach", "Winter Relay", "Blue Courier", "Moss Kingdom", "Tiny Keep"],
  ],
  [
    "by system",
    (it) => it.selectSortKey("system"),
    ["ember reach", "Tiny Keep", "Winter Relay", "Blue Courier", "Moss Kingdom"],
  ],
])("shows the games for %s", (_name, choose, expected) => {
  const { library, titles } = createLibrary();
  // The row with two genres hands toggleGenreFilter to forEach without its object, which works
  // because it is an arrow function held in a field.
  choose(library);
  expect(titles()).toEqual(expected);
});

test.each([
  ["system", "system"],
  ["", "az"],
  ["newest", "az"],
])("a stored sort key %s is read as %s", (stored, expected) => {
  // A key that isn't known, or an empty one, must lead to the default and not to an unsorted list.
  const { library } = createLibrary(stored);
  expect(library.store.getState().sortKey).toBe(expected);
  library.selectSortKey("recent");
  expect(library.store.getState().sortKey).toBe("recent");
});

test("forgets a chosen console that can't be played any more", () => {
  const { library, titles } = createLibrary();
  library.togglePlatformFilter("nes");
  library.togglePlatformFilter("gg");
  // Two chosen consoles widen the list: a game needs to match either, not both.
  expect(titles()).toEqual(["Blue Courier", "Moss Kingdom"]);
  // The slice keeps "gb" and "nes". Only "gg" drops out of the choice, so the filter for "nes"
  // stays in force.
  library.showHome({ libraryGames, platformFilters: platformFilters.slice(0, 2) });
  expect(titles()).toEqual(["Moss Kingdom"]);
});

test("is importing until the last of several imports has ended, however they end", async () => {
  const { dependencies, library, snapshot, toasts } = createLibrary();
  // Replaced once the mocked folder import starts, which lets the test decide when that import
  // ends.
  let finishFolder = () => {};
  dependencies.addWatchFolder.mockImplementation(
    () => new Promise((resolve) => (finishFolder = () => resolve(snapshot))),
  );
  dependencies.addImportedSources.mockRejectedValue(new Error("The disk is full."));
  // Not awaited, so that the second import starts and fails while this one is still running.
  const importing = library.addWatchFolder();
  await library.addImportedSources();
  expect(toasts).toMatchObject([{ message: "The disk is full.", title: "Import failed" }]);
  // Two were running and one has failed, so one is left.
  expect(library.store.getState().importActive).toBe(true);
  finishFolder();
  await importing;
  expect(library.store.getState().importActive).toBe(false);
  // Only the folder import got as far as the refresh; a request that fails skips it.
  expect(dependencies.refreshDesktopHomeModel).toHaveBeenCalledOnce();
});

test("tells when files bring no game, but not when they bring a disc or none are chosen", async () => {
  const { dependencies, library, snapshot, toasts } = createLibrary();
  const drop = (...names: string[]) =>
    library.importDroppedFiles(names.map((name) => new File([], name)));
  // With no path left there is nothing to ask for, and the user is told so.
  await drop("link");
  expect(dependencies.addImportedSourcePaths).not.toHaveBeenCalled();
  // One file without a path doesn't hold up the others. The snapshot that comes back holds only
  // known games, hence the second message.
  await drop("notes.txt", "link");
  expect(dependencies.addImportedSourcePaths).toHaveBeenCalledWith({
    importedSourcePaths: ["/games/notes.txt"],
  });
  expect(toasts.map(({ title }) => title)).toEqual([
    "Import failed",
    "Your library has these games.",
  ]);

  const [first, ...others] = libraryGames as [LibraryGame, ...LibraryGame[]];
  // The first disc is the game itself, already known; the second has an id that is not in the
  // library.
  const discs = ["Winter Relay", "its second disc"].map((libraryGameId) => ({ libraryGameId }));
  const withDisc = { ...first, discSet: { discs } as LibraryGame["discSet"] };
  // The number of games stays at five, so only a look at the discs can tell that something came
  // in.
  dependencies.addImportedSourcePaths.mockResolvedValue({
    ...snapshot,
    libraryGames: [withDisc, ...others],
  });
  await drop("disc 2.iso");
  expect(toasts).toHaveLength(2);

  // Holds for one call only. The import after it gets the plain snapshot again and so does report
  // that nothing is new.
  dependencies.addImportedSources.mockResolvedValueOnce({ ...snapshot, isCancelled: true });
  await library.addImportedSources();
  expect(toasts).toHaveLength(2);
  // The one call comes from dropping "notes.txt"; a new disc and a cancelled import both leave the
  // launch error alone.
  expect(dependencies.forgetLaunchError).toHaveBeenCalledOnce(); // nothing was repaired since
  await library.addImportedSources();
  // Chosen and dropped files must give the very same toast.
  expect(toasts[2]).toEqual(toasts[1]);
});

test("a console that can't be changed is told to the user and to the caller", async () => {
  const { dependencies, library, toasts } = createLibrary();
  // Fails once, so the same payload can be sent again and succeed.
  dependencies.updateLibraryGameSystem.mockRejectedValueOnce(new Error("Detach this game."));
  const payload = { libraryGameId: "Tiny Keep", systemId: "gbc" } as const;
  // The caller gets the original error, besides the toast that the user sees.
  await expect(library.updateLibraryGameSystem(payload)).rejects.toThrow("Detach this game.");
  await library.updateLibraryGameSystem(payload);
  expect(toasts.map(({ title }) => title)).toEqual(["System update failed", "System updated"]);
});

test.each([
  [0, "Every game with metadata enabled already has metadata and artwork."],
  [1, "Queued 1 game for metadata repair."],
  [2, "Queued 2 games for metadata repair."],
])("tells how many games are looked up: %i", async (totalCount, message) => {
  const { dependencies, library, toasts } = createLibrary();
  const progress = { ...idleProgressSnapshot, totalCount };
  dependencies.refreshMissingLibraryGameMetadata.mockResolvedValue(progress);
  await library.refreshMissingLibraryGameMetadata();
  // The rows for 1 and 2 check the singular and the plural.
  expect(toasts).toMatchObject([{ message }]);
  // Compared by identity: the snapshot from the service is stored as it came.
  expect(library.store.getState().metadataProgress).toBe(progress);
});
