/*
 * Exports a library from one profile and imports it into the same or another one, then compares
 * the files on disk and what the services report. Each test starts with a profile "old" that has
 * one cartridge game and two discs; fillLibrary adds covers, cheats, saves and a disc set where a
 * test needs them. Starting a profile sets the user data folder and creates new services over it,
 * so starting the same name again acts like a restart of the application. Ids, paths and services
 * are shared through variables that are set anew before each test.
 */
import { rename } from "node:fs";
import { readdir, readFile, rm, stat, utimes, writeFile } from "node:fs/promises";
import path from "node:path";
import {
  createTestFolder,
  readFiles,
  type TestFiles,
  writeFiles,
  writeOldFiles,
} from "@retrovane/node-kit/testing/test-files";
import type { BackupImportRequest } from "@retrovane/shared/backup";
import type { LibraryDiscSetUpdatePayload } from "@retrovane/shared/library";
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { DesktopSaveStateSlotService } from "../save-states/save-state-slots.ts";
import { useUserDataFolder as setUserDataFolder } from "../testing/test-library.ts";
import { ExtractedBackup } from "./extracted-backup.ts";
import { startTestBackups, type TestBackups } from "./testing/test-backups.ts";

// Keeps the real functions but makes each one mockable, which a test below needs for rename.
vi.mock("node:fs", { spy: true });

const everything = { categories: {}, romScope: { kind: "allSystems" } } as const;
/**
 * A fixed moment in the past, so a file that was merely written during the test can't pass for one
 * whose date was preserved.
 */
const time = new Date("2021-02-03T04:05:06Z");
/**
 * Only the track differs between discs, so a match by sheet alone would take disc 2 for disc 1.
 */
const disc = (number: number): TestFiles => ({
  // Every game of this kind has the same sheet.
  [`Sea (Disc ${number})/disc.cue`]: 'FILE "track.bin" BINARY\n',
  [`Sea (Disc ${number})/track.bin`]: `PLAYSTATION, disc ${number}`,
});

let folder: string;
let archivePath: string;
let old: TestBackups;
let ninjaId: string;
let seaId: string;
let seaDiscIds: string[];

const at = (...names: string[]) => path.join(folder, ...names);
const managed = (profile: string, ...names: string[]) => at(profile, "managed-library", ...names);

/**
 * The folder has to be set first, as the services start on whichever folder is set at that moment.
 */
function startProfile(name: string): TestBackups {
  setUserDataFolder(at(name));
  return startTestBackups();
}

async function findGame(backups: TestBackups, title: string) {
  const { libraryGames } = await backups.library.snapshotService.getSnapshot();
  return libraryGames.find((game) => game.title === title);
}

/** Everything that the user would miss, without what the library keeps for itself. */
async function readLibrary(profile: string): Promise<Record<string, string>> {
  const files = await readFiles(managed(profile));
  // The anchor at the start belongs to the three folder names alone and the one at the end to .bak
  // alone. Thus save-state-library/…/metadata.json stays in the comparison, while everything under
  // metadata goes.
  return Object.fromEntries(
    Object.entries(files).filter(([name]) => !/^(?:cheats|metadata|preferences)|\.bak$/.test(name)),
  );
}

beforeEach(async () => {
  folder = await createTestFolder();
  archivePath = at("My games.rvbackup");
  old = startProfile("old");
  await writeOldFiles(at("games"), { "Ninja.gb": "a game", ...disc(1), ...disc(2) });
  const { libraryGames } = await old.library.snapshotService.addImportedSourcePaths([
    at("games", "Ninja.gb"),
    at("games", "Sea (Disc 1)", "disc.cue"),
    at("games", "Sea (Disc 2)", "disc.cue"),
  ]);
  ninjaId = libraryGames.find(({ systemId }) => systemId === "gb")?.id ?? "";
  // Keeps the order in which the library returned the discs; the first one later becomes the
  // parent of the set.
  seaDiscIds = libraryGames.filter(({ systemId }) => systemId !== "gb").map(({ id }) => id);
  seaId = seaDiscIds[0] ?? "";
});

