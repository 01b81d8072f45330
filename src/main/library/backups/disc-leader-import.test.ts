/*
 * Plays the same game of several discs in separate profiles and checks which disc leads once a
 * backup from one is imported into another. Before each test, a profile named "old" plays disc 2
 * and exports the backup, and the tests then import it into a "new" profile with a history of its
 * own. The profiles share the folder "games", and the tests count on a disc having the same id in
 * each of them. `importBackup` reduces an outcome to two numbers: the leading disc and how many
 * saves were set aside.
 */
import path from "node:path";
import {
  createTestFolder,
  readFiles,
  type TestFiles,
  writeFiles,
  writeOldFiles,
} from "@retrovane/node-kit/testing/test-files";
import type { BackupImportRequest } from "@retrovane/shared/backup";
import type { LibraryGame } from "@retrovane/shared/library";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { useUserDataFolder as setUserDataFolder } from "../testing/test-library.ts";
import { startTestBackups, type TestBackups } from "./testing/test-backups.ts";

const everything = { categories: {}, romScope: { kind: "allSystems" } } as const;
/**
 * The text in each file carries the disc number, so no two discs have the same content. Only the
 * cue is handed to the library later, and it names its bin.
 */
const disc = (number: number): TestFiles => ({
  [`Lake (Disc ${number}).cue`]: `FILE "Lake ${number}.bin" BINARY\n`,
  [`Lake ${number}.bin`]: `PLAYSTATION, disc ${number}`,
});

let folder: string;
let backupFilePath: string;
/**
 * Ids in disc order, so `ids[0]` is disc 1 and `ids[1]` is disc 2, whose saves are in the backup.
 */
let ids: string[];

const at = (...names: string[]) => path.join(folder, ...names);
const managed = (profile: string, ...names: string[]) => at(profile, "managed-library", ...names);

/**
 * The folder is set before the backups start, so that they work in this profile. An empty list of
 * discs gives an empty library.
 */
async function startProfile(name: string, discNumbers: number[]): Promise<TestBackups> {
  setUserDataFolder(at(name));
  const backups = startTestBackups();
  await addDiscs(backups, discNumbers);
  return backups;
}

const addDiscs = ({ library }: TestBackups, numbers: number[]) =>
  library.snapshotService.addImportedSourcePaths(
    numbers.map((number) => at("games", `Lake (Disc ${number}).cue`)),
  );

/** As the application leaves it: with an autosave, and with the empty card that most cores make. */
async function play({ library }: TestBackups, profile: string, id: string, seconds: number) {
  await library.playMetricsFile.recordSessionStarted(id, new Date());
  await library.playMetricsFile.addPlayedSeconds(id, seconds);
  // The text names the profile and the seconds, such as "old, 60", so a test can tell later whose
  // card it finds.
  await writeFiles(managed(profile), {
    [`core-data/saves/beetle/${id}/card.mcr`]: `${profile}, ${seconds}`,
    [`save-states/${id}/beetle/autosave.ss`]: `${profile}, ${seconds}`,
  });
}

/**
 * Fails unless the library shows exactly one game, so each call also checks that the discs are
 * still grouped. It can't be used once they are split.
 */
const readGame = async ({ library }: TestBackups) => {
  const { libraryGames } = await library.snapshotService.getSnapshot();
  expect(libraryGames).toHaveLength(1);
  return libraryGames[0];
};

const importBackup = async (backups: TestBackups, request: Partial<BackupImportRequest> = {}) => {
  const result = await backups.importService.importBackup({ backupFilePath, ...request });
  // Turns the id into a disc number: the id at index 1 gives 2. An id that isn't in `ids` gives 0,
  // which matches no expected leader.
  const leader = ids.indexOf((await readGame(backups))?.id ?? "") + 1;
  return { leader, setAside: result.setAsideGameSaveCount };
};

const listConflicts = async ({ importService }: TestBackups) =>
  (await importService.previewBackup({ backupFilePath }))?.slotConflicts.map(({ key }) => key);

