/*
 * Exports a small library of two games to a backup file and reads the result back through the
 * codec, so that the manifest and the files on disk are checked as well as what the exporter
 * reports. Before each test a new library is built in its own test folder, one game gets save
 * states, kept states and an in-game save, and a former backup is put where the export will go. A
 * test that needs another profile sets the user data folder first and starts new services after
 * it.
 */
import { readdir, readFile, writeFile } from "node:fs/promises";
import path from "node:path";
import {
  createTestFolder,
  writeFiles,
  writeOldFiles,
} from "@retrovane/node-kit/testing/test-files";
import { beforeEach, expect, it, vi } from "vitest";
import * as fileThreads from "../file-threads/file-threads.ts";
import { useUserDataFolder } from "../testing/test-library.ts";
import { DesktopBackupArchiveCodec } from "./backup-archive-codec.ts";
import { createBackupFileName } from "./backup-export-service.ts";
import { startTestBackups, type TestBackups } from "./testing/test-backups.ts";

const codec = new DesktopBackupArchiveCodec();
/**
 * An empty categories object leaves nothing out: a category is dropped when it is set to false, as
 * roms and settings are in the first test.
 */
const everything = { categories: {}, romScope: { kind: "allSystems" } } as const;

let folder: string;
let archivePath: string;
let backups: TestBackups;
let gameId: string;

beforeEach(async () => {
  folder = await createTestFolder();
  archivePath = path.join(folder, "usb", "My games.rvbackup");
  await writeFiles(folder, { "usb/My games.rvbackup": "the former backup" });
  useUserDataFolder(path.join(folder, "profile"));
  backups = startTestBackups();
  await writeOldFiles(path.join(folder, "games"), { "Ninja.gb": "a game", "Sea.nes": "another" });
  const { libraryGames } = await backups.library.snapshotService.addImportedSourcePaths([
    path.join(folder, "games", "Ninja.gb"),
    path.join(folder, "games", "Sea.nes"),
  ]);
  gameId = libraryGames.find(({ systemId }) => systemId === "gb")?.id ?? "";
  // Two of these have to stay out of a backup although their folders bear the game's id: the cut
  // .tmp file beside slot-2, and the state under .netplay.
  await writeFiles(path.join(folder, "profile", "managed-library"), {
    [`save-states/${gameId}/slot-1.ss`]: "state",
    [`save-states/${gameId}/slot-1.png`]: "picture",
    [`save-states/${gameId}/gambatte/slot-2.ss`]: "state 2",
    [`save-states/${gameId}/gambatte/slot-3.ss.tmp-1-2`]: "cut",
    [`save-states/.netplay/${gameId}/gambatte/slot-1.ss`]: "not ours",
    [`save-state-library/${gameId}/one/state.ss`]: "kept",
    [`save-state-library/${gameId}/two/preview.png`]: "a rest",
    [`core-data/saves/gambatte/${gameId}/battery.srm`]: "battery",
  });
});

it("holds what was chosen, and says so", async () => {
  const { summary } = await backups.exportService.exportBackupToFile(
    { categories: { roms: false, settings: false }, romScope: everything.romScope },
    archivePath,
  );
  // The two states are slot-1 and slot-2; a picture belongs to its state and isn't counted. Entry
  // "two" has a preview but no state, so it adds to the size and not to the entry count: 5 + 7 + 7
  // + 4 + 6 + 7 = 36 bytes.
  expect(summary).toMatchObject({
    gameCount: 2,
    romSizeBytes: 0,
    saveStateCount: 2,
    saveStateLibraryEntryCount: 1,
    settingsIncluded: false,
    totalSizeBytes: "statepicturestate 2kepta restbattery".length,
  });
  const { files, games, settings } = await codec.readManifest(archivePath);
  expect(settings).toBeNull();
  expect(games.map((game) => game.romFilePaths)).toEqual([[], []]);
  const slot = { gameId, role: "saveState" };
  // Arrays are compared by length and position, so this also proves that neither of the two
  // unwanted files got in. A state directly below the game's folder has a null coreId. In-game
  // saves are filed by game and then core, the reverse of their place on disk.
  expect(files).toMatchObject([
    { ...slot, coreId: "gambatte", saveStateFileKind: "state", slotId: "slot-2" },
    { ...slot, coreId: null, saveStateFileKind: "preview", slotId: "slot-1" },
    { ...slot, coreId: null, saveStateFileKind: "state", slotId: "slot-1" },
    { path: `save-state-library/${gameId}/one/state.ss`, role: "saveStateLibrary" },
    { path: `save-state-library/${gameId}/two/preview.png`, role: "saveStateLibrary" },
    { path: `game-saves/${gameId}/gambatte/battery.srm`, role: "gameSave" },
  ]);
  // An export measures its progress in bytes, while an import counts files.
  expect(backups.progressService.getSnapshot()).toMatchObject({
    completedCount: summary?.totalSizeBytes,
    phase: "complete",
  });
});

