/*
 * Checks the media area's logic without a real service, canvas or window: entries are plain
 * objects, and services are stubs whose answers the tests hold back or hand out. The first tests
 * share one small set of games and entries. The later ones mostly turn on order: a second press,
 * an answer that comes late, an edit made while a save is still running.
 */
import type { SaveStateSlot } from "@retrovane/shared/emulation";
import type { LibraryGame } from "@retrovane/shared/library";
import { expect, test, vi } from "vitest";
import { createLibraryGame } from "../library/testing/create-library-game.ts";
import { EntryEditor } from "./entry-editor.ts";
import { LibraryListing } from "./library-listing.ts";
import { MediaBrowser } from "./media-browser.ts";
import {
  createGamesById,
  createVisibleMediaEntries,
  formatMediaSize,
  listMediaGames,
  type MediaEntryReader,
} from "./media-entries.ts";
import { resolveScreenshotCreatorCanvasSize } from "./screenshot-creator/creator-layout.ts";
import { ellipsizeText } from "./screenshot-creator/draw-metadata-strip.ts";
import { SlotSource } from "./slot-source.ts";
import { addTags, splitDraftTags } from "./tags.ts";

interface Entry {
  gameId: string;
  id: string;
  time: string;
}

/**
 * Titles that differ in accent and case show that sorting ignores both. There is no "gone" game,
 * so its entry falls back to an unknown title and an empty system.
 */
const gamesById = new Map([
  ["a", { systemId: "nes", title: "Äpfel" } as LibraryGame],
  ["b", { systemId: "gba", title: "apfelbaum" } as LibraryGame],
]);
const entries: Entry[] = [
  { gameId: "b", id: "1", time: "2026-01-03T00:00:00Z" },
  { gameId: "a", id: "2", time: "2026-01-02T00:00:00Z" },
  { gameId: "gone", id: "3", time: "never" },
  { gameId: "a", id: "4", time: "2026-01-01T00:00:00Z" },
];
const reader: MediaEntryReader<Entry> = {
  getGameTitle: ({ gameId }) => gamesById.get(gameId)?.title ?? "Unknown game",
  getSearchTexts: ({ gameId, id }) => [id, gamesById.get(gameId)?.title ?? ""],
  getSystem: ({ gameId }) => gamesById.get(gameId)?.systemId ?? "",
  getTime: ({ time }) => time,
};

// By system, the empty one comes first, then gba, then nes, whose two entries share a title and
// fall back to newest first: 3, 1, 2, 4. The query is trimmed and lowercased but keeps its accent,
// so "äpfel" misses "apfelbaum".
test.each([
  [{ sortMode: "newest" }, "1 2 4 3"],
  [{ sortMode: "oldest" }, "3 4 2 1"],
  [{ sortMode: "game-title" }, "2 4 1 3"],
  [{ sortMode: "system" }, "3 1 2 4"],
  [{ query: " ÄPFEL " }, "2 4"],
  [{ gameId: "a" }, "2 4"],
] as const)("%o shows %s", (filters, ids) => {
  // The case's filters are spread last, so they replace the defaults.
  const all = { gameId: null, query: "", sortMode: "newest", ...filters } as const;
  const visible = createVisibleMediaEntries(entries, reader, gamesById, all);
  expect(visible.map(({ id }) => id).join(" ")).toBe(ids);
});

test("offers the games that have something, by title", () => {
  expect(listMediaGames(entries, gamesById).map(({ count, title }) => [title, count])).toEqual([
    ["Äpfel", 2],
    ["apfelbaum", 1],
    ["Unknown game", 1],
  ]);
  // The smallest size shown, the last one below a mebibyte, and one and a half mebibytes.
  expect([0, 1_048_575, 1_572_864].map(formatMediaSize)).toEqual(["1 KB", "1024 KB", "1.5 MB"]);
});

test("names what was kept while another disc stood for the game", () => {
  const discs = [{ libraryGameId: "first" }, { libraryGameId: "second" }];
  const game = createLibraryGame("first", { discSet: { discs } as LibraryGame["discSet"] });
  // The very same game object is expected, not a copy.
  expect(createGamesById([game]).get("second")).toBe(game);
});

test("deletes on the second press on the same entry", async () => {
  const listing = new LibraryListing<Entry>(
    async () => entries,
    "",
    () => {},
  );
  const deleteEntry = vi.fn(async () => {});
  const browser = new MediaBrowser(listing, deleteEntry);
  const [first, second] = entries;
  if (!first || !second) throw new Error("No entries.");
  // One key is armed at a time: pressing the second entry disarms the first, and selecting disarms
  // the second. The third press therefore only arms again, and nothing has been deleted yet.
  await browser.pressDelete(first);
  await browser.pressDelete(second);
  browser.select(second);
  await browser.pressDelete(second);
  expect(deleteEntry).not.toHaveBeenCalled();
  browser.edit(second);
  // The first call marks the entry as being deleted before it first waits, so the second call
  // finds that mark and returns. That is why one deletion is expected from two presses.
  await Promise.all([browser.pressDelete(second), browser.pressDelete(second)]);
  expect(deleteEntry).toHaveBeenCalledExactlyOnceWith(second);
  expect(browser.store.getState()).toMatchObject({ armedDeleteKey: null, editingKey: null });

  // Closing clears the selection made above, while the query has to survive.
  browser.filter({ query: "kept" });
  await listing.openLibrary();
  listing.closeLibrary();
  expect(browser.store.getState()).toMatchObject({ query: "kept", selectedKey: null });
});