beforeEach(async () => {
  folder = await createTestFolder();
  backupFilePath = at("Lake.rvbackup");
  await writeOldFiles(at("games"), { ...disc(1), ...disc(2), ...disc(3) });
  // Disc 2 is added and played alone, so that it already has saves when discs 1 and 3 join it.
  // That makes it the leader in the backup.
  const old = await startProfile("old", [2]);
  const second = (await readGame(old))?.id ?? "";
  await play(old, "old", second, 60);
  await addDiscs(old, [1, 3]);
  const game = await readGame(old);
  ids = game?.discSet?.discs.map(({ libraryGameId }) => libraryGameId) ?? [];
  // Guards the setup: the tests mean nothing unless disc 2 leads a set of three here.
  expect([ids[1], ids.length]).toEqual([game?.id, 3]);
  await old.exportService.exportBackupToFile(everything, backupFilePath);
});

describe("where another disc leads", () => {
  // The limit lies between 299 and 300 seconds: with 299 disc 1 gives way to disc 2, with 300 it
  // keeps the lead. Below the limit, a state in a slot or a running game also keeps it.
  it.each([
    { name: "was never started", leader: 2 },
    { name: "was only opened", seconds: 299, leader: 2 },
    { name: "runs", seconds: 299, isRunning: true, leader: 1 },
    { name: "was played", seconds: 300, leader: 1 },
    { name: "has a state of the player's", seconds: 10, state: "slot-1", leader: 1 },
    { name: "was played alone", discs: [1], seconds: 300, leader: 1 },
    { name: "was opened alone", discs: [1], seconds: 10, leader: 2 },
    { name: "was played and deleted", isDeleted: true, seconds: 300, leader: 1 },
  ])("and $name, disc $leader leads after the import", async (own) => {
    const { discs = [1, 2, 3], isDeleted, isRunning, leader, seconds, state } = own;
    const fresh = await startProfile("new", discs);
    const [firstId = "", secondId = ""] = ids;
    if (seconds) await play(fresh, "new", firstId, seconds);
    if (state) await writeFiles(managed("new", "save-states", firstId), { [`${state}.ss`]: "own" });
    if (isRunning) fresh.running.gameId = firstId;
    if (isDeleted)
      await fresh.library.snapshotService.deleteLibraryGame({ libraryGameId: firstId });
    // A conflict needs a game in the library that has both discs. With disc 1 alone or deleted
    // there is none before the import, so nothing is asked although disc 1 leads afterwards.
    const hasConflict = leader === 1 && discs.length > 1 && !isDeleted;
    const conflicts = hasConflict ? [`${secondId}:legacy:disc`] : [];
    expect(await listConflicts(fresh)).toEqual(conflicts);
    // The second import finds what the first has left behind and must come to the same result.
    for (const _time of [1, 2]) {
      expect(await importBackup(fresh)).toEqual({ leader, setAside: leader === 1 ? 1 : 0 });
    }
    // Whichever disc leads, both cards are still there: setting saves aside takes them out of view
    // but doesn't delete them.
    const saves = await readFiles(managed("new", "core-data/saves/beetle"));
    expect(saves[`${secondId}/card.mcr`]).toBe("old, 60");
    if (seconds) expect(saves[`${firstId}/card.mcr`]).toBe(`new, ${seconds}`);
  });
});

describe("the library's own disc", () => {
  it("goes on leading when the import breaks off, and the next one says what it sets aside", async () => {
    const fresh = await startProfile("new", [1]);
    await play(fresh, "new", ids[0] as string, 300);
    const { snapshotService } = fresh.library;
    // Only the first call fails, so the second import below runs the real method.
    vi.spyOn(snapshotService, "restoreImportedBackupGames").mockRejectedValueOnce(new Error("?"));
    await expect(importBackup(fresh)).rejects.toThrow("?");
    // Now the library has the whole set, and disc 1 must still lead it although an import was
    // begun.
    await addDiscs(fresh, [2, 3]);
    expect((await readGame(fresh))?.id).toBe(ids[0]);
    expect(await importBackup(fresh)).toEqual({ leader: 1, setAside: 1 });
  });

  it("leads if it is played during the import", async () => {
    const fresh = await startProfile("new", [1, 2, 3]);
    const { snapshotService } = fresh.library;
    // Disc 1 has no saves when the import begins, so it isn't among the discs found beforehand. It
    // counts because it was last played after the backup was made.
    vi.spyOn(snapshotService, "restoreImportedBackupGames").mockImplementationOnce(() =>
      play(fresh, "new", ids[0] as string, 300),
    );
    expect(await importBackup(fresh)).toEqual({ leader: 1, setAside: 1 });
  });

  it("leads beside one with another save, which is set aside once", async () => {
    const fresh = await startProfile("new", [1, 2, 3]);
    await play(fresh, "new", ids[0] as string, 300);
    const card = `core-data/saves/beetle/${ids[1]}/card.mcr`;
    // Disc 2 now has a card that differs from the "old, 60" in the backup. The count must still be
    // 1, not one for each card.
    await writeFiles(managed("new"), { [card]: "another" });
    expect(await importBackup(fresh)).toEqual({ leader: 1, setAside: 1 });
  });
});

