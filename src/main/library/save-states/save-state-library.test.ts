/*
 * Runs the save state library against real files in a temporary folder. Each test starts with the
 * same few slots, copies one into the library or imports an archive, and then checks both the
 * returned entry and what lies on disk. The first group covers copying, updating, listing and
 * deleting, including changes made at once and failures midway. The second covers export and
 * import, with archives that are built by hand to break one rule at a time. File dialogs are
 * answered by mocks.
 */
import { copyFile, open, readFile, writeFile } from "node:fs/promises";
import path from "node:path";
import { ZipArchiveReader } from "@retrovane/node-kit/archive/zip-archive-reader";
import {
  createTestFolder,
  createZip,
  readFiles,
  writeFiles,
} from "@retrovane/node-kit/testing/test-files";
import type { SaveStateLibraryEntry } from "@retrovane/shared/emulation";
import { app, dialog } from "electron";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { DesktopSaveStateLibraryService } from "./save-state-library.ts";
import { DesktopSaveStateSlotService } from "./save-state-slots.ts";

// Spying keeps the real functions at work, yet lets a single test replace one call.
vi.mock("node:fs/promises", { spy: true });

const paths = new DesktopManagedLibraryPathResolver();
/**
 * Built once for all tests, although the user data folder changes before each; this works only as
 * long as paths are looked up on use.
 */
const library = new DesktopSaveStateLibraryService(paths, new DesktopSaveStateSlotService(paths));
const slot = { coreId: "core", gameId: "game", slotId: "slot-2" };
const manifestName = "retrovane-save-state.json";
let userData: string;

beforeEach(async () => {
  userData = await createTestFolder();
  app.setPath("userData", userData);
  // Slot 2 has a preview and slot 3 has none. The netplay state has the same slot id but other
  // content, so a test can tell which one was copied.
  await writeFiles(userData, {
    "managed-library/save-states/game/core/slot-2.ss": "state",
    "managed-library/save-states/game/core/slot-2.png": "preview",
    "managed-library/save-states/game/core/slot-3.ss": "without preview",
    "managed-library/save-states/.netplay/game/core/netplay/slot-2.ss": "together",
  });
});

const entryPath = ({ gameId, id }: SaveStateLibraryEntry, ...names: string[]) =>
  path.join(userData, "managed-library", "save-state-library", gameId, id, ...names);