/** What a user has after years: covers, cheats, saves, play time and a set made by hand. */
async function fillLibrary(): Promise<void> {
  const { library } = old;
  const set = { action: "attach", childLibraryGameId: seaDiscIds[1], parentLibraryGameId: seaId };
  await library.snapshotService.updateLibraryGameDiscSet(set as LibraryDiscSetUpdatePayload);
  // Turns the discs around, so that a restored set shows the user's order and not one that sorting
  // by name or id could have produced by chance.
  await library.snapshotService.updateLibraryGameDiscSet({
    action: "reorder",
    orderedLibraryGameIds: seaDiscIds.toReversed(),
    parentLibraryGameId: seaId,
  });
  // Both games use this one cover, though it is named after the first alone.
  const cover = `${ninjaId}-cover.png`;
  for (const [libraryGameId, title] of [
    [ninjaId, "My Ninja"],
    [seaId, "My Sea"],
  ] as const) {
    await library.metadataFile.update({
      coverAssetUrl: `retrovane-artwork://managed/${cover}`,
      description: "",
      genreTags: [],
      libraryGameId,
      remoteMetadata: null,
      remoteMetadataCache: null,
      title,
    });
  }
  await library.playMetricsFile.addPlayedSeconds(ninjaId, 3600);
  await library.launchPreferencesFile.update({
    launchPreferences: { graphicsProfile: "sharp" },
    libraryGameId: ninjaId,
  });
  await old.cheatSetFile.addManualCheatSet({
    enabled: true,
    gameId: ninjaId,
    input: "01FF10C0",
    name: "Lives",
    platformId: "gb",
    type: "GB_GAMESHARK",
  });
  const kept = { createdAt: time.toISOString(), gameId: ninjaId, id: "kept", title: "Boss" };
  // Three slots, of which slot-3 belongs to no core and slot-1 has a picture. The in-game saves
  // are spread over two cores and two games, and one of them consists of two files.
  const files = {
    [`artwork/${cover}`]: "cover",
    [`core-data/saves/gambatte/${ninjaId}/battery.srm`]: "battery",
    [`core-data/saves/gambatte/${ninjaId}/clock.rtc`]: "clock",
    [`core-data/saves/beetle/${seaId}/card.mcr`]: "card",
    [`save-states/${ninjaId}/gambatte/slot-1.ss`]: "slot 1",
    [`save-states/${ninjaId}/gambatte/slot-1.png`]: "picture 1",
    [`save-states/${ninjaId}/gambatte/slot-2.ss`]: "slot 2",
    [`save-states/${ninjaId}/slot-3.ss`]: "slot 3",
    [`save-state-library/${ninjaId}/kept/metadata.json`]: JSON.stringify(kept),
    [`save-state-library/${ninjaId}/kept/state.ss`]: "kept",
    [`screenshots/${ninjaId}/first.png`]: "screenshot",
  };
  await writeFiles(managed("old"), files);
  // Dates are set after writing, since writing gives a file the current time.
  for (const name of Object.keys(files)) await utimes(managed("old", name), time, time);
}

