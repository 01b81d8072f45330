/*
 * Drives a game's settings through a real dialog over a fake library held in an array, then checks
 * what was stored and what the settings show. `store` changes a record silently and `reload`
 * announces it, so a test decides whether the settings have heard of a change. Answers resolved by
 * hand fix the order in which overlapping work ends, and mocks that reject stand for a back end
 * that fails.
 */
import type {
  LibraryDiscSetUpdatePayload,
  LibraryGame,
  LibraryGameMetadataPayload,
  MetadataResolutionResult,
} from "@retrovane/shared/library";
import { expect, test, vi } from "vitest";
import { createLibraryGame } from "../library/testing/create-library-game.ts";
import type { DesktopToast } from "../toasts/toast-queue.ts";
import type { RomSettings } from "./rom-settings.ts";
import { RomSettingsDialog } from "./rom-settings-dialog.ts";
import { createRomSettingsArtworkDraft } from "./rom-settings-draft.ts";

/** The settings over a back end that stores what it is told; the page hears of it when it reloads. */
function createDialog() {
  // The tests look games up by these names, so the id of a created game has to equal its name.
  let games = [createLibraryGame("Moss Kingdom"), createLibraryGame("Tiny Keep")];
  const toasts: DesktopToast[] = [];
  const store = (id: string, changes: Partial<LibraryGame>) => {
    // Builds a new array and a new record instead of changing them in place, so the settings keep
    // the old record until `reload`.
    games = games.map((game) => (game.id === id ? { ...game, ...changes } : game));
  };
  // Uses `dialog` before its declaration, which is fine as long as nobody calls this until the
  // dialog exists.
  const reload = () => dialog.followLibrary(games);
  const library = {
    applyRomSettingsDraft: vi.fn(async (payload: LibraryGameMetadataPayload) => {
      // Every field of the payload lands in the record, so a save built from an outdated record
      // would visibly undo newer values.
      const { libraryGameId, ...changes } = payload;
      store(libraryGameId, changes);
      reload();
    }),
    deleteLibraryGame: vi.fn(async (_id: string) => {}),
    importArtworkAsset: vi.fn(async (): Promise<string | undefined> => "file cover"),
    importArtworkAssetFromUrl: vi.fn(async () => "web cover"),
    resolveLibraryGameMetadata: vi.fn(),
    revealLibraryGameSource: vi.fn(),
    updateLibraryGameDiscSet: vi.fn(async (_payload: LibraryDiscSetUpdatePayload) => {}),
    updateLibraryGameLaunchPreferences: vi.fn(async () => {}),
    updateLibraryGameSystem: vi.fn(async ({ libraryGameId, systemId }) => {
      store(libraryGameId, { remoteMetadata: null, systemId });
      reload();
    }),
  };
  // Both library getters read `games` when called, so a snapshot includes changes that `reload`
  // hasn't announced yet.
  const dialog = new RomSettingsDialog({
    getLibraryGames: () => games,
    getLibrarySnapshot: async () => ({
      featuredGameId: null,
      importedSources: [],
      libraryGames: games,
      watchFolders: [],
    }),
    library,
    listGameScreenshots: async () => [1, 2, 3],
    showToast: (toast) => toasts.push(toast),
  });
  const open = (id: string): RomSettings => {
    dialog.open(id);
    return dialog.store.getState().settings as RomSettings;
  };
  const isOpen = () => dialog.store.getState().settings !== undefined;
  const find = (id: string) => games.find((game) => game.id === id);
  return { find, isOpen, library, open, reload, store, toasts };
}

/**
 * Fills in only the part that applying a lookup reads. The console has to match the game's, or the
 * update is refused.
 */
function createLookup(changes: Partial<LibraryGameMetadataPayload>): MetadataResolutionResult {
  return {
    metadataUpdate: {
      coverAssetUrl: null,
      description: "A long way home.",
      genreTags: ["puzzle"],
      libraryGameId: "Moss Kingdom",
      remoteMetadata: null,
      remoteMetadataCache: null,
      systemId: "gb",
      title: "Moss Kingdom (Europe)",
      ...changes,
    },
  } as MetadataResolutionResult;
}

function createLateAnswer<Value>() {
  // The promise runs its callback at once, so this placeholder is replaced before the function
  // returns.
  let resolve: (value: Value) => void = () => {};
  const promise = new Promise<Value>((give) => {
    resolve = give;
  });
  return { promise, resolve: (value: Value) => resolve(value) };
}

test("saves what the user changed on top of what came meanwhile, heard of or not", async () => {
  const { find, isOpen, open, reload, store } = createDialog();
  const settings = open("Moss Kingdom");
  settings.setTitle("Moss");
  // The typed title has to win over this one, while the new tags have to show through, as they
  // weren't edited yet.
  store("Moss Kingdom", { genreTags: ["arcade"], title: "Other" });
  reload();
  // Works on the tags that just came in, so the edit becomes ["arcade", "puzzle"].
  settings.toggleGenre("puzzle");
  // Not followed by `reload`: the save has to find these values in the snapshot, or it would write
  // the old cover and description back.
  store("Moss Kingdom", { coverAssetUrl: "cover", description: "Fetched." });
  await settings.save();
  expect(find("Moss Kingdom")).toMatchObject({
    coverAssetUrl: "cover",
    description: "Fetched.",
    genreTags: ["arcade", "puzzle"],
    title: "Moss",
  });
  expect(isOpen()).toBe(false);
});