it("holds games whose folders the user has made, with all that belongs to them", async () => {
  // The game's id is "my game (usa)", but the folders of its saves have an underscore for each
  // space and bracket: my_game__usa_.
  await writeOldFiles(path.join(folder, "profile", "managed-library"), {
    "roms/My Game (USA)/My Game (USA).gb": "a third game",
    "save-state-library/my_game__usa_/one/state.ss": "kept",
    "save-states/my_game__usa_/slot-1.ss": "state",
    "screenshots/my_game__usa_/one.png": "picture",
  });
  await startTestBackups().exportService.exportBackupToFile(everything, archivePath);
  const { files } = await codec.readManifest(archivePath);
  const own = files.filter((file) => "gameId" in file && file.gameId === "my game (usa)");
  expect(own.map(({ role }) => role).sort()).toEqual([
    "rom",
    "saveState",
    "saveStateLibrary",
    "screenshot",
  ]);

  useUserDataFolder(path.join(folder, "new profile"));
  const fresh = startTestBackups();
  await fresh.importService.importBackup({ backupFilePath: archivePath });
  const { libraryGames } = await fresh.library.snapshotService.getSnapshot();
  const game = libraryGames.find(({ title }) => title.startsWith("My Game"));
  // The path comes from the new library's own resolver, so the test holds whatever id and folder
  // the game has there.
  const statePath = fresh.pathResolver.resolveSaveStateFilePath(game?.id ?? "", "slot-1");
  expect(await readFile(statePath, "utf8")).toBe("state");
});

it("leaves the former backup alone until the new one is verified, and nothing beside it", async () => {
  const unfinished = `retrovane-unfinished-backup.tmp-${2 ** 22 + 1}-1000`;
  await writeFiles(folder, { [`usb/${unfinished}`]: "left by an export that was killed" });
  // Fails the check of the finished archive once, at the last moment before it would take the
  // former backup's place.
  const validate = vi
    .spyOn(DesktopBackupArchiveCodec.prototype, "readAndValidateArchive")
    .mockRejectedValueOnce(new Error("Not what was written."));
  const attempt = backups.exportService.exportBackupToFile(everything, archivePath);
  await expect(attempt).rejects.toThrow("Not what was written.");
  validate.mockRestore();
  expect(backups.progressService.getSnapshot().phase).toBe("error");
  expect(await readFile(archivePath, "utf8")).toBe("the former backup");
  // Both the leftover written above and the temporary file of the failed attempt have to be gone.
  expect(await readdir(path.dirname(archivePath))).toEqual(["My games.rvbackup"]);

  await backups.exportService.exportBackupToFile(everything, archivePath);
  await codec.readAndValidateArchive(archivePath);
  expect(await readdir(path.dirname(archivePath))).toEqual(["My games.rvbackup"]);
  const roms = await readdir(backups.library.paths.romsDirectoryPath);
  expect(roms.filter((name) => name.startsWith("export"))).toEqual([]);
});

it("succeeds while the game that is played saves", async () => {
  const savePath = path.join(
    backups.pathResolver.resolveCoreSaveDataDirectoryPath(gameId, "gambatte"),
    "battery.srm",
  );
  // Taken before the spy is set, as the mock would otherwise call itself without end.
  const { duplicateFile } = fileThreads;
  let copyCount = 0;
  const copy = vi.spyOn(fileThreads, "duplicateFile").mockImplementation(async (...files) => {
    // Changes the save just before its first and second copy, so the exporter has to notice twice
    // that the file moved on and copy it again. The third copy finds it at rest, hence the count
    // of 3.
    if (files[0] === savePath && ++copyCount < 3) await writeFile(savePath, `save ${copyCount}`);
    return duplicateFile(...files);
  });
  await backups.exportService.exportBackupToFile(everything, archivePath);
  copy.mockRestore();
  expect(copyCount).toBe(3);
  await codec.readAndValidateArchive(archivePath);
});

it("is named after the day in UTC", () => {
  // Half past eleven in the evening in UTC is already 8 March in zones to the east, so a name made
  // from local time would fail there.
  const name = createBackupFileName(new Date("2025-03-07T23:30:00Z"));
  expect(name).toBe("Retrovane Backup 2025-03-07.rvbackup");
});
