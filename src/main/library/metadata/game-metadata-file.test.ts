/*
 * Tests the stored game metadata on real files in a fresh folder, with only Electron replaced. The
 * first part writes raw JSON and checks what reading makes of it, the next follows a deleted game
 * through later updates, and one test fires several updates at once. The last part needs no file:
 * it lays a payload over a scanned game and looks at the result.
 */
import path from "node:path";
import { createTestFolder, writeFiles } from "@retrovane/node-kit/testing/test-files";
import type { LibraryGame, LibraryGameMetadataPayload } from "@retrovane/shared/library";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { DesktopLibraryGameMetadataFile } from "./game-metadata-file.ts";
import { applyLibraryGameMetadataUpdate } from "./game-metadata-record.ts";

/**
 * vi.mock is moved above the imports, so the object that its factory uses has to be hoisted as
 * well. It is an object so that each test can change the path after the mock is in place.
 */
const userData = vi.hoisted(() => ({ path: "" }));
vi.mock("electron", () => ({ app: { getPath: () => userData.path } }));

const lookupState = {
  attemptCount: 1,
  lastAttemptedAt: 1000,
  lastFailureReason: null,
  lastStatus: "not-found",
  nextAttemptAfter: 2000,
};

/**
 * Gives a complete payload that passes the checks, with the id as title. A test names only the
 * members it is about.
 */
function createPayload(
  libraryGameId: string,
  members: Partial<LibraryGameMetadataPayload> = {},
): LibraryGameMetadataPayload {
  return {
    coverAssetUrl: null,
    description: "",
    genreTags: [],
    libraryGameId,
    remoteMetadata: null,
    remoteMetadataCache: null,
    title: libraryGameId,
    ...members,
  };
}

let file: DesktopLibraryGameMetadataFile;

beforeEach(async () => {
  userData.path = await createTestFolder();
  file = new DesktopLibraryGameMetadataFile(new DesktopManagedLibraryPathResolver());
});

/**
 * Writes past the class under test, since its update methods would refuse or repair much of what
 * these tests need on disk.
 */
const writeStored = (stored: unknown) =>
  writeFiles(path.dirname(file.filePath), {
    "library-game-metadata.json": JSON.stringify(stored),
  });

describe("a stored record", () => {
  it("keeps what is sound and drops the rest", async () => {
    // Without the cover member the entry for "c" is incomplete. A cover of null would have been
    // fine, but a missing one drops the entry.
    const { coverAssetUrl: _, ...withoutCover } = createPayload("c");
    // Entry "a" can be repaired member by member, whereas "d" is no object at all. JSON leaves out
    // members that are undefined, so the lookup state of "b" has no status on disk and is dropped.
    await writeStored({
      deletedLibraryGameIds: ["x", "", 3, "x"],
      libraryGameLookupStateById: {
        a: { ...lookupState, attemptCount: -3.7, lastFailureReason: " " },
        b: { ...lookupState, lastStatus: undefined },
      },
      libraryGameMetadataById: {
        a: {
          ...createPayload("somebody else"),
          coverAssetUrl: "retrovane-artwork:///managed/a b.png",
          genreTags: ["puzzle", "no genre", "puzzle", 7],
          remoteMetadata: { canonicalTitle: "A", gameCode: " ", genres: ["x", 1], version: "1" },
          systemId: "no console",
        },
        b: { ...createPayload("b"), systemId: "gba" },
        c: withoutCover,
        d: "text",
      },
    });
    const record = await file.read();
    expect(record.deletedLibraryGameIds).toEqual(["x"]);
    // The count of -3.7 is cut to -3 and then raised to 0, and the blank failure reason becomes
    // null.
    expect(record.libraryGameLookupStateById).toEqual({ a: { ...lookupState, attemptCount: 0 } });
    expect(Object.keys(record.libraryGameMetadataById)).toEqual(["a", "b"]);
    // The key wins over the id inside the entry, so "somebody else" turns into "a". The text "1"
    // is no number, so the version becomes null.
    expect(record.libraryGameMetadataById.a).toMatchObject({
      coverAssetUrl: "retrovane-artwork://managed/a b.png",
      genreTags: ["puzzle"],
      libraryGameId: "a",
      remoteMetadata: { canonicalTitle: "A", gameCode: null, genres: ["x"], version: null },
    });
    // toMatchObject ignores additional members, so the absence of the unknown console needs a
    // check of its own.
    expect(record.libraryGameMetadataById.a).not.toHaveProperty("systemId");
    expect(record.libraryGameMetadataById.b?.systemId).toBe("gba");
  });

  it("reads as empty when its metadata is no object", async () => {
    // A list in place of the metadata object voids the whole record, even the deleted ids that
    // look sound.
    await writeStored({ deletedLibraryGameIds: ["x"], libraryGameMetadataById: [] });
    expect(await file.read()).toEqual({
      deletedLibraryGameIds: [],
      libraryGameLookupStateById: {},
      libraryGameMetadataById: {},
    });
  });
});