test("tells when saving or deleting fails, and stays open with what was typed", async () => {
  const { isOpen, library, open, toasts } = createDialog();
  const settings = open("Moss Kingdom");
  settings.setTitle("Moss");
  settings.setConfirmDeleteOpen(true);
  library.applyRomSettingsDraft.mockRejectedValueOnce(new Error("The disk is full."));
  library.deleteLibraryGame.mockRejectedValueOnce(new Error("The file is in use."));
  // The save goes first because the toasts below are compared in order.
  await settings.save();
  await settings.deleteGame();
  expect(toasts).toEqual([
    { message: "The disk is full.", title: "Could not save ROM settings", tone: "danger" },
    { message: "The file is in use.", title: "Could not delete ROM", tone: "danger" },
  ]);
  expect(isOpen()).toBe(true);
  expect(settings.store.getState()).toMatchObject({
    confirmDeleteOpen: true,
    deleting: false,
    edits: { title: "Moss" },
    saving: false,
  });
});

test("gives a cover that comes late to the game it was meant for", async () => {
  const { find, library, open, toasts } = createDialog();
  const cover = createLateAnswer<string>();
  library.importArtworkAssetFromUrl.mockReturnValueOnce(cover.promise);
  const first = open("Moss Kingdom");
  first.setArtworkUrl("  https://covers.example/1.png ");
  const importing = first.importArtworkUrl();
  expect(first.store.getState().artworkUrl).toBe("https://covers.example/1.png");
  // Closing doesn't stop the import. It still carries the id of the first game, though another one
  // is open when the cover arrives.
  first.close();

  const second = open("Tiny Keep");
  second.setTitle("Keep");
  cover.resolve("late cover");
  await importing;
  expect(find("Moss Kingdom")?.coverAssetUrl).toBe("late cover");
  // The typed title is only an edit, so the stored one is unchanged.
  expect(find("Tiny Keep")).toMatchObject({ coverAssetUrl: null, title: "Tiny Keep" });

  // Rejects both imports below: the shown settings keep the message beside the control, the closed
  // ones raise a toast as well.
  library.importArtworkAsset.mockRejectedValue(new Error("Artwork image is too large."));
  const file = new File([], "cover.png");
  await second.importArtworkFile(file);
  expect(second.store.getState().artworkImportError).toBe("Artwork image is too large.");
  expect(toasts).toEqual([]);
  await first.importArtworkFile(file);
  expect(toasts).toMatchObject([{ message: "Artwork image is too large.", tone: "danger" }]);
});

test("changes the cover alone, and the last choice counts", async () => {
  const { find, library, open } = createDialog();
  const settings = open("Moss Kingdom");
  settings.setTitle("Moss");
  await settings.importArtworkFile(new File([], "cover.png"));
  expect(find("Moss Kingdom")).toMatchObject({
    coverAssetUrl: "file cover",
    title: "Moss Kingdom",
  });
  // The cover was stored without the typed title, which is still waiting to be saved.
  expect(settings.store.getState().edits).toEqual({ title: "Moss" });

  // Holds the import back so that clearing the cover, though started later, finishes first.
  const cover = createLateAnswer<string>();
  library.importArtworkAssetFromUrl.mockReturnValueOnce(cover.promise);
  settings.setArtworkUrl("https://covers.example/2.png");
  const importing = settings.importArtworkUrl();
  await settings.clearArtwork();
  cover.resolve("unwanted");
  await importing;
  expect(find("Moss Kingdom")?.coverAssetUrl).toBeNull();
  // The overtaken import leaves this flag alone, so it is `clearArtwork` that has to reset it.
  expect(settings.store.getState().uploadingArtwork).toBe(false);
});

test("a cleared cover isn't fetched again", () => {
  const remoteMetadata = { remoteCoverUrl: "https://covers.example/1.png" };
  const game = { ...createLibraryGame("moss"), remoteMetadata } as LibraryGame;
  const store = (cover: string | null) => createRomSettingsArtworkDraft(game, cover).remoteMetadata;
  // Clearing also empties the remote address, whereas a cover of the user's own leaves the remote
  // metadata as it was.
  expect([store(null), store("own cover")]).toEqual([{ remoteCoverUrl: null }, remoteMetadata]);
});

test("asks for an address before it imports from one", async () => {
  const { library, open } = createDialog();
  const settings = open("Moss Kingdom");
  // Spaces alone count as no address, since the check comes after trimming.
  settings.setArtworkUrl("  ");
  await settings.importArtworkUrl();
  expect(settings.store.getState().artworkImportError).toBe("Paste an artwork URL first.");
  expect(library.importArtworkAssetFromUrl).not.toHaveBeenCalled();
});