it("lets a disc lead in place of one that was played when the user says so, for good", async () => {
  const fresh = await startProfile("new", [1, 2]);
  const own = (await readGame(fresh)) as LibraryGame;
  await play(fresh, "new", own.id, 3600);
  await fresh.library.snapshotService.updateLibraryGameMetadata({
    ...own,
    libraryGameId: own.id,
    title: "My Lake",
  });
  await fresh.library.launchPreferencesFile.update({
    launchPreferences: { graphicsProfile: "sharp" },
    libraryGameId: own.id,
  });
  // The preferences were written straight to their file, so the snapshot service has to be told.
  await fresh.library.snapshotService.refreshAfterExternalLibraryMutation();
  const cheat = {
    enabled: true,
    input: "80012345 0001",
    name: "Lives",
    platformId: "ps1",
  } as const;
  await fresh.cheatSetFile.addManualCheatSet({ ...cheat, gameId: own.id, type: "AUTODETECT" });
  // Passing on all the keys from the preview is how the user agrees to each conflict.
  const overwriteActiveSaveSlotKeys = await listConflicts(fresh);
  const chosen = { leader: 2, setAside: 0 };
  expect(await importBackup(fresh, { overwriteActiveSaveSlotKeys })).toEqual(chosen);
  // The 3600 seconds of disc 1 and the 60 of disc 2 add up to 3660. Title and graphics profile
  // were set while disc 1 led, and the game keeps them.
  expect(await readGame(fresh)).toMatchObject({
    launchPreferences: { graphicsProfile: "sharp" },
    playMetrics: { secondsPlayed: 3660 },
    title: "My Lake",
  });
  const gameId = ids[1] as string;
  const [lives, ...others] = await fresh.cheatSetFile.listCheatSets(gameId);
  expect([lives?.name, others]).toEqual(["Lives", []]);
  // Removes what was moved to disc 2. Had a copy stayed with disc 1, the next import would bring
  // it back.
  await fresh.cheatSetFile.deleteCheatSet({ cheatSetId: lives?.id ?? "", gameId });
  await fresh.library.launchPreferencesFile.delete(gameId);
  // Disc 2 leads already, so there is nothing left to decide.
  expect(await listConflicts(fresh)).toEqual([]);
  await writeOldFiles(at("games"), disc(4));
  await addDiscs(fresh, [4]);
  expect(await importBackup(fresh)).toEqual(chosen);
  expect(await fresh.cheatSetFile.listCheatSets(gameId)).toEqual([]);
  expect((await readGame(fresh))?.launchPreferences.graphicsProfile).toBe(null);
  // The new backup has saves of both discs, but disc 1 is listed there as a disc behind the
  // leader. An empty profile therefore lets disc 2 lead without asking.
  await fresh.exportService.exportBackupToFile(everything, backupFilePath);
  expect(await importBackup(await startProfile("third", []))).toEqual(chosen);
});

it("leaves discs apart that the user has taken apart", async () => {
  const fresh = await startProfile("new", [1, 2, 3]);
  await fresh.library.snapshotService.updateLibraryGameDiscSet({
    action: "split",
    parentLibraryGameId: ids[0] as string,
  });
  // Calls the service itself, because the helper expects a single game and here there are three.
  await fresh.importService.importBackup({ backupFilePath });
  const { libraryGames } = await fresh.library.snapshotService.getSnapshot();
  expect(libraryGames.map(({ discSet }) => discSet)).toEqual([null, null, null]);
});