describe("a deleted game", () => {
  // The lookup state comes after the metadata, because storing metadata would clear it. "b" is
  // deleted without ever having been stored, and "a" is deleted twice to show that its mark isn't
  // doubled.
  beforeEach(async () => {
    await file.update(createPayload("a"));
    await file.updateLookupStates([{ libraryGameId: "a", lookupState }]);
    await file.deleteMany(["a", "b"]);
    await file.deleteMany(["a"]);
  });

  it("is forgotten and marked once", async () => {
    expect(await file.read()).toEqual({
      deletedLibraryGameIds: ["a", "b"],
      libraryGameLookupStateById: {},
      libraryGameMetadataById: {},
    });
  });

  it("stays deleted when metadata fetched in the background arrives", async () => {
    // "a" is marked as deleted and must be left out, while "c" in the same batch must still be
    // stored.
    await file.updateManyUnlessDeleted([createPayload("a"), createPayload("c")]);
    await file.updateLookupStates([{ libraryGameId: "a", lookupState }]);
    const record = await file.read();
    expect(record.deletedLibraryGameIds).toEqual(["a", "b"]);
    expect(Object.keys(record.libraryGameMetadataById)).toEqual(["c"]);
    expect(record.libraryGameLookupStateById).toEqual({});
  });

  // There are two ways back: storing metadata through update lifts the mark of "a", and restoring
  // lifts that of "b".
  it("comes back with an edit, and when it is restored", async () => {
    await file.update(createPayload("a"));
    await file.restoreDeletedLibraryGameIds(["b"]);
    expect((await file.read()).deletedLibraryGameIds).toEqual([]);
  });
});

it("clears a game's lookup state when metadata is stored, and loses no update made at the same time", async () => {
  await file.updateLookupStates([{ libraryGameId: "a", lookupState }]);
  // The three updates start before any has finished. If each worked on the record as it was at the
  // start, the last write would drop the other two games.
  await Promise.all(["a", "b", "c"].map((id) => file.update(createPayload(id))));
  const record = await file.read();
  expect(Object.keys(record.libraryGameMetadataById)).toEqual(["a", "b", "c"]);
  expect(record.libraryGameLookupStateById).toEqual({});
});

describe("stored metadata over a scanned game", () => {
  const game = { id: "a", systemId: "nes", title: "Scanned", coverAssetUrl: "old" } as LibraryGame;

  // Blank texts are treated differently: a blank title falls back to the scanned one, but a blank
  // cover removes the cover.
  it.each([
    ["a blank title keeps the scanned one", { title: "  " }, { title: "Scanned" }],
    ["a title is trimmed", { title: " Mine " }, { title: "Mine" }],
    ["a blank cover is none", { coverAssetUrl: " " }, { coverAssetUrl: null }],
    ["the user's console wins", { systemId: "snes" as const }, { systemId: "snes" }],
    ["no console keeps the scanned one", {}, { systemId: "nes" }],
  ])("%s", (_name, members, expected) => {
    expect(applyLibraryGameMetadataUpdate(game, createPayload("a", members))).toMatchObject(
      expected,
    );
  });

  it("leaves other games alone", () => {
    // toBe asks for the very same object, not just an equal copy.
    expect(applyLibraryGameMetadataUpdate(game, createPayload("b"))).toBe(game);
  });
});