it("brings a whole library back, with its dates, and adds nothing when it is imported again", async () => {
  await fillLibrary();
  const before = await readLibrary("old");
  const cheatSets = await old.cheatSetFile.listCheatSets(ninjaId);
  await old.exportService.exportBackupToFile(everything, archivePath);
  const fresh = startProfile("new");
  // The three games are Ninja and both discs, each disc counting for itself. Metadata was written
  // for two games, play time and cheats for one.
  expect(await fresh.importService.importBackup({ backupFilePath: archivePath })).toMatchObject({
    importedGameCount: 3,
    importedSaveStateCount: 3,
    importedSaveStateLibraryEntryCount: 1,
    importedScreenshotCount: 1,
    importedSettings: true,
    mergedCheatSetCount: 1,
    mergedMetadataCount: 2,
    mergedPlayMetricsCount: 1,
  });
  const after = await readLibrary("new");
  // Kept states are compared by number and not by name, as an entry may lie in a folder of another
  // name after the import. The one entry has two files, its metadata and its state, hence the 2.
  const isEntry = (name: string) => name.startsWith("save-state-library");
  const withoutEntries = (files: Record<string, string>) =>
    Object.fromEntries(Object.entries(files).filter(([name]) => !isEntry(name)));
  expect(withoutEntries(after)).toEqual(withoutEntries(before));
  expect(Object.keys(after).filter(isEntry)).toHaveLength(2);
  // Slots, screenshots and in-game saves have to keep the dates that were set in fillLibrary. The
  // name is passed to expect so that a failure tells which file it was.
  for (const name of Object.keys(after).filter((each) => /slot|screenshots|core-data/.test(each))) {
    expect((await stat(managed("new", name))).mtime, name).toEqual(time);
  }

  expect(await findGame(fresh, "My Ninja")).toMatchObject({
    coverAssetUrl: expect.stringContaining(ninjaId),
    launchPreferences: { graphicsProfile: "sharp" },
    playMetrics: { secondsPlayed: 3600 },
  });
  expect(await fresh.cheatSetFile.listCheatSets(ninjaId)).toEqual(cheatSets);
  const sea = await findGame(fresh, "My Sea");
  expect(sea?.discSet?.discs.map(({ libraryGameId }) => libraryGameId)).toEqual(
    seaDiscIds.toReversed(),
  );
  // The source of a set is a playlist with the path of one disc on each line. A source of another
  // kind gives an empty text, which fails the comparison below instead of passing unnoticed.
  const playlist = sea?.source.kind === "file" ? await readFile(sea.source.filePath, "utf8") : "";
  expect(
    playlist
      .trim()
      .split("\n")
      .map((filePath) => path.dirname(filePath))
      .sort(),
  ).toEqual(seaDiscIds.map((id) => managed("new", "roms", id)).sort());

  // Imports the same backup once more, both where it was brought and where it came from. The
  // preview still counts 3 states, since it tells what the backup holds, but identical files are
  // no conflicts and the library stays as it was.
  for (const profile of ["new", "old"]) {
    const known = await readLibrary(profile);
    const again = startProfile(profile);
    expect(await again.importService.previewBackup({ backupFilePath: archivePath })).toMatchObject({
      differentHashGameCount: 0,
      identicalRomCount: 3,
      saveStateCount: 3,
      slotConflicts: [],
    });
    await again.importService.importBackup({ backupFilePath: archivePath });
    expect(await readLibrary(profile)).toEqual(known);
  }
});