test("a listing that ends late doesn't undo an edit", async () => {
  // Holds the resolver of the pending list, so that the test decides when the listing ends.
  let endListing = (_entries: Entry[]) => {};
  const list = () => new Promise<Entry[]>((resolve) => (endListing = resolve));
  const listing = new LibraryListing<Entry>(list, "", () => {});
  const listed = listing.openLibrary();
  const [entry] = entries as [Entry];
  // The edit falls between the start of the request and its answer, which still carries the old
  // time.
  listing.replaceEntry(({ id }) => id === entry.id, { ...entry, time: "edited" });
  endListing(entries);
  await listed;
  expect(listing.store.getState().entries[0]?.time).toBe("edited");
});

test("an editor keeps what the user touched, until it is stored", async () => {
  const stored = { externalLink: "", notes: "old", tags: ["a"], title: "Title" };
  const save = vi.fn(async () => false);
  const editor = new EntryEditor(stored, save);
  // Only spaces at the end differ from what is stored: saving reports success without calling the
  // service.
  editor.edit({ notes: "old  " });
  expect(await editor.save()).toBe(true);
  expect(save).not.toHaveBeenCalled();

  editor.edit({ notes: "mine", title: "  " });
  // New stored values arrive during editing. The touched notes and title stay, while the untouched
  // tags follow.
  editor.follow({ ...stored, notes: "theirs", tags: ["b"] });
  expect(editor.store.getState().fields).toMatchObject({ notes: "mine", tags: ["b"], title: "  " });
  expect(await editor.save()).toBe(false);
  expect(editor.store.getState()).toMatchObject({ hasChanges: true, saveFailed: true });
  save.mockResolvedValueOnce(true);
  const saved = editor.save();
  // The blank title is sent as the stored "Title", although the field itself still shows the
  // spaces.
  expect(save).toHaveBeenLastCalledWith({
    externalLink: "",
    notes: "mine",
    tags: ["b"],
    title: "Title",
  });
  // Edited while the save is under way: the result is false even though the service said true,
  // because something is still unsaved.
  editor.edit({ externalLink: "later" });
  expect(await saved).toBe(false);
  expect(editor.store.getState().fields).toMatchObject({ externalLink: "later" });
});

test("tags are short, few and different", () => {
  // Case and repeated spaces don't make a tag different, and "LIBRARY" is expected to be left out.
  expect(addTags([], splitDraftTags("Boss Fight, boss  fight, LIBRARY"))).toEqual(["Boss Fight"]);
  expect(splitDraftTags("x".repeat(40))).toEqual(["x".repeat(32)]);
  // With 24 tags the list is full, and one more changes nothing.
  const many = Array.from({ length: 24 }, (_, index) => String(index));
  expect(addTags(many, ["more"])).toEqual(many);
});

test("only the newest request for slots says anything", async () => {
  const answers: ((slots: SaveStateSlot[]) => void)[] = [];
  const showToast = vi.fn();
  const slot = (slotId: string) => ({ exists: true, slotId }) as SaveStateSlot;
  const source = new SlotSource({
    getActiveSession: () => undefined,
    getHome: () => ({
      libraryGames: [{ id: "a" }, { id: "b" }] as LibraryGame[],
      platformFilters: [],
    }),
    listSaveStates: () => new Promise((resolve) => answers.push(resolve)),
    showToast,
  });
  const first = source.open();
  const second = source.chooseGame("b");
  // The second request is answered first. The late answer to the first must change neither the
  // game nor the slots.
  answers[1]?.([slot("slot-2")]);
  await second;
  answers[0]?.([slot("slot-1")]);
  await first;
  expect(source.store.getState()).toMatchObject({
    gameId: "b",
    loading: false,
    slots: [{ slotId: "slot-2" }],
  });
});

// 160 x 144 grows eightfold to the least width of 1280, 1920 x 1080 stays as it is, and 4000 x
// 3000 shrinks by 0.96 to the longest side.
test.each([
  [160, 144, 1280, 1152],
  [240, 160, 1280, 853],
  [1920, 1080, 1920, 1080],
  [4000, 3000, 3840, 2880],
  [100, 1000, 384, 3840],
])("a picture of %i x %i is exported as %i x %i", (width, height, toWidth, toHeight) => {
  const size = resolveScreenshotCreatorCanvasSize({ height, width }, "image");
  expect(size).toEqual({ height: toHeight, width: toWidth });
});

test("shortens a text to what fits", () => {
  // Each character counts as one pixel, so at width 12 nine letters and three dots fit. At width 1
  // not even the dots fit, yet they are still returned.
  const context = { measureText: (text: string) => ({ width: text.length }) as TextMetrics };
  const shorten = (width: number) => ellipsizeText(context, "HARBOR LIGHTS", width);
  expect([13, 12, 4, 1].map(shorten)).toEqual(["HARBOR LIGHTS", "HARBOR LI...", "H...", "..."]);
});