test("takes over what a lookup found, but not over what was stored while it ran", async () => {
  const { find, library, open } = createDialog();
  const settings = open("Moss Kingdom");
  settings.setTitle("Moss");
  const lookup = createLateAnswer<MetadataResolutionResult>();
  library.resolveLibraryGameMetadata.mockReturnValueOnce(lookup.promise);
  const refreshing = settings.resolveMetadata();
  // Stored while the lookup runs, so the cover no longer equals the one from its start. The
  // lookup's null cover is therefore dropped, and its other fields go through.
  await settings.importArtworkFile(new File([], "cover.png"));
  lookup.resolve(createLookup({}));
  await refreshing;
  expect(find("Moss Kingdom")).toMatchObject({
    coverAssetUrl: "file cover",
    description: "A long way home.",
    genreTags: ["puzzle"],
    title: "Moss Kingdom (Europe)",
  });
  // The typed title is gone as well: the lookup's values replace the edits, and leave them once
  // they are stored.
  expect(settings.store.getState()).toMatchObject({
    edits: {},
    metadataApplyMessage: "Applied title, about, genres, and cover artwork.",
    resolvingMetadata: false,
  });
});

test("keeps what a lookup found in the draft when it can't be stored", async () => {
  const { find, library, open } = createDialog();
  const settings = open("Moss Kingdom");
  library.resolveLibraryGameMetadata.mockResolvedValue(createLookup({}));
  // Fails once only, so that the save further down can store the same values out of the edits.
  library.applyRomSettingsDraft.mockRejectedValueOnce(new Error("The disk is full."));
  await settings.resolveMetadata();
  expect(settings.store.getState()).toMatchObject({
    edits: { title: "Moss Kingdom (Europe)" },
    metadataApplyMessage: null,
    metadataResolveError: "The disk is full.",
  });
  await settings.save();
  expect(find("Moss Kingdom")?.title).toBe("Moss Kingdom (Europe)");
});

test("drops what a lookup found for a console that the game no longer has", async () => {
  const { find, library, open, reload, store } = createDialog();
  const settings = open("Moss Kingdom");
  const lookup = createLateAnswer<MetadataResolutionResult>();
  library.resolveLibraryGameMetadata.mockReturnValueOnce(lookup.promise);
  const refreshing = settings.resolveMetadata();
  await settings.changeSystem("nes"); // not while it runs
  expect(library.updateLibraryGameSystem).not.toHaveBeenCalled();
  // Changes the console behind the settings' back, as their own `changeSystem` refuses while a
  // lookup runs. The answer for "gb" then no longer fits.
  store("Moss Kingdom", { systemId: "nes" });
  reload();
  lookup.resolve(createLookup({}));
  await refreshing;
  expect(find("Moss Kingdom")).toMatchObject({ systemId: "nes", title: "Moss Kingdom" });
});

test("keeps a corrected console when the rest is saved at the same moment", async () => {
  const { find, open } = createDialog();
  const settings = open("Moss Kingdom");
  settings.setTitle("Moss");
  // Both start together, but their writes queue up. The save takes its snapshot after the console
  // was stored, so its draft carries "nes" instead of putting the old console back.
  await Promise.all([settings.changeSystem("nes"), settings.save()]);
  expect(find("Moss Kingdom")).toMatchObject({ systemId: "nes", title: "Moss" });
});

test("shows the old console again when the new one can't be stored", async () => {
  const { library, open } = createDialog();
  const settings = open("Moss Kingdom");
  // An empty message brings out the fallback text that is expected below.
  library.updateLibraryGameSystem.mockRejectedValueOnce(new Error(""));
  const changing = settings.changeSystem("nes");
  // Set before the first wait inside `changeSystem`, so it can be read without awaiting the
  // change.
  expect(settings.store.getState().pendingSystemId).toBe("nes");
  await settings.resolveMetadata(); // not while it is stored
  expect(library.resolveLibraryGameMetadata).not.toHaveBeenCalled();
  await changing;
  expect(settings.store.getState()).toMatchObject({
    pendingSystemId: undefined,
    systemUpdated: false,
    systemUpdateError: "System could not be updated.",
  });
});

test("moves discs within their set", async () => {
  const { library, open, reload, store } = createDialog();
  const settings = open("Moss Kingdom");
  // Moving a disc reads just the ids, hence the cast of such a bare set.
  const discs = ["one", "two", "three"].map((libraryGameId) => ({ libraryGameId }));
  store("Moss Kingdom", { discSet: { discs } as LibraryGame["discSet"] });
  reload();
  // This move and the next would leave the list, from index 0 to -1 and from 2 to 3, so neither
  // reaches the library.
  await settings.moveDisc("one", -1);
  await settings.moveDisc("three", 1);
  // The mocked update stores nothing, so both remaining moves start from one, two, three.
  await settings.moveDisc("three", -1);
  await settings.moveDisc("one", 1);
  // Checking the action narrows the payload to the kind that has an order; another kind would show
  // up as false.
  const orders = library.updateLibraryGameDiscSet.mock.calls.map(
    ([payload]) => payload.action === "reorder" && payload.orderedLibraryGameIds,
  );
  expect(orders).toEqual([
    ["one", "three", "two"],
    ["two", "one", "three"],
  ]);
});