describe("where the library has something else", () => {
  const slotPath = (number: number) => `save-states/${ninjaId}/gambatte/slot-${number}.ss`;
  // A function, because the describe block is run before any beforeEach has set ninjaId.
  const savePath = () => `core-data/saves/gambatte/${ninjaId}`;
  let createdAt: string;

  // Runs after the outer beforeEach, so the games are there. The backup is made first and the
  // library changed afterwards: slot-1, slot-2 and the battery now differ, while slot-3 and the
  // clock are still the same on both sides.
  beforeEach(async () => {
    await fillLibrary();
    await old.exportService.exportBackupToFile(everything, archivePath);
    createdAt = (await old.importService.previewBackup({ backupFilePath: archivePath }))
      ?.createdAt as string;
    await writeFiles(managed("old"), {
      [slotPath(1)]: "newer 1",
      [slotPath(2)]: "newer 2",
      [`${savePath()}/battery.srm`]: "newer battery",
    });
  });

  const importAgain = (request: Partial<BackupImportRequest> = {}) =>
    old.importService.importBackup({ backupFilePath: archivePath, ...request });

  it("replaces only the saves that the user names, and keeps the others beside them", async () => {
    const preview = await old.importService.previewBackup({ backupFilePath: archivePath });
    // A key consists of game, core and slot, with "in-game save" in the place of a slot. Slot-3 is
    // missing from the conflicts because its content is equal.
    const keys = ["slot-1", "slot-2", "in-game save"].map((id) => `${ninjaId}:gambatte:${id}`);
    expect(preview?.slotConflicts.map(({ key }) => key)).toEqual(keys);
    // Leaves one key, that of slot-1, so slot-2 and the in-game save are conflicts that the user
    // has not agreed to overwrite.
    const firstTwo = { overwriteActiveSaveSlotKeys: keys.slice(0, 1) };
    // The first import keeps the backup's slot-2 as an entry in the save state library. The second
    // finds that entry there and adds none, yet the in-game save counts as set aside both times.
    for (const importedSaveStateLibraryEntryCount of [1, 0]) {
      expect(await importAgain(firstTwo)).toMatchObject({
        importedSaveStateLibraryEntryCount,
        setAsideGameSaveCount: 1,
      });
    }
    const files = await readLibrary("old");
    expect(files[slotPath(1)]).toBe("slot 1");
    expect(files[slotPath(2)]).toBe("newer 2");
    const kept = Object.entries(files).filter(([, content]) => content.includes("Backup slot-2"));
    expect(kept).toHaveLength(1);
    expect(files[`${savePath()}/battery.srm`]).toBe("newer battery");
    // Colons and dots become hyphens, so 04:05:06.000Z would read 04-05-06-000Z in the name of the
    // folder.
    const suffix = createdAt.replace(/[:.]/g, "-");
    // The save is set aside as a whole folder: the clock goes along although it is the same in the
    // library.
    expect(files[`${savePath()}.backup-${suffix}/battery.srm`]).toBe("battery");
    expect(files[`${savePath()}.backup-${suffix}/clock.rtc`]).toBe("clock");
  });

  it.each(["copied", "put into its place"])(
    "leaves the library's save where it is when the backup's can't be %s",
    async (step) => {
      const full = Object.assign(new Error("ENOSPC: no space left on device"), { code: "ENOSPC" });
      const folderPath = managed("old", savePath());
      // The failure strikes at one of two moments: while the backup's save is being fetched, or
      // when it is renamed into the place of the library's save.
      if (step === "copied") {
        vi.spyOn(ExtractedBackup.prototype, "moveFolder").mockRejectedValueOnce(full);
      } else {
        // The untouched module is needed here, because calling the mocked rename from its own
        // replacement would never end.
        const original = await vi.importActual<typeof import("node:fs")>("node:fs");
        vi.mocked(rename).mockImplementation((from, to, tell) => {
          // Refuses just the step that moves the new save in. A rename from a "before-import"
          // folder to the same place is let through, since that is how the library's save gets
          // back.
          const isNew = to === folderPath && !String(from).includes("before-import");
          if (isNew) tell(full);
          else original.rename(from, to, tell);
        });
        // Registered here so that it happens even when an expectation fails; otherwise later tests
        // would inherit the full disk.
        onTestFinished(() => void vi.mocked(rename).mockReset());
      }
      const keys = [`${ninjaId}:gambatte:in-game save`];
      await expect(importAgain({ overwriteActiveSaveSlotKeys: keys })).rejects.toThrow("ENOSPC");
      const files = await readLibrary("old");
      // The prefix also matches folders beside the save, such as those with .backup- or
      // .before-import- in their names. Exactly two files therefore means that the old save is
      // back and nothing was left next to it.
      const saves = Object.keys(files).filter((name) => name.startsWith(savePath()));
      expect(saves.map((name) => files[name])).toEqual(["newer battery", "clock"]);
    },
  );

  it("keeps an in-game save that it replaces, and never touches that of the running game", async () => {
    // The overwrite mode would replace every conflicting save, but the running game's is spared.
    // Once no game runs, the same request does replace it.
    old.running.gameId = ninjaId;
    await importAgain({ activeSaveSlotConflictMode: "overwrite" });
    expect((await readLibrary("old"))[`${savePath()}/battery.srm`]).toBe("newer battery");
    old.running.gameId = null;
    await importAgain({ activeSaveSlotConflictMode: "overwrite" });
    const files = await readLibrary("old");
    expect(files[`${savePath()}/battery.srm`]).toBe("battery");
    // The replaced save is kept in a folder of its own with both files, the unchanged clock among
    // them.
    const replaced = Object.keys(files).filter((name) => name.includes(".before-import-"));
    expect(replaced.map((name) => files[name])).toEqual(["newer battery", "clock"]);
  });
});