describe("a kept state", () => {
  it("keeps notes and tags that are stored at once", async () => {
    const { gameId, id: entryId } = await library.copySaveStateSlotToLibrary(slot);
    const request = { entryId, gameId };
    // Each update names one member. If they read the record side by side, the last to write would
    // undo what the others stored.
    await Promise.all([
      library.updateSaveStateLibraryEntry({ ...request, notes: "Before the boss" }),
      library.updateSaveStateLibraryEntry({ ...request, tags: ["boss"] }),
      library.updateSaveStateLibraryEntry({ ...request, title: "Third try" }),
    ]);
    expect(await library.listSaveStateLibrary({ gameId: null })).toMatchObject([
      { notes: "Before the boss", tags: ["boss"], title: "Third try" },
    ]);
  });

  it("leaves nothing behind when it is deleted while it changes", async () => {
    const { gameId, id: entryId } = await library.copySaveStateSlotToLibrary(slot);
    const request = { entryId, gameId };
    const changes = [{ notes: "Before the boss" }, { tags: ["boss"] }].map((change) =>
      library.updateSaveStateLibraryEntry({ ...request, ...change }),
    );
    // Deletion is asked for first, so the changes may find no entry and reject; allSettled waits
    // for them all the same. None may create the folder anew.
    await Promise.allSettled([library.deleteSaveStateLibraryEntry(request), ...changes]);
    expect(await readFiles(path.join(userData, "managed-library/save-state-library"))).toEqual({});
  });

  it("is a copy of its slot, with bounded notes and tags", async () => {
    // The notes lose their leading space and are cut from 1,200 to 1,000 characters. Both
    // spellings of "Last Boss" become one tag, "LIBRARY" and the empty tag are dropped, and the
    // long tag is cut from 40 to 32. A blank title is replaced by one made from slot and time.
    const entry = await library.copySaveStateSlotToLibrary({
      ...slot,
      notes: ` ${"n".repeat(1200)}`,
      tags: [" Last  Boss ", "Last Boss", "LIBRARY", "", "t".repeat(40)],
      title: "   ",
    });
    expect(entry).toMatchObject({
      coreId: "core",
      gameTitle: null,
      notes: "n".repeat(1000),
      notesFormat: "plainText",
      sourceSlotId: "slot-2",
      stateSizeBytes: 5,
      tags: ["Last Boss", "t".repeat(32)],
      title: `Slot 2 - ${new Date(entry.createdAt).toLocaleString()}`,
    });
    const { "metadata.json": record, ...files } = await readFiles(entryPath(entry));
    expect(files).toEqual({ "preview.png": "preview", "state.ss": "state" });
    // The entry gives a null game title, but the record on disk leaves the member out.
    expect(JSON.parse(record ?? "")).not.toHaveProperty("gameTitle");
  });

  it("leaves nothing behind when the disk is full", async () => {
    // Writes a part of the state before failing, so there is something to clean up.
    vi.mocked(copyFile).mockImplementationOnce(async (_from, to) => {
      await writeFile(to, "sta");
      throw new Error("no space left on device");
    });
    await expect(library.copySaveStateSlotToLibrary(slot)).rejects.toThrow("no space left");
    expect(await readFiles(path.join(userData, "managed-library/save-state-library"))).toEqual({});
  });

  it("of netplay is marked as such", async () => {
    const saveDataMode = "netplay" as const;
    // The tag is also given by hand, to show that it isn't doubled but moved to the front.
    const request = { ...slot, saveDataMode, tags: ["Boss", "netplay"] };
    const entry = await library.copySaveStateSlotToLibrary(request);
    expect(entry).toMatchObject({ previewImageUrl: null, tags: ["netplay", "Boss"] });
    // This content exists just in the netplay folder, so the ordinary slot of the same name wasn't
    // read.
    expect(await readFile(entryPath(entry, "state.ss"), "utf8")).toBe("together");
  });

  it("changes only in what an update names", async () => {
    const entry = await library.copySaveStateSlotToLibrary({ ...slot, notes: "n", title: "Mine" });
    // The blank title must leave "Mine" in place, while the tags are replaced as a whole.
    const request = { entryId: entry.id, gameId: "game", tags: ["new"], title: " " };
    const updated = await library.updateSaveStateLibraryEntry(request);
    expect(updated).toEqual({ ...entry, tags: ["new"], updatedAt: updated.updatedAt });
    // ISO times in the same form sort as text. They may be equal when both calls fall within one
    // millisecond.
    expect(updated.updatedAt >= entry.updatedAt).toBe(true);
    // The exact list also shows that no temporary file stays behind.
    expect(Object.keys(await readFiles(entryPath(entry)))).toEqual([
      "metadata.json",
      "preview.png",
      "state.ss",
    ]);
  });

  it("has a whole record at every moment of an update", async () => {
    const entry = await library.copySaveStateSlotToLibrary(slot);
    // The file is opened before the update. If the update replaces the file, this handle still
    // reads the old record; if it wrote into the same file, the handle would show new or partial
    // content.
    const reader = await open(entryPath(entry, "metadata.json"));
    await library.updateSaveStateLibraryEntry({ entryId: entry.id, gameId: "game", notes: "n" });
    expect(JSON.parse(await reader.readFile("utf8"))).toMatchObject({ id: entry.id, notes: "" });
    await reader.close();
  });

  it("is listed newest change first, beside folders that can't be read", async () => {
    const first = await library.copySaveStateSlotToLibrary(slot);
    const second = await library.copySaveStateSlotToLibrary(slot);
    // A valid record serves as the base, so each stored variant differs in just what the test is
    // about.
    const record = JSON.parse(await readFile(entryPath(second, "metadata.json"), "utf8"));
    const store = (name: string, changes: object) =>
      writeFiles(path.join(userData, "managed-library/save-state-library"), {
        [`${name}/metadata.json`]: JSON.stringify({ ...record, ...changes }),
        [`${name}/state.ss`]: "state",
      });
    await store("another/new", { gameId: "another", id: "new", updatedAt: "2999-01-01T00:00:00Z" });
    // The record still carries the second entry's id, which doesn't match its folder name, so it
    // must not be listed.
    await store("game/renamed", {});
    await store("game/damaged", { id: "damaged", tags: 5 });
    // Cut-off JSON makes the first entry unreadable; the listing has to pass over it.
    await writeFile(entryPath(first, "metadata.json"), "{");

    const listed = await library.listSaveStateLibrary();
    expect(listed.map(({ id }) => id)).toEqual(["new", second.id]);
    const request = { entryId: second.id, gameId: "game" };
    // Deleting gives the remaining entries of that game: "new" belongs to another game, and the
    // other folders can't be read.
    expect(await library.deleteSaveStateLibraryEntry(request)).toEqual([]);
  });
});