it("tells discs with the same sheet apart, and gives a game back the track that it lost", async () => {
  await old.exportService.exportBackupToFile(everything, archivePath);
  const before = await readLibrary("old");
  // Disc 1 keeps its sheet and loses its track, and disc 2 is gone altogether. What is left of
  // disc 1 is a sheet that both discs share, so it can't show by itself which disc it was.
  const [first = "", second = ""] = seaDiscIds;
  await rm(managed("old", "roms", first, "track.bin"));
  await rm(managed("old", "roms", second), { recursive: true });
  const again = startProfile("old");
  const result = await again.importService.importBackup({ backupFilePath: archivePath });
  // Disc 2 alone counts as imported. Ninja and disc 1 count as identical, even though disc 1 got
  // its track back on the way.
  expect(result).toMatchObject({ importedGameCount: 1, skippedIdenticalRomCount: 2 });
  expect(await readLibrary("old")).toEqual(before);
});

it("leaves discs apart that were both played, as one game has the saves of one disc", async () => {
  await fillLibrary();
  await old.exportService.exportBackupToFile(everything, archivePath);
  // Forgets the set after the export, so the backup has the discs together while the library has
  // them apart.
  await old.library.discSetFile.write({ discSetsById: {}, suppressedAutoGroupKeys: [] });
  // Play time on both discs is what keeps the import from joining them: as one game they would
  // have the saves of a single disc, and those of the other would be out of reach.
  for (const id of seaDiscIds) await old.library.playMetricsFile.addPlayedSeconds(id, 3600);
  const { importService, library } = startProfile("old");
  await importService.importBackup({ backupFilePath: archivePath });
  const { libraryGames } = await library.snapshotService.getSnapshot();
  expect(libraryGames.map(({ discSet }) => discSet)).toEqual([null, null, null]);
});

it("gives a game that is added after its saves the id under which they lie", async () => {
  // As an earlier version may have named it.
  const formerId = "f".repeat(40);
  // The game is put straight into the library's folder instead of being added, so the library
  // takes the folder's name as its id.
  await writeFiles(managed("former", "roms", formerId), { "Ninja.gb": "a game" });
  const former = startProfile("former");
  await writeFiles(managed("former"), { [`save-states/${formerId}/slot-1.ss`]: "slot 1" });
  // Without ROMs the new library gets the saves but no game, and the list stays empty until the
  // user adds the file.
  const savesOnly = { ...everything, categories: { roms: false } };
  await former.exportService.exportBackupToFile(savesOnly, archivePath);

  const fresh = startProfile("new");
  await fresh.importService.importBackup({ backupFilePath: archivePath });
  expect((await fresh.library.snapshotService.getSnapshot()).libraryGames).toEqual([]);
  const { libraryGames } = await fresh.library.snapshotService.addImportedSourcePaths([
    at("games", "Ninja.gb"),
  ]);
  // The new library has to recognise the content and take over the id from the backup. With an id
  // of its own the game would not find slot-1.
  expect(libraryGames.map(({ id }) => id)).toEqual([formerId]);
  expect((await readLibrary("new"))[`save-states/${formerId}/slot-1.ss`]).toBe("slot 1");
});

it("brings saves back to where only the rest of an interrupted one lies", async () => {
  await fillLibrary();
  await old.exportService.exportBackupToFile(everything, archivePath);
  const savePath = `core-data/saves/gambatte/${ninjaId}`;
  // Such a .tmp file is no save, so the folder counts as empty: the backup's save goes into its
  // place and is not set aside.
  await writeFiles(managed("new"), { [`${savePath}/battery.srm.tmp-123-1000`]: "batt" });
  await startProfile("new").importService.importBackup({ backupFilePath: archivePath });
  expect((await readLibrary("new"))[`${savePath}/battery.srm`]).toBe("battery");
});

describe("where a game was merely started", () => {
  // None of these files counts as progress by itself: a clock that was started, the name of a
  // core, and a save that was put away earlier. Without a battery file there is nothing that the
  // user could lose.
  const started = { "clock.rtc": "started", "core.txt": "mgba", "earlier-saves/1/a.srm": "first" };
  const savePath = (name: string) => `core-data/saves/gambatte/${ninjaId}/${name}`;
  const start = (profile: string) =>
    writeFiles(
      managed(profile),
      Object.fromEntries(
        Object.entries(started).map(([name, content]) => [savePath(name), content]),
      ),
    );

  it("brings back what it has saved", async () => {
    await fillLibrary();
    await old.exportService.exportBackupToFile(everything, archivePath);
    await start("new");
    const { importService } = startProfile("new");
    const preview = await importService.previewBackup({ backupFilePath: archivePath });
    expect(preview?.slotConflicts).toEqual([]);
    const result = await importService.importBackup({ backupFilePath: archivePath });
    // No conflict in the preview and none set aside: the backup's save takes the place directly,
    // and its clock replaces the one that was merely started.
    expect(result.setAsideGameSaveCount).toBe(0);
    const files = await readLibrary("new");
    expect(files[savePath("battery.srm")]).toBe("battery");
    expect(files[savePath("clock.rtc")]).toBe("clock");
    expect((await stat(managed("new", savePath("battery.srm")))).mtime).toEqual(time);
  });

  it("keeps its states playable, and asks before one undoes what was brought back", async () => {
    await fillLibrary();
    // Gives the two sides different cores, so the test can tell whose core.txt survives. It has to
    // be the library's, which its own states go with.
    await writeFiles(managed("old"), { [savePath("core.txt")]: "gambatte" });
    await old.exportService.exportBackupToFile(everything, archivePath);
    await start("new");
    const autosave = `save-states/${ninjaId}/gambatte/autosave.ss`;
    await writeFiles(managed("new"), { [autosave]: "own" });
    // In seconds, as utimes expects, and not in the milliseconds of Date.now.
    const hourAgo = Date.now() / 1000 - 3600;
    await utimes(managed("new", autosave), hourAgo, hourAgo);
    const { importService, pathResolver } = startProfile("new");
    await importService.importBackup({ backupFilePath: archivePath });
    const files = await readLibrary("new");
    // The import mixes two folders here: battery.srm comes from the backup, while core.txt and the
    // earlier saves stay those of the library.
    expect(files).toMatchObject({
      [autosave]: "own",
      [savePath("battery.srm")]: "battery",
      [savePath("core.txt")]: "mgba",
      [savePath("earlier-saves/1/a.srm")]: "first",
    });
    const slots = await new DesktopSaveStateSlotService(pathResolver).listSaveStates({
      coreId: "gambatte",
      gameId: ninjaId,
    });
    // The restored battery.srm carries its date from 2021, so by file dates alone a state from an
    // hour ago would seem newer. It still has to be marked as older, because loading it would undo
    // the save that was just brought back.
    const older = slots.filter(({ isOlderThanGameSave }) => isOlderThanGameSave);
    expect(older.map(({ slotId }) => slotId)).toContain("autosave");
  });

  it("leaves the library's save alone when that is all the backup has", async () => {
    // The reverse case: the backup has merely the files of a started game, and the library has a
    // real save.
    await start("old");
    await old.exportService.exportBackupToFile(everything, archivePath);
    await writeFiles(managed("new"), { [savePath("battery.srm")]: "own" });
    const { importService } = startProfile("new");
    const preview = await importService.previewBackup({ backupFilePath: archivePath });
    expect(preview?.slotConflicts).toEqual([]);
    await importService.importBackup({ backupFilePath: archivePath });
    const saves = Object.keys(await readLibrary("new")).filter((name) =>
      name.includes("core-data"),
    );
    // Neither the clock nor core.txt came over, and no folder was set aside beside the save.
    expect(saves).toEqual([savePath("battery.srm")]);
  });
});

// On Windows a backslash separates folders, so a file with one in its name can't exist there.
it.runIf(process.platform !== "win32")(
  "takes along a track that another system's program has named",
  async () => {
    // A single file name and not a folder with a file in it, wherever the slash alone separates
    // folders.
    const track = "Disc\\track.bin";
    await writeOldFiles(at("unpacked"), {
      "Hill.cue": `FILE "${track}" BINARY\n`,
      [track]: "PLAYSTATION, hill",
    });
    await old.library.snapshotService.addImportedSourcePaths([at("unpacked", "Hill.cue")]);
    await old.exportService.exportBackupToFile(everything, archivePath);
    await startProfile("new").importService.importBackup({ backupFilePath: archivePath });
    const roms = await readFiles(managed("new", "roms"));
    expect(roms).toEqual(await readFiles(managed("old", "roms")));
    // Equal listings could both lack the track, so its name is looked for as well.
    expect(Object.keys(roms).some((name) => name.endsWith(track))).toBe(true);
  },
);