describe("an archive", () => {
  let archivePath: string;

  // Runs after the outer hook, so the archive path lies in the folder of the current test.
  beforeEach(() => {
    archivePath = path.join(userData, "state.rvsave");
    const open = { canceled: false, filePaths: [archivePath] };
    vi.spyOn(dialog, "showOpenDialog").mockResolvedValue(open);
  });

  const answerSaveDialog = () =>
    vi
      .spyOn(dialog, "showSaveDialog")
      .mockResolvedValue({ canceled: false, filePath: archivePath });

  it("carries a state to another library, again and again", async () => {
    const saveDialog = answerSaveDialog();
    // The colon shows that the proposed file name replaces characters a file system may refuse:
    // "Boss: 2" becomes "Boss_ 2".
    const entry = await library.copySaveStateSlotToLibrary({ ...slot, title: "Boss: 2" });
    // The entry itself has no game title; this one is put into the archive and comes back with the
    // import.
    const request = { entryId: entry.id, gameId: "game", gameTitle: "Harbor Lights" };
    expect(await library.exportSaveStateLibraryEntry(request)).toEqual({ filePath: archivePath });
    expect(saveDialog.mock.lastCall).toMatchObject([{ defaultPath: "Boss_ 2.rvsave" }]);

    await library.deleteSaveStateLibraryEntry(request);
    // The imports run one after the other, since each await in the array finishes before the next
    // call.
    const imported = [
      await library.importSaveStateLibraryEntry(),
      await library.importSaveStateLibraryEntry(),
    ].map((result) => result.entry as SaveStateLibraryEntry);
    // Importing gives a new id each time, even though the archive holds the same one, so copies
    // don't overwrite each other.
    expect(new Set([entry.id, ...imported.map(({ id }) => id)]).size).toBe(3);
    for (const copy of imported) {
      const { createdAt, id, previewImageUrl, updatedAt } = copy;
      // Values that belong to the copy itself are taken from it; the rest must equal the exported
      // entry.
      expect(copy).toEqual({
        ...entry,
        createdAt,
        gameTitle: "Harbor Lights",
        id,
        previewImageUrl,
        updatedAt,
      });
      expect(await readFiles(entryPath(copy))).toMatchObject({
        "preview.png": "preview",
        "state.ss": "state",
      });
    }
  });

  it("has no preview when the state has none", async () => {
    answerSaveDialog();
    // Slot 3 was set up without an image.
    const entry = await library.copySaveStateSlotToLibrary({ ...slot, slotId: "slot-3" });
    await library.exportSaveStateLibraryEntry({ entryId: entry.id, gameId: "game" });
    const archive = await ZipArchiveReader.open(archivePath);
    const entries = await archive.listEntries();
    // The manifest is the first entry, and no entry is written for the missing preview.
    expect(entries.map(({ entryPath }) => entryPath)).toEqual([manifestName, "state.ss"]);
    const manifest = JSON.parse((await archive.readEntryText(manifestName)) ?? "");
    expect(manifest).toMatchObject({ files: { preview: null, state: "state.ss" } });
    expect(Object.keys(manifest)).toEqual([
      "exportedAt",
      "files",
      "format",
      "formatVersion",
      "metadata",
    ]);
  });

  // The smallest metadata that is accepted. Core id, game title, notes and tags are left out.
  const metadata = { gameId: "game", id: "id", sourceSlotId: "slot-1", title: "" };
  const manifest = {
    exportedAt: "2026-03-07T09:05:01.000Z",
    files: { preview: "preview.png", state: "state.ss" },
    format: "retrovane-save-state",
    formatVersion: 1,
    metadata,
  };

  // Changes replace whole members of the manifest, so a case that alters one metadata member has
  // to spread the others in.
  const writeArchive = (changes: object, state = "state", preview: string | Buffer = "preview") =>
    createZip(archivePath, {
      [manifestName]: JSON.stringify({ ...manifest, ...changes }),
      "preview.png": preview,
      "state.ss": state,
    });

  it("may leave out what isn't needed, and a preview that is too large", async () => {
    // The preview has 25 MiB and the limit is 20, so the import drops it but keeps the state.
    await writeArchive({}, "state", Buffer.alloc(25 * 1024 ** 2));
    const { entry } = await library.importSaveStateLibraryEntry();
    expect(entry).toMatchObject({
      coreId: null,
      gameTitle: null,
      notes: "",
      previewImageUrl: null,
      tags: [],
      title: "Imported Save State",
    });
  });

  const invalid = "The selected file is not a valid Retrovane save state archive.";
  const unusable = "The save state archive does not contain a usable state file.";
  const unsafe = "Invalid save state library identifier.";

  // JSON leaves out undefined members, so the second case has no source slot id at all. The last
  // three pass the manifest test and fail later, because their ids can't serve as names of
  // folders.
  it.each([
    [{ formatVersion: 2 }, invalid],
    [{ metadata: { ...metadata, sourceSlotId: undefined } }, invalid],
    [{ metadata: { ...metadata, notes: 5 } }, invalid],
    [{ files: { state: "missing.ss" } }, unusable],
    [{ metadata: { ...metadata, gameId: ".." } }, unsafe],
    [{ metadata: { ...metadata, gameId: "a/b" } }, unsafe],
    [{ metadata: { ...metadata, coreId: "." } }, unsafe],
  ])("with %j is refused", async (changes, message) => {
    await writeArchive(changes);
    await expect(library.importSaveStateLibraryEntry()).rejects.toThrow(message);
  });

  it("that is damaged is refused by its name", async () => {
    await writeFile(archivePath, "no archive");
    // Just the file's name is shown, not its folder.
    await expect(library.importSaveStateLibraryEntry()).rejects.toThrow(
      "“state.rvsave” can't be imported: it is damaged or not a ZIP archive.",
    );
  });

  it("with an empty state is refused", async () => {
    // The entry exists but states a size of 0, below the minimum of one byte.
    await writeArchive({}, "");
    await expect(library.importSaveStateLibraryEntry()).rejects.toThrow(unusable);
  });

  it("whose state inflates beyond its stated size is refused", async () => {
    const size = 50 * 1024 ** 2;
    await writeArchive({}, "\0".repeat(size));
    const archive = await readFile(archivePath);
    const stated = Buffer.alloc(4);
    stated.writeUInt32LE(size);
    // The central directory stands behind the data of the entries, so the last match is the size
    // stated there.
    const position = archive.lastIndexOf(stated);
    // The state now claims 10 bytes, which passes the size check, but still inflates to 50 MiB.
    archive.writeUInt32LE(10, position);
    await writeFile(archivePath, archive);
    // Makes sure that the right field was changed; otherwise the refusal below could have another
    // cause.
    expect((await (await ZipArchiveReader.open(archivePath)).getEntry("state.ss"))?.size).toBe(10);
    await expect(library.importSaveStateLibraryEntry()).rejects.toThrow(
      "The save state archive state file could not be read.",
    );
  });
});