it("brings a deleted game back", async () => {
  await old.exportService.exportBackupToFile(everything, archivePath);
  // The backup is made before the deletion and has the ROM, which is what brings the game back. A
  // deleted game without a ROM in the backup would stay deleted.
  await old.library.snapshotService.deleteLibraryGame({ libraryGameId: ninjaId });
  expect(await findGame(old, "Ninja")).toBeUndefined();
  await old.importService.importBackup({ backupFilePath: archivePath });
  expect(await findGame(old, "Ninja")).toBeDefined();
});

it("takes along what deleted games have saved, for them alone", async () => {
  await fillLibrary();
  await old.library.snapshotService.deleteLibraryGame({ libraryGameId: ninjaId });
  const { summary } = await old.exportService.exportBackupToFile(everything, archivePath);
  // The games are the two discs. The one entry belongs to the deleted Ninja, so its saves are
  // exported although it isn't counted, and the summary made beforehand has to say the same as
  // that of the export.
  expect(summary).toMatchObject({ gameCount: 2, saveStateLibraryEntryCount: 1 });
  expect(await old.exportService.getExportSummary()).toMatchObject({
    gameCount: 2,
    saveStateLibraryEntryCount: 1,
    systems: summary?.systems,
  });

  const returned = startProfile("returned");
  // The same content gives the game the same id as before, so the saves of the deleted one are
  // matched with it and conflict with the newer battery.
  await returned.library.snapshotService.addImportedSourcePaths([at("games", "Ninja.gb")]);
  const savePath = `core-data/saves/gambatte/${ninjaId}/battery.srm`;
  await writeFiles(managed("returned"), { [savePath]: "newer battery" });
  const preview = await returned.importService.previewBackup({ backupFilePath: archivePath });
  expect(preview).toMatchObject({ gameCount: 2, slotConflicts: [{ gameTitle: "Ninja" }] });

  // The first profile has the game again and the second never had it. In both the saves have to
  // end up under the same id, ready for the game whenever it is added.
  for (const profile of ["returned", "new"]) {
    await startProfile(profile).importService.importBackup({
      activeSaveSlotConflictMode: "overwrite",
      backupFilePath: archivePath,
    });
    const files = await readFiles(managed(profile));
    expect(files[savePath]).toBe("battery");
    // Slot files end in slot-1.ss and the like, so this finds entries of the save state library
    // alone. One result means that the kept state came over once.
    const states = Object.keys(files).filter((name) => name.endsWith("state.ss"));
    expect(states).toEqual([expect.stringContaining(`save-state-library/${ninjaId}/`)]);
  }
});

it("changes nothing when the archive is damaged, and leaves no folder behind", async () => {
  await fillLibrary();
  await old.exportService.exportBackupToFile(everything, archivePath);
  const archive = await readFile(archivePath);
  // Finds the state's text in the raw bytes, which works as long as the archive stores it
  // uncompressed. One changed letter keeps the ZIP readable, so it takes the checksum in the
  // manifest to notice.
  const place = archive.indexOf("slot 2");
  await writeFile(archivePath, archive.fill("X", place, place + 1));
  const fresh = startProfile("new");
  const attempt = fresh.importService.importBackup({ backupFilePath: archivePath });
  await expect(attempt).rejects.toThrow("Backup file checksum does not match manifest");
  expect(fresh.progressService.getSnapshot()).toMatchObject({
    operation: "import",
    phase: "error",
  });
  // Cuts off the end of the file, where a ZIP has the record that leads to its directory. This
  // attempt therefore fails earlier than the first, before anything is extracted.
  await writeFile(archivePath, archive.subarray(0, -40));
  const detail = "The backup can't be imported: it is damaged or not a ZIP archive.";
  await expect(fresh.importService.importBackup({ backupFilePath: archivePath })).rejects.toThrow(
    detail,
  );
  expect(fresh.progressService.getSnapshot()).toMatchObject({ detail });
  // After both attempts the library has no files at all. The ROM folder was created by the first
  // one and has to be empty, without the temporary folder.
  expect(await readFiles(managed("new"))).toEqual({});
  expect(await readdir(managed("new", "roms"))).toEqual([]);
});
