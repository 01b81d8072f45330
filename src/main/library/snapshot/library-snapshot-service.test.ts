/*
 * Drives a real library service over files in a temporary folder and checks which games it lists,
 * what it copies, and which source files it leaves or deletes. A typical test writes files into a
 * watch folder or beside it, then scans or imports, and compares the snapshot it gets back with
 * the files that lie on the disk. Many tests then start a second library over the same folders, so
 * that only what was saved can make the result come out the same. The tests share the variables
 * for the folder, the library and the console spy, which are set anew before each test. Failures
 * of disk, archive or record are brought about by spies on single functions, while the rest of the
 * service runs as it is.
 */
import { execFileSync } from "node:child_process";
import { existsSync } from "node:fs";
import {
  appendFile,
  cp,
  mkdir,
  readdir,
  readFile,
  rename,
  rm,
  truncate,
  writeFile,
} from "node:fs/promises";
import path from "node:path";
import { DesktopArchiveReaderFactory } from "@retrovane/node-kit/archive/archive-reader-factory";
import * as sevenZipProgram from "@retrovane/node-kit/archive/seven-zip-program";
import * as fileContent from "@retrovane/node-kit/file-content";
import {
  createRawZip,
  createSevenZip,
  createTestFolder,
  createZip,
  readFiles,
  type TestFiles,
  writeFiles,
  writeOldFiles,
} from "@retrovane/node-kit/testing/test-files";
import {
  type DesktopLibrarySnapshot,
  type LibraryGame,
  type LibraryGameDiscSummary,
  resolveRomSourceHostFilePath,
} from "@retrovane/shared/library";
import type { PlatformId } from "@retrovane/shared/platform";
import { beforeEach, describe, expect, it, type MockInstance, onTestFinished, vi } from "vitest";
import { normalizeDiscSetRecord } from "../disc-sets/disc-set-record.ts";
import * as files from "../find-file.ts";
import { createManagedLibraryGameId } from "../managed/managed-library-game-id.ts";
import { DesktopManagedRomRepository } from "../managed/managed-rom-repository.ts";
import { startTestLibrary, type TestLibrary } from "../testing/test-library.ts";

/**
 * vi.mock is moved above the imports, so the object its factory uses has to be hoisted too. A
 * plain constant would not be initialised yet when the factory runs.
 */
const shell = vi.hoisted(() => ({
  userDataPath: "",
  showItemInFolder: vi.fn(),
  version: "1.0.0",
}));
vi.mock("electron", () => ({
  app: {
    // These are functions over the shared object, not fixed values, so a test that changes the
    // folder or the version affects the calls that follow, as the tests with a moved profile and
    // with version 2.0.0 need.
    getAppPath: () => shell.userDataPath,
    getPath: () => shell.userDataPath,
    getVersion: () => shell.version,
  },
  shell,
}));

let folder: string;
let library: TestLibrary;
let warn: MockInstance<typeof console.warn>;

// The user data path is set before the library starts, because startTestLibrary takes no argument
// and the Electron mock is where the path comes from. The console spy comes first as well, so that
// warnings from the start on are silenced and counted.
beforeEach(async () => {
  folder = await createTestFolder();
  shell.userDataPath = path.join(folder, "user-data");
  warn = vi.spyOn(console, "warn").mockReturnValue();
  onTestFinished(() => warn.mockRestore());
  library = startTestLibrary();
});

const at = (name: string) => path.join(folder, name);
/**
 * A function, because the folder differs from test to test and isn't known when the module loads.
 * It keeps pointing to the first profile folder, even after a test has set another user data path.
 */
const watchFolder = () => at("user-data/watch-folder");
const watch = (files: TestFiles) => writeOldFiles(watchFolder(), files);
/**
 * The archive is built outside the watch folder and handed on as bytes, so that a scan meets it
 * only where the test puts it. The name some.7z is the same for each call, so a test that calls
 * this twice removes the file in between.
 */
const readSevenZip = async (files: TestFiles) =>
  readFile(await createSevenZip(at("some.7z"), files));
const scan = () => library.scan();
/**
 * Replaces the shared library, so the other helpers use the new one from here on. It begins
 * without the memory of the former one and must get titles, consoles, sets and deletions from the
 * disk.
 */
const restart = () => {
  library = startTestLibrary();
  return library.scan();
};
/**
 * Names are relative to the test folder and may have folders in them, as in "PSP/Game.cso". The
 * promise rejects when the import reports a problem, even if other files got in.
 */
const importFiles = (...names: string[]) =>
  library.snapshotService.addImportedSourcePaths(names.map(at));

/**
 * Keeps the order of the snapshot, so a comparison with a plain array also checks how the games
 * are sorted.
 */
const list = ({ libraryGames }: DesktopLibrarySnapshot) =>
  libraryGames.map((game) => `${game.systemId} ${game.title}`);

/** The ROM and everything that lies beside it, as the emulator finds them. */
async function readGame({ source }: LibraryGame): Promise<Record<string, string>> {
  // Narrows the type for the next line, and makes a test fail clearly if a game has another kind
  // of source.
  if (source.kind !== "file") throw new Error("The game is not in the managed library.");
  return readFiles(path.dirname(source.filePath));
}

/**
 * Carries the code that Node puts on such errors. It stands for a file that is there but can't be
 * read, which the library has to tell from a file that is missing.
 */
const diskFailure = Object.assign(new Error("EIO: i/o error, read"), { code: "EIO" });
/**
 * A sheet with a single track in track01.bin. It says nothing about the track's content, so
 * several discs can share it byte for byte.
 */
const gdi = "1\n1 0 4 2352 track01.bin 0\n";
/**
 * The sheet only names its track. The console comes from the track's content, which is why the
 * tests write "PLAYSTATION" into the .bin files.
 */
const cue = (track: string) => `FILE "${track}" BINARY\n  TRACK 01 MODE2/2352\n`;
/**
 * The names differ only in the disc number, which is what lets the library join them into one set
 * titled "Game". The tracks differ in content, so that two discs don't count as copies of one.
 */
const disc = (number: number): TestFiles => ({
  [`Game (Disc ${number}).cue`]: cue(`Game (Disc ${number}).bin`),
  [`Game (Disc ${number}).bin`]: `PLAYSTATION, disc ${number}`,
});

describe("the same game from several places", () => {
  // The second ROM is 3 × 1024 × 1024 = 3,145,728 bytes long. Both sizes must behave alike,
  // whatever way the content of a larger file is compared.
  it.each([
    ["small", "rom"],
    ["3 MiB", "rom".repeat(1024 * 1024)],
  ])("is one game, also when the originals are deleted: %s", async (_size, rom) => {
    await writeFiles(folder, { "Game.gba": rom });
    await createZip(at("Game.zip"), { "Game.gba": rom, "readme.txt": "hello" });
    await library.changeLibrarySettings({ deleteSourceFilesAfterImport: true });
    // The two imports run one after the other, so the second meets a game that is already in the
    // library. Its archive must be deleted all the same, because its ROM is there and the readme
    // is no loss.
    await importFiles("Game.gba");
    await importFiles("Game.zip");
    expect([existsSync(at("Game.gba")), existsSync(at("Game.zip"))]).toEqual([false, false]);

    // With both sources gone, the game can only come from the managed copy. The readme of the
    // archive must not lie beside it.
    const snapshot = await restart();
    expect(list(snapshot)).toEqual(["gba Game"]);
    expect(await readGame(snapshot.libraryGames[0] as LibraryGame)).toEqual({ "Game.gba": rom });
  });

  it("stays as the user has edited it", async () => {
    // Its id sorts behind all others.
    const rom = "game 62674";
    await writeFiles(folder, { "Game.gba": rom });
    await createSevenZip(at("Game.7z"), { "Game.gba": rom });
    // The first copy gets the edited title, the second comes from an archive. If the lowest id
    // alone decided which copy is shown, the edited one would lose, as its id sorts last.
    const [game] = (await importFiles("Game.gba")).libraryGames as [LibraryGame];
    await library.snapshotService.updateLibraryGameMetadata({
      ...game,
      libraryGameId: game.id,
      title: "My game",
    });
    expect(list(await importFiles("Game.7z"))).toEqual(["gba My game"]);
  });

  // The disc is first known as a bare .bin file. Then its name changes and a sheet joins it, so
  // neither path nor file name links it to the edited title any more; only the track's content
  // does.
  it("stays as edited when a disc is renamed and gets a sheet", async () => {
    await watch({ "Game.bin": "PLAYSTATION" });
    const [game] = (await scan()).libraryGames as [LibraryGame];
    const update = { ...game, libraryGameId: game.id, title: "My game" };
    await library.snapshotService.updateLibraryGameMetadata(update);
    await rename(path.join(watchFolder(), "Game.bin"), path.join(watchFolder(), "New.bin"));
    await watch({ "New.cue": cue("New.bin") });
    expect(list(await scan())).toEqual(["ps1 My game"]);
    // The second check makes sure that the link between the edited title and the new files was
    // saved and not just held in memory.
    expect(list(await restart())).toEqual(["ps1 My game"]);
  });

  it("keeps the name that only its archive told", async () => {
    // The file inside has only a serial number for a name, so the title comes from the archive:
    // "Saga (USA)" becomes "Saga". After a restart the title must still be the same.
    await createZip(at("Saga (USA).zip"), { "SLUS_012.34.bin": "PLAYSTATION" });
    expect(list(await importFiles("Saga (USA).zip"))).toEqual(["ps1 Saga"]);
    expect(list(await restart())).toEqual(["ps1 Saga"]);
  });

  it("is one game when it is too large for an id of its content", async () => {
    await watch({ "Game.iso": "BOOT2" });
    // truncate lengthens the file here, filling it with zero bytes up to 268,435,457 bytes, one
    // more than 256 MiB. The start still reads "BOOT2", so the console is found as before.
    await truncate(path.join(watchFolder(), "Game.iso"), 256 * 1024 * 1024 + 1);
    expect(list(await scan())).toEqual(["ps2 Game"]);
    // After the move the file has another path, and it is too large to be known by its whole
    // content. It must still be matched with the copy made before, or the game would be listed
    // twice.
    await rename(path.join(watchFolder(), "Game.iso"), path.join(watchFolder(), "Moved.iso"));
    expect((await scan()).libraryGames).toHaveLength(1);
    expect((await restart()).libraryGames).toHaveLength(1);
  });

  it("is one game for each content: equal sheets with other tracks", async () => {
    // The three sheets are equal, so an id taken from the sheet alone would make one game of them.
    // The tracks "one", "two" and "three" have to count as well.
    await createZip(at("One.zip"), { "disc.gdi": gdi, "track01.bin": "one" });
    await createSevenZip(at("Two.7z"), { "disc.gdi": gdi, "track01.bin": "two" });
    await writeFiles(folder, { "Three/disc.gdi": gdi, "Three/track01.bin": "three" });
    await importFiles("One.zip", "Two.7z", "Three/disc.gdi");
    const { libraryGames } = await restart();
    const tracks = await Promise.all(
      libraryGames.map(async (game) => (await readGame(game))["track01.bin"]),
    );
    // Sorted, because the order of three games with equal sheets doesn't matter here.
    expect(tracks.sort()).toEqual(["one", "three", "two"]);
  });
});

describe("games on discs", () => {
  it("keep the console that only their folder told", async () => {
    // The contents name no console, so only the folders PSP and PS2 tell it. As the sources are
    // deleted after the import, the restart can't look at those folders again and needs the
    // console saved.
    await writeFiles(folder, { "PSP/Game.cso": "psp", "PS2/Other.chd": "ps2" });
    await library.changeLibrarySettings({ deleteSourceFilesAfterImport: true });
    await importFiles("PSP/Game.cso", "PS2/Other.chd");
    expect(existsSync(at("PSP/Game.cso"))).toBe(false);
    expect(list(await restart())).toEqual(["psp Game", "ps2 Other"]);
  });

  it("are one game when an archive holds several, until the user splits them", async () => {
    await createSevenZip(at("Game.7z"), { ...disc(1), ...disc(2) });
    const { libraryGames } = await importFiles("Game.7z");
    expect(libraryGames).toMatchObject([{ title: "Game", discSet: { discCount: 2 } }]);
    const [game] = libraryGames as [LibraryGame];
    // The source of a set is a playlist, not one of the discs. Its lines are opened just as they
    // stand, so they must be paths that lead to the sheets without any folder being added, in the
    // order of the discs.
    const playlist = await readFile(resolveRomSourceHostFilePath(game.source), "utf8");
    const sheets = await Promise.all(
      playlist
        .trim()
        .split("\n")
        .map((filePath) => readFile(filePath, "utf8")),
    );
    expect(sheets).toEqual([cue("Game (Disc 1).bin"), cue("Game (Disc 2).bin")]);

    await library.snapshotService.updateLibraryGameDiscSet({
      action: "split",
      parentLibraryGameId: game.id,
    });
    // The restart looks at the same two discs again, which would form a set by their names. The
    // user's split has to win over that.
    expect((await restart()).libraryGames).toMatchObject([{ discSet: null }, { discSet: null }]);
  });

  it("count once when they also lie beside their archive", async () => {
    const discs = { ...disc(1), ...disc(2) };
    // There are four disc images here, two loose and two in the archive, but just two different
    // discs. A count of 4 would mean that copies were taken for further discs.
    await watch({ ...discs, "Game.7z": await readSevenZip(discs) });
    expect((await scan()).libraryGames).toMatchObject([{ discSet: { discCount: 2 } }]);
    expect((await restart()).libraryGames).toMatchObject([{ discSet: { discCount: 2 } }]);
  });

  it("can be rearranged, also when the user has played other copies of them", async () => {
    const discs = { ...disc(1), ...disc(2) };
    await watch({ ...discs, "Game.7z": await readSevenZip(discs) });
    const [{ id, discSet }] = (await scan()).libraryGames as [LibraryGame];
    // The ids of the copies that the set shows. The loop below uses them to find the other copies.
    const discIds = discSet?.discs.map((each) => each.libraryGameId) ?? [];
    for (const gameId of await readdir(library.paths.romsDirectoryPath)) {
      if (!discIds.includes(gameId)) {
        // The folders in the ROM directory are named by game id, so an id that the set doesn't
        // list belongs to a hidden copy. A played copy could be preferred over an unplayed one,
        // which would pull discs out of the set while it is being reordered.
        await library.playMetricsFile.recordSessionStarted(gameId, new Date());
      }
    }
    const { libraryGames } = await library.snapshotService.updateLibraryGameDiscSet({
      action: "reorder",
      orderedLibraryGameIds: discIds.toReversed(),
      parentLibraryGameId: id,
    });
    // toReversed leaves discIds as it was, so discIds[0] is the former first disc, which must now
    // be second. The array of one element also proves that there is still a single game.
    expect(libraryGames.map((game) => game.discSet?.discs[1]?.libraryGameId)).toEqual([discIds[0]]);
  });

  it("become one game as they are copied, with the one that was played", async () => {
    await watch(disc(2));
    await scan();
    // Overrides the track of disc 1 with a shorter text, like a copy that has only got that far.
    // The sheet is complete already, so the disc can be taken in too early.
    await watch({ ...disc(1), "Game (Disc 1).bin": "PLAYSTATION" });
    const [half] = (await scan()).libraryGames as [LibraryGame];
    await watch(disc(1));
    const [whole] = (await scan()).libraryGames as [LibraryGame];
    expect(whole).toMatchObject({ discSet: { discCount: 2 } });
    // The sheet of disc 1 was the same in both scans and only its track has grown, yet the first
    // game listed has another id. So the id depends on the track's content too.
    expect(whole.id).not.toBe(half.id);
    // Playing the set ties its record to this id. When disc 3 arrives, the larger set has to keep
    // the id, or the play time would belong to a game that is no longer listed.
    await library.playMetricsFile.recordSessionStarted(whole.id, new Date());
    await watch(disc(3));
    const { libraryGames } = await restart();
    expect(libraryGames).toMatchObject([{ discSet: { discCount: 3 }, id: whole.id }]);
  });

  it("stay apart from a set that comes out of a backup if they did there", async () => {
    await watch({ ...disc(1), ...disc(2), ...disc(3) });
    const [{ discSet, id }] = (await scan()).libraryGames as [LibraryGame];
    const thirdId = discSet?.discs[2]?.libraryGameId ?? "";
    // Leaves discs 1 and 2 as a set and disc 3 by itself. This is the state that the backup below
    // describes.
    await library.snapshotService.updateLibraryGameDiscSet({
      action: "detach",
      childLibraryGameId: thirdId,
      parentLibraryGameId: id,
    });
    // Both are read before importSets empties the record, since together they play the part of the
    // backup.
    const { discSetsById } = await library.discSetFile.read();
    const games = await library.snapshotService.readSingleDiscs();
    // Empties the record of sets, adds those of the backup and restarts, then gives the number of
    // discs of each game. A game without a set counts as 1.
    const importSets = async (gamesOfBackup: LibraryGame[]) => {
      await library.discSetFile.write(normalizeDiscSetRecord(undefined));
      await library.discSetFile.addMissing(Object.values(discSetsById), gamesOfBackup);
      const { libraryGames } = await restart();
      return libraryGames.map((game) => game.discSet?.discCount ?? 1).sort();
    };
    // The backup knows disc 3 and has it outside the set, so it was put apart on purpose and stays
    // so: counts 1 and 2.
    expect(await importSets(games)).toEqual([1, 2]);
    // Here the backup doesn't know disc 3 at all, so nothing speaks against joining it by its
    // name, and the set gets 3 discs.
    expect(await importSets(games.filter((game) => game.id !== thirdId))).toEqual([3]);
  });

  it("are one game again, with its saves, when they are imported after a deletion", async () => {
    await writeFiles(folder, { ...disc(1), ...disc(2) });
    // Disc 2 goes in alone first, so the game has the id of disc 2, and the save below lies under
    // it. When disc 1 follows, the set must keep this id, though its first disc has another.
    const [{ id }] = (await importFiles("Game (Disc 2).cue")).libraryGames as [LibraryGame];
    const saves = library.paths.coreSaveDataDirectoryPath;
    await writeFiles(saves, { [`core/${id}/card.mcr`]: "chapter 1" });
    const importDiscs = () => importFiles("Game (Disc 1).cue", "Game (Disc 2).cue");
    const whole = [{ discSet: { discCount: 2 }, id }];
    const { libraryGames } = await importDiscs();
    expect(libraryGames).toMatchObject(whole);
    const firstId = libraryGames[0]?.discSet?.discs[0]?.libraryGameId;
    // Gives disc 1 a file among the saves as well, though one that holds no progress. It must not
    // outweigh the memory card of disc 2 when the id of the set is chosen anew.
    await writeFiles(saves, { [`core/${firstId}/core.txt`]: "merely started" });
    await library.snapshotService.deleteLibraryGame({ libraryGameId: id });
    // After the deletion the set is formed from nothing. It needs the same id again, because the
    // save is filed under that id.
    expect((await importDiscs()).libraryGames).toMatchObject(whole);
  });

  it("get the console that a later import of the same image tells", async () => {
    // The images are equal and their content names no console. Without a hint a .chd is taken for
    // ps1; the folder PS2 is better evidence and corrects the existing game instead of adding a
    // second one.
    await writeFiles(folder, { "Game.chd": "game", "PS2/Game.chd": "game" });
    expect(list(await importFiles("Game.chd"))).toEqual(["ps1 Game"]);
    expect(list(await importFiles("PS2/Game.chd"))).toEqual(["ps2 Game"]);
  });

  it("need their tracks, which are no games themselves", async () => {
    // Seven files make two games. Alone.cue lacks its track, Game.cue takes Game.bin with it,
    // Set.m3u takes Disc.cue and Disc.bin, and "Rest (Track 1).bin" is by its name just a part of
    // a disc.
    await watch({
      "Alone.cue": cue("lost.bin"),
      "Game.cue": cue("Game.bin"),
      "Game.bin": "PLAYSTATION",
      "Set.m3u": "Disc.cue\n",
      "Disc.cue": cue("Disc.bin"),
      "Disc.bin": "PLAYSTATION, set",
      "Rest (Track 1).bin": "PLAYSTATION, rest",
    });
    expect(list(await scan())).toEqual(["ps1 Game", "ps1 Set"]);
    await writeFiles(folder, { "Hand.cue": cue("Hand.bin"), "Hand.bin": "PLAYSTATION, hand" });
    // The track is named before its sheet, so an import that goes strictly file by file would list
    // Hand twice.
    expect(list(await importFiles("Hand.bin", "Hand.cue"))).toEqual([
      "ps1 Game",
      "ps1 Hand",
      "ps1 Set",
    ]);
  });
});

it("deletes of a disc image what the user chose, and nothing of the library itself", async () => {
  await library.changeLibrarySettings({ deleteSourceFilesAfterImport: true });
  await writeFiles(folder, {
    "Chosen.cue": cue("Chosen.bin"),
    "Chosen.bin": "PLAYSTATION",
    "Half.cue": cue("Half.bin"),
    "Half.bin": "PLAYSTATION, half",
  });
  // Both files of Chosen are named, but of Half only the sheet. The track of Half is copied too,
  // as the sheet needs it, but it stays in its place because the user didn't choose it.
  const { libraryGames } = await importFiles("Chosen.cue", "Chosen.bin", "Half.cue");
  // Names with a slash lie in subfolders, such as the profile with the managed library. Leaving
  // them out keeps the files at the top of the test folder.
  expect(Object.keys(await readFiles(folder)).filter((name) => !name.includes("/"))).toEqual([
    "Half.bin",
  ]);
  const managedFilePaths = libraryGames.map(({ source }) => resolveRomSourceHostFilePath(source));
  // The sources of this import are the library's own copies, and deletion after import is still
  // on. If they were treated like other sources, the games would be gone after the restart.
  await library.snapshotService.addImportedSourcePaths(managedFilePaths);
  expect(list(await restart())).toEqual(["ps1 Chosen", "ps1 Half"]);
});

it("keeps a Saturn disc's files together, and leaves what is of no use to other consoles", async () => {
  await library.changeLibrarySettings({ deleteSourceFilesAfterImport: true });
  const ccd = (name: string, content: string): TestFiles => ({
    [`${name}.ccd`]: `[CloneCD] ${name}`,
    [`${name}.img`]: content,
    [`${name}.sub`]: `subchannels of ${name}`,
  });
  // The text after the file name, with an offset and a comment, must not be taken for a part of
  // the name "Toc.bin".
  const toc = {
    "Toc.toc": 'CD_ROM\nDATAFILE "Toc.bin" 1:2:3 // bytes',
    "Toc.bin": "SEGASATURN, toc",
  };
  // The double space in "A  B" is meant: the title is shown as "A B", while the copied files keep
  // their names so that the sheet and its image still belong together.
  const files = { ...ccd("A  B", "SEGASATURN"), ...ccd("Other", "PLAYSTATION"), ...toc };
  await writeFiles(folder, files);
  await createZip(at("Saturn.zip"), ccd("Zip", "SEGASATURN, zip"));
  await createZip(at("Other.zip"), ccd("Zip 2", "PLAYSTATION, zip"));
  const snapshot = await importFiles(...Object.keys(files), "Saturn.zip", "Other.zip");
  expect(list(snapshot)).toEqual([
    "saturn A B",
    "ps1 Other",
    "saturn Toc",
    "saturn Zip",
    "ps1 Zip 2",
  ]);
  // Saturn games keep the sheet and the subchannels beside the image. Of the ps1 discs only the
  // .img is copied.
  const games = await Promise.all(snapshot.libraryGames.map(readGame));
  expect(games).toEqual([
    ccd("A  B", "SEGASATURN"),
    { "Other.img": "PLAYSTATION" },
    toc,
    ccd("Zip", "SEGASATURN, zip"),
    { "Zip 2.img": "PLAYSTATION, zip" },
  ]);
  // What was copied as a whole is deleted. Of Other and Zip 2 the .ccd and .sub files were not
  // taken in, so those sources stay complete, including the image that the library does have.
  expect(Object.keys(await readFiles(folder)).filter((name) => !name.includes("/"))).toEqual([
    "Other.ccd",
    "Other.img",
    "Other.sub",
    "Other.zip",
  ]);
});

it("lists each disc, also when its sheet equals another one or is of no use", async () => {
  const ccd = (name: string): TestFiles => ({
    [`${name}.ccd`]: "[CloneCD]",
    [`${name}.img`]: `SEGASATURN, ${name}`,
    [`${name}.sub`]: "subchannels",
  });
  await createZip(at("Toc.zip"), { "Toc.toc": 'DATAFILE "Toc.bin"', "Toc.bin": "PLAYSTATION" });
  // Game and Translated have equal .ccd and .sub files and differ only in the image, so neither
  // may hide the other. Half lacks its .sub file, and the sheet in Toc.zip belongs to a ps1 disc;
  // both are listed by their image alone.
  await watch({
    ...ccd("Game"),
    ...ccd("Translated"),
    "Half.ccd": "[CloneCD]",
    "Half.img": "SEGASATURN, half",
    "Toc.zip": await readFile(at("Toc.zip")),
  });
  const { libraryGames } = await scan();
  expect(await Promise.all(libraryGames.map(readGame))).toEqual([
    ccd("Game"),
    { "Half.img": "SEGASATURN, half" },
    { "Toc.bin": "PLAYSTATION" },
    ccd("Translated"),
  ]);
  // With the missing file the set of three is complete, so the sheet is now of use and becomes the
  // file by which the game is listed.
  await watch({ "Half.sub": "subchannels of half" });
  expect((await scan()).libraryGames.map((game) => game.fileName)).toContain("Half.ccd");
});

// The flag says whether the archives may go once their game is copied. Saves, patches, other
// archives and unknown files keep them in place. The name with a line break is there because a
// listing that is read line by line would split it; %j prints it escaped in the test's title.
it.each([
  ["Game.dsv", false],
  ["Game.st0", false],
  ["Translation.ips", false],
  ["More games.rar", false],
  ["Manual.txt", false],
  ["save", false],
  ["two\nlines.sav", false],
  ["Readme.txt", true],
  ["Game.nfo", true],
  ["Copy of the game.gba", true],
])("deletes archives with a game and %j: %s", async (name, isDeleted) => {
  await library.changeLibrarySettings({ deleteSourceFilesAfterImport: true });
  // In the rows with true the second file has the same bytes as the game. So "Copy of the
  // game.gba" is a duplicate and not a second game that would be lost with the archive.
  const files = { "Game.gba": "game", [name]: isDeleted ? "game" : "the only copy" };
  await createZip(at("a.zip"), files);
  await createSevenZip(at("b.7z"), files);
  await importFiles("a.zip", "b.7z");
  expect([existsSync(at("a.zip")), existsSync(at("b.7z"))]).toEqual([!isDeleted, !isDeleted]);
});

it("deletes no archive that holds more than its listing shows", async () => {
  await library.changeLibrarySettings({ deleteSourceFilesAfterImport: true });
  // Built by hand, so that the archives can hold entries that an ordinary tool would not pack
  // together: two names that differ only in case, and a path that leads out of the folder.
  const zip = (...names: string[]) => createRawZip(names.map((name) => ({ name })));
  const names = ["letters.zip", "paths.zip"];
  await writeFiles(folder, {
    "letters.zip": zip("Game.gba", "GAME.gba"),
    "paths.zip": zip("Other.gba", "../Better.gba"),
  });
  // One game comes out of each archive although each has two entries. The second entry can get
  // lost in unpacking, so both archives have to stay.
  expect((await importFiles(...names)).libraryGames).toHaveLength(2);
  expect(names.filter((name) => existsSync(at(name)))).toEqual(names);
});

it("deletes no file that was replaced in the meantime", async () => {
  await library.changeLibrarySettings({ deleteSourceFilesAfterImport: true });
  await writeFiles(folder, { "Game.gba": "old" });
  // The stub writes new content to the source in the midst of the import. Deleting by path alone
  // would then remove a file that is not the one the user imported. It applies to one call; later
  // ones reach the real method.
  vi.spyOn(DesktopManagedRomRepository.prototype, "flushManagedRoms").mockImplementationOnce(() =>
    writeFile(at("Game.gba"), "new"),
  );
  await importFiles("Game.gba");
  expect(await readFile(at("Game.gba"), "utf8")).toBe("new");
});

it("shows what an import has copied, also when it can't be recorded", async () => {
  // Has the library build a snapshot while it is still empty. If the failed import didn't renew
  // it, the last line would get this old one without the game.
  await library.snapshotService.getSnapshot();
  await writeFiles(folder, { "Game.gba": "game" });
  vi.spyOn(library.metadataFile, "restoreDeletedLibraryGameIds").mockRejectedValueOnce(
    new Error("disk full"),
  );
  await expect(importFiles("Game.gba")).rejects.toThrow("disk full");
  expect(list(await library.snapshotService.getSnapshot())).toEqual(["gba Game"]);
});

describe("files that give no game", () => {
  it("don't keep the others out", async () => {
    await watch({
      "Good.gba": "good",
      "._Good.gba": "left by another system",
      "README.md": "# Hello\n",
      "Alone.cue": cue("lost.bin"),
      "broken.zip": "no archive",
    });
    expect(list(await scan())).toEqual(["gba Good"]);
    await scan();
    // Two warnings after two scans: a file that gives trouble is reported once, not again with
    // each scan, which would make four. The other files that give no game are passed over in
    // silence.
    expect(warn).toHaveBeenCalledTimes(2);
  });

  it("are reported by an import, after everything else is in", async () => {
    await writeFiles(folder, { "Good.gba": "good", "Alone.cue": cue("lost.bin") });
    const missing = ["1.gba", "2.gba", "3.gba", "4.gba", "5.gba"];
    // Six of the seven names fail. Five of them are told, Alone.cue and 1.gba to 4.gba, and the
    // sixth is only counted: "And 1 more."
    await expect(importFiles("Alone.cue", "Good.gba", ...missing)).rejects.toThrow(
      /lost\.bin “1\.gba” can't be imported: no such file or directory\..*“4\.gba”.* And 1 more\.$/,
    );
    expect(list(await library.snapshotService.getSnapshot())).toEqual(["gba Good"]);
  });

  it("are named when there is nothing else, while folders are left to Settings", async () => {
    await writeFiles(folder, {
      "notes.txt": "text",
      "broken.zip": "no archive",
      "Good.gba": "good",
    });
    await createZip(at("texts.zip"), { "notes.txt": "text" });
    await mkdir(at("Games"));
    const names = ["notes.txt", "texts.zip", "Games", "broken.zip"];
    // Each name gets its own reason, in the order of the import. The two kinds of failure differ:
    // a file without a game is merely of no use, while a broken archive can't be read.
    await expect(importFiles(...names)).rejects.toThrow(
      "“notes.txt” holds no game. “texts.zip” holds no game. Folders can be watched in Settings. " +
        "“broken.zip” can't be imported: it is damaged or not a ZIP archive.",
    );
    // The same files without the broken archive, together with a game. Now the import succeeds,
    // since files that hold no game are worth a message only when nothing came in.
    await importFiles("notes.txt", "texts.zip", "Games", "Good.gba");
  });

  it("leave the archive in place that held them", async () => {
    await library.changeLibrarySettings({ deleteSourceFilesAfterImport: true });
    await createZip(at("unknown.zip"), { "Better.gba": "better", "Unknown.iso": "no console" });
    await createZip(at("save.zip"), { "Best.gba": "best", "Best.sav": "my progress" });
    await createZip(at("disc.zip"), { "Pal.pbp": "disc", "Pal.sbi": "what the disc needs" });
    // Each archive here holds one good game and something the library can't keep, so the game is
    // taken in but the archive stays.
    const damaged = createRawZip([
      { name: "Bad.gba", content: "BAD CONTENT" },
      { name: "Good.gba", content: "good" },
    ]);
    // Overwrites the first four bytes of the stored text, so "BAD CONTENT" becomes "LOSTCONTENT".
    // The length still fits but the checksum doesn't, so the entry fails only when it is unpacked,
    // and Good.gba can still be read.
    damaged.write("LOST", damaged.indexOf("BAD CONTENT"));
    await writeFile(at("damaged.zip"), damaged);

    await expect(importFiles("damaged.zip", "unknown.zip", "save.zip", "disc.zip")).rejects.toThrow(
      '"Bad.gba" in damaged.zip',
    );
    expect(list(await library.snapshotService.getSnapshot())).toEqual([
      "gba Best",
      "gba Better",
      "gba Good",
      "psp Pal",
    ]);
    for (const name of ["damaged.zip", "unknown.zip", "save.zip", "disc.zip"]) {
      // The name is passed as the message, so that a failure tells which of the four archives is
      // gone.
      expect(existsSync(at(name)), name).toBe(true);
    }
  });
});

describe("a deleted game", () => {
  // Scans before it deletes, so spies set up earlier also act on that scan. It gives the snapshot
  // after the deletion.
  const deleteFirst = async () => {
    const [game] = (await scan()).libraryGames as [LibraryGame];
    return library.snapshotService.deleteLibraryGame({ libraryGameId: game.id });
  };

  it("makes room on a full disk, which has none for the record before", async () => {
    await watch({ "Game.gba": "game" });
    // On a full disk the record can't be written until the game's files are gone. The first
    // attempt fails and later ones reach the real method, so the deletion has to go on after the
    // failure.
    vi.spyOn(library.metadataFile, "deleteMany").mockRejectedValueOnce(new Error("disk full"));
    expect(list(await deleteFirst())).toEqual([]);
    expect(await readFiles(library.paths.romsDirectoryPath)).toEqual({});
  });

  it("doesn't hide another one that is put in its place", async () => {
    const readGames = async () => Promise.all((await restart()).libraryGames.map(readGame));
    // Both archives have the same name and place and differ only in the ROM they hold. A deletion
    // remembered by path would hide the second game too.
    await watch({ "Game.7z": await readSevenZip({ "Game.gba": "one" }) });
    await deleteFirst();
    expect(await readGames()).toEqual([]);
    await rm(at("some.7z"));
    await watch({ "Game.7z": await readSevenZip({ "Game.gba": "two" }) });
    expect(await readGames()).toEqual([{ "Game.gba": "two" }]);
  });

  it("stays away from its watch folder, until it is imported by hand", async () => {
    await watch({ "Game.gba": "game" });
    expect(list(await deleteFirst())).toEqual([]);
    expect(list(await restart())).toEqual([]);
    expect(await readFiles(library.paths.romsDirectoryPath)).toEqual({});
    // This is the very file that the scans pass over. Naming it in an import shows that the user
    // wants it back, and so undoes the deletion.
    expect(list(await importFiles("user-data/watch-folder/Game.gba"))).toEqual(["gba Game"]);
  });

  it("may be damaged on the disk", async () => {
    // Repeats "PSP_GAME" up to 5 MiB, so the console is found from the content. The sampling of
    // files fails throughout, so neither taking the game in nor deleting it may depend on it.
    await watch({ "Game.iso": Buffer.alloc(5 * 1024 * 1024, "PSP_GAME") });
    const sample = vi.spyOn(fileContent, "sampleFile").mockRejectedValue(diskFailure);
    onTestFinished(() => sample.mockRestore());
    expect(list(await deleteFirst())).toEqual([]);
    expect(await readFiles(library.paths.romsDirectoryPath)).toEqual({});
  });

  it("doesn't come back as a copy that was hidden behind it", async () => {
    const rom = "rom".repeat(1024 * 1024);
    await writeFiles(folder, { "Game.gba": rom });
    await createSevenZip(at("Game.7z"), { "Game.gba": rom });
    // Two sources make one visible game. Deleting only the copy that is shown would bring the
    // other one to light.
    expect(list(await importFiles("Game.gba", "Game.7z"))).toEqual(["gba Game"]);
    expect(list(await deleteFirst())).toEqual([]);
  });

  it("doesn't come back with metadata that was on the way", async () => {
    await watch({ "Game.gba": "game" });
    const [game] = (await scan()).libraryGames as [LibraryGame];
    await deleteFirst();
    // Built from the game as it was before the deletion, like an answer from a slow search for
    // metadata. Storing it must not make the deleted game known again.
    const late = { ...game, libraryGameId: game.id, title: "Found" };
    await library.snapshotService.updateLibraryGameMetadata(late);
    expect(list(await scan())).toEqual([]);
  });

  it("frees every copy that an earlier version made, and stays away under another name", async () => {
    // Two ids of 40 characters that don't come from the content, so the library has two folders
    // for the same ROM. Deleting the one game shown has to empty both.
    const [one = "", two = ""] = ["a", "b"].map((letter) => letter.repeat(40));
    await writeFiles(library.paths.romsDirectoryPath, {
      [`${one}/Game.gba`]: "game",
      [`${two}/Game.gba`]: "game",
    });
    await watch({ "Renamed.gba": "game" });
    expect(list(await deleteFirst())).toEqual([]);
    expect(await readFiles(library.paths.romsDirectoryPath)).toEqual({});
    // The ROM now has a name that the library hasn't met. It stays away because its content is
    // that of the deleted game.
    await rename(path.join(watchFolder(), "Renamed.gba"), path.join(watchFolder(), "Again.gba"));
    expect(list(await restart())).toEqual([]);
  });

  it("doesn't come back disc by disc", async () => {
    // The game is a set of two discs. The deletion has to be recorded for both, or they would come
    // back as single games at the next scan.
    await watch({ "Game.7z": await readSevenZip({ ...disc(1), ...disc(2) }) });
    expect(list(await deleteFirst())).toEqual([]);
    expect(list(await restart())).toEqual([]);
  });
});

it("keeps a disc away that an older version deleted, wherever the profile lies now", async () => {
  // An id that isn't derived from the disc as it is today. The scan must still find the existing
  // folder by what lies in it, and keep its id.
  const gameId = createManagedLibraryGameId("its sheet");
  const gameFolder = path.join(library.paths.romsDirectoryPath, gameId);
  await writeFiles(gameFolder, disc(1));
  await writeOldFiles(at("discs"), disc(1));
  await library.changeWatchFolders([at("discs")]);
  expect((await scan()).libraryGames.map(({ id }) => id)).toEqual([gameId]);
  // Writes only the record of the deletion and then removes the folder, without the service. So
  // nothing more than the id is known of the deleted disc.
  await library.metadataFile.delete({ libraryGameId: gameId });
  await rm(gameFolder, { recursive: true });
  // The watched discs lie outside the profile and stay where they are, and only the profile moves.
  // The deletion must hold although the library now has other absolute paths.
  await rename(at("user-data"), at("moved"));
  shell.userDataPath = at("moved");
  expect(list(await restart())).toEqual([]);
});

describe("discs that an older version took in as one game", () => {
  // The id is made from the full path of the archive and the names of its discs, so it can only be
  // worked out once the folder of the test exists.
  const resolveGameId = () =>
    createManagedLibraryGameId(
      `${watchFolder()}/Game.7z#disc-set:game:Game (Disc 1).cue|Game (Disc 2).cue`,
    );

  beforeEach(async () => {
    await watch({ "Game.7z": await readSevenZip({ ...disc(1), ...disc(2) }) });
    // The playlist names two discs but the folder holds only the first, as if the second had got
    // lost. The archive in the watch folder still has both.
    await writeFiles(path.join(library.paths.romsDirectoryPath, resolveGameId()), {
      ...disc(1),
      "Game.m3u": "Game (Disc 1).cue\nGame (Disc 2).cue\n",
    });
  });

  it("stay that game, and get their lost disc back", async () => {
    const { libraryGames } = await scan();
    // The game has no disc set of its own kind: the playlist within its folder joins the discs. It
    // must neither change its id nor appear a second time as a set made from the archive.
    expect(libraryGames).toMatchObject([
      { discSet: null, fileName: "Game.7z :: Game.m3u", id: resolveGameId() },
    ]);
    expect(await readGame(libraryGames[0] as LibraryGame)).toMatchObject(disc(2));
  });

  it("stay away when it is deleted", async () => {
    const [game] = (await scan()).libraryGames as [LibraryGame];
    await library.snapshotService.deleteLibraryGame({ libraryGameId: game.id });
    expect(list(await restart())).toEqual([]);
  });
});

describe("the game's console", () => {
  const startWithGame = async () => {
    await writeFiles(folder, { "Game.nes": "game" });
    const { libraryGames } = await importFiles("Game.nes");
    return (libraryGames[0] as LibraryGame).id;
  };

  it("is the user's choice, which starts the game's preferences anew", async () => {
    const { snapshotService } = library;
    const libraryGameId = await startWithGame();
    await snapshotService.updateLibraryGameLaunchPreferences({
      launchPreferences: { graphicsProfile: "sharp" },
      libraryGameId,
    });
    // The preferences chosen for the nes don't carry over, so "sharp" becomes null. The title
    // doesn't depend on the console and stays.
    await snapshotService.updateLibraryGameSystem({ libraryGameId, systemId: "snes" });
    expect((await restart()).libraryGames).toMatchObject([
      { launchPreferences: { graphicsProfile: null }, systemId: "snes", title: "Game" },
    ]);
  });

  it.each([
    ["Unsupported system: toaster", "toaster", undefined],
    ["Library game not found: nobody", "snes", "nobody"],
  ])("is refused: %s", async (message, systemId, otherGameId) => {
    // Each row has just one thing wrong: an existing game with an unknown system, or a known
    // system with an id that no game has.
    const libraryGameId = otherGameId ?? (await startWithGame());
    await expect(
      library.snapshotService.updateLibraryGameSystem({
        libraryGameId,
        systemId: systemId as PlatformId,
      }),
    ).rejects.toThrow(message);
  });

  it("stays as long as the game is in a disc set", async () => {
    await writeFiles(folder, { ...disc(1), ...disc(2) });
    const { libraryGames } = await importFiles("Game (Disc 1).cue", "Game (Disc 2).cue");
    const [{ id: libraryGameId }] = libraryGames as [LibraryGame];
    // The discs of a set share one console. Changing it for the set's entry alone would leave
    // discs of different systems in one game.
    await expect(
      library.snapshotService.updateLibraryGameSystem({ libraryGameId, systemId: "saturn" }),
    ).rejects.toThrow("Detach this game from its disc set before changing the system.");
  });
});

it("shows a game's file, also that of a disc hidden in a set", async () => {
  await writeFiles(folder, { ...disc(1), ...disc(2) });
  const { libraryGames } = await importFiles("Game (Disc 1).cue", "Game (Disc 2).cue");
  // The second disc isn't in the list of games by itself, only in the summary of its set. Its id
  // must still lead to its own folder and not to that of the first disc.
  const hidden = libraryGames[0]?.discSet?.discs[1] as LibraryGameDiscSummary;
  await library.snapshotService.revealLibraryGameSource({ libraryGameId: hidden.libraryGameId });
  expect(shell.showItemInFolder).toHaveBeenCalledWith(
    path.join(library.paths.romsDirectoryPath, hidden.libraryGameId, "Game (Disc 2).cue"),
  );
});

it("shows a game in a watch folder by itself once it is copied, not before", async () => {
  const changed = vi.fn();
  library.snapshotService.subscribeToChanges(changed);
  await mkdir(watchFolder(), { recursive: true });
  await library.snapshotService.initializeWatching();
  const filePath = path.join(watchFolder(), "Game.nes");
  // Keeps the real function before the spy takes its place. Calling files.findFile within the spy
  // would call the spy again without end.
  const { findFile } = files;
  const findGrown = vi.spyOn(files, "findFile").mockImplementation(async (sought) => {
    // The file grows by "part" each time the library looks at it, so two looks give different
    // sizes and it seems to be still on its way.
    if (sought === filePath) await appendFile(filePath, "part");
    return findFile(sought);
  });
  onTestFinished(() => findGrown.mockRestore());
  await writeFile(filePath, "part");
  expect(list(await scan())).toEqual([]);
  // The file stands still from here on. The calls counted so far are cleared afterwards, so that
  // only the change that the watcher itself brings is seen below.
  findGrown.mockRestore();
  changed.mockClear();
  const listGames = async () => (await library.snapshotService.getSnapshot()).libraryGames;
  // No scan is asked for any more, so the game can only appear because the watcher looks at the
  // file again by itself.
  await expect.poll(listGames).toHaveLength(1);
  expect(changed).toHaveBeenCalled();
  const libraryGames = await listGames();
  // Compared with the file on the disk, because the number of times "part" was added depends on
  // how often the library looked.
  expect(await readGame(libraryGames[0] as LibraryGame)).toEqual({
    "Game.nes": await readFile(filePath, "utf8"),
  });
});

it("shows what it has at once, while a watch folder is still copied", async () => {
  await watch({ "One.gba": "one" });
  await scan();
  await watch({ "Two.gba": "two" });
  library = startTestLibrary();
  const changed = vi.fn();
  library.snapshotService.subscribeToChanges(changed);
  // The promise below runs its function at once and puts its resolve here, so copy() is ready for
  // use when the spy begins to wait.
  let copy = () => {};
  const copying = new Promise<void>((resolve) => {
    copy = resolve;
  });
  const { ensureManagedRom } = DesktopManagedRomRepository.prototype;
  const ensureRom = vi.spyOn(DesktopManagedRomRepository.prototype, "ensureManagedRom");
  onTestFinished(() => ensureRom.mockRestore());
  // Holds back the first copy until the test calls copy(). It is a function and not an arrow, as
  // the real method needs the repository it was called on as its this.
  ensureRom.mockImplementationOnce(async function (this: DesktopManagedRomRepository, request) {
    await copying;
    return ensureManagedRom.call(this, request);
  });
  const looking = library.snapshotService.lookThroughWatchFolders();
  // Must come back while the copy is held up. If it waited for the watch folder, the test would
  // hang here, since copy() is called only further down.
  expect(list(await library.snapshotService.getSnapshot())).toEqual(["gba One"]);
  expect(changed).not.toHaveBeenCalled();
  copy();
  await looking;
  expect(changed).toHaveBeenCalled();
  expect(list(await library.snapshotService.getSnapshot())).toEqual(["gba One", "gba Two"]);
});

it("lets games be played while others are imported", async () => {
  await writeFiles(folder, { "One.gba": "one", "Two.gba": "two" });
  await importFiles("One.gba");
  const importing = importFiles("Two.gba");
  // The import isn't awaited, so this asks while it is under way. The answer has to come from the
  // games known so far: just "One".
  const known = await library.snapshotService.listKnownGames();
  expect(known.map(({ title }) => title)).toEqual(["One"]);
  expect((await importing).libraryGames).toHaveLength(2);
});

it("announces at its start only what has changed since", async () => {
  // Starts a library, takes what it shows before it looks at the watch folder, and subscribes only
  // then. So the calls counted come from initializeWatching and not from the first snapshot.
  const listChangesAtStart = async () => {
    library = startTestLibrary();
    const before = list(await library.snapshotService.getSnapshot());
    const changed = vi.fn();
    library.snapshotService.subscribeToChanges(changed);
    await library.snapshotService.initializeWatching();
    await library.watchService.stopWatching(); // as when the application ends
    return { before, isAnnounced: changed.mock.calls.length > 0 };
  };
  await watch({ "One.gba": "one", "Two.gba": "two" });
  // The three starts in turn: nothing known and two games found, so there is news; both known and
  // still there, so there is none; both known but Two.gba removed, so there is news again.
  expect(await listChangesAtStart()).toEqual({ before: [], isAnnounced: true });
  const both = ["gba One", "gba Two"];
  expect(await listChangesAtStart()).toEqual({ before: both, isAnnounced: false });
  await rm(path.join(watchFolder(), "Two.gba"));
  expect(await listChangesAtStart()).toEqual({ before: both, isAnnounced: true });
});

it("goes on when the watch folders can't be looked through", async () => {
  // Puts a file where the library needs its folder for ROMs, so that looking through the watch
  // folders fails.
  await writeFiles(path.join(shell.userDataPath, "managed-library"), { roms: "no folder" });
  // Nothing is returned to wait for, so no caller could catch a failure. It has to end as a
  // warning, not as an unhandled rejection that would end the process.
  library.snapshotService.lookThroughWatchFoldersLater();
  await vi.waitFor(() => expect(warn).toHaveBeenCalled());
});

it("makes one game of a copy that paused for long, and none of an empty file", async () => {
  await watch({ "Game.gba": "", "Game.nes": "first half" });
  expect(list(await scan())).toEqual(["nes Game"]);
  // The new content begins with the old one, so this is the same copy carried on. The half game
  // must be replaced and not kept beside the whole one.
  await watch({ "Game.nes": "first half, second half" });
  const { libraryGames } = await scan();
  expect(await Promise.all(libraryGames.map(readGame))).toEqual([
    { "Game.nes": "first half, second half" },
  ]);
});

it.each([
  [
    "a disc's sheet after its track",
    [{ "Game.bin": "PLAYSTATION" }, { "Game.cue": cue("Game.bin") }],
  ],
  [
    "a playlist after its discs",
    [disc(1), disc(2), { "Game.m3u": "Game (Disc 1).cue\nGame (Disc 2).cue\n" }],
  ],
])("makes one game of what arrives bit by bit: %s", async (_name, arrivals) => {
  for (const files of arrivals) {
    await watch(files);
    // Checked after each arrival, as a second game might show up at a step between and be gone at
    // the end.
    expect((await scan()).libraryGames).toHaveLength(1);
  }
  const { libraryGames } = await restart();
  // The arrivals merged into one object are the files expected in the game's folder. For the
  // playlist that is two sheets, two tracks and the .m3u file.
  expect(await Promise.all(libraryGames.map(readGame))).toEqual([Object.assign({}, ...arrivals)]);
});

it("finds games that couldn't be read while the network was away", async () => {
  await createZip(at("Zipped.zip"), { "Zipped.gba": "game" });
  await watch({ "Disc.iso": "PSP_GAME", "Zipped.zip": await readFile(at("Zipped.zip")) });
  // With both spies nothing can be read: file contents fail with an error, while archives merely
  // give undefined. Either way the files must be tried again once the spies are gone, and not be
  // kept as files without a game.
  const readPrefix = vi.spyOn(fileContent, "readFilePrefix").mockRejectedValue(diskFailure);
  const openArchive = vi
    .spyOn(DesktopArchiveReaderFactory.prototype, "openArchive")
    .mockResolvedValue(undefined);
  expect(list(await scan())).toEqual([]);
  readPrefix.mockRestore();
  openArchive.mockRestore();
  expect(list(await scan())).toEqual(["psp Disc", "gba Zipped"]);
});

it("finds the rest of its folders when one file can't be examined", async () => {
  // Moved into one another, these make paths that are too long for any look at them.
  const nest = (depth: number) => path.join(".", ...Array(depth).fill("d".repeat(200)));
  // Each of the 14 levels gets a file with a long name. Wherever the system's limit for paths
  // falls, there is a folder that can still be listed while the file in it can't be examined.
  for (let depth = 1; depth < 15; depth += 1) {
    await writeOldFiles(at("inner"), {
      [path.join(nest(depth), `${"f".repeat(200)}.gba`)]: "deep",
    });
  }
  // 14 folder names of 200 characters with their separators make about 2,800 characters. The inner
  // tree is as deep again, so together they exceed the 4,096 that Linux allows, though each part
  // alone can be created.
  const outer = path.join(watchFolder(), nest(14));
  await mkdir(outer, { recursive: true });
  await rename(at("inner"), path.join(outer, "inner"));
  // Takes the tree apart again, since paths of that length could not be removed with the test
  // folder.
  onTestFinished(() => rename(path.join(outer, "inner"), at("inner")));
  await watch({ "One.gba": "one" });
  await writeOldFiles(at("second"), { "Two.gba": "two" });
  await library.changeWatchFolders([at("second")]);
  // The deep files that are still within reach may be listed too, so only the two games that
  // matter are required.
  expect(list(await scan())).toEqual(expect.arrayContaining(["gba One", "gba Two"]));
});

it("doesn't remember a failure to read a file as what it holds", async () => {
  await watch({ "Disc.iso": "PSP_GAME" });
  vi.spyOn(fileContent, "readFilePrefix").mockRejectedValueOnce(diskFailure);
  expect(list(await scan())).toEqual([]);
  // Only the first read fails. If "no game" had been stored for the file, which hasn't changed
  // since, this scan would skip it.
  expect(list(await scan())).toEqual(["psp Disc"]);
});

it.skipIf(process.platform === "win32")("waits for no named pipe", async () => {
  await watch({ "Pipe.cue": cue("pipe.bin"), "Game.gba": "game" });
  // Opening a pipe to read waits until something writes to it, and here nothing does. Both ways in
  // are covered, as the track of a sheet and as an archive, and opening either would hang the
  // test.
  execFileSync("mkfifo", [path.join(watchFolder(), "pipe.bin"), at("pipe.zip")]);
  expect(list(await scan())).toEqual(["gba Game"]);
  await expect(importFiles("pipe.zip")).rejects.toThrow("pipe.zip can't be opened.");
});

it("keeps games that a playlist names without being their disc image", async () => {
  await createZip(at("Two.zip"), { "Two.cue": cue("Two.bin"), "Two.bin": "PLAYSTATION" });
  await watch({ "One.gb": "one", "Two.zip": await readFile(at("Two.zip")) });
  const before = list(await scan());
  expect(before).toEqual(["gb One", "ps1 Two"]);
  // This playlist names a cartridge game and an archive, not the discs of one game. If it took
  // them in as its parts, they would vanish from the list.
  await watch({ "Favourites.m3u": "One.gb\nTwo.zip\n" });
  expect(list(await scan())).toEqual(expect.arrayContaining(before));
});

it("has its own games when its folder is a copy of another library's", async () => {
  await watch({ "Game.gba": "game" });
  await scan();
  // Keeps the file times, so that the copied files look as unchanged as those of the first library
  // and only their place differs.
  await cp(at("user-data"), at("copy"), { preserveTimestamps: true, recursive: true });
  // Names the shared watch folder by its full path in the settings. As the profile was copied
  // before, the settings file has to be copied again, so that both libraries watch the same
  // folder.
  await library.changeWatchFolders([watchFolder()]);
  await cp(library.settingsFile.filePath, at("copy/retrovane-desktop-settings.json"));
  shell.userDataPath = at("copy");
  const { libraryGames } = await restart();
  const filePaths = libraryGames.map(({ source }) => resolveRomSourceHostFilePath(source));
  // library is the restarted one here, so its ROM directory lies in the copy. Paths taken over
  // from the first library would lead back into the other folder.
  expect(filePaths).toEqual([expect.stringContaining(library.paths.romsDirectoryPath)]);
});

it("keeps a disc when another one, whose sheet begins alike, takes its place", async () => {
  await watch({ "Game.cue": cue("1.bin"), "1.bin": "one" });
  await scan();
  // The new sheet begins with the whole of the old one, just like a copy that went on. But 1.bin
  // has other content, so it is another disc, and the first one must not be overwritten.
  await watch({ "Game.cue": cue("1.bin") + cue("2.bin"), "1.bin": "other", "2.bin": "disc" });
  const games = await Promise.all((await scan()).libraryGames.map(readGame));
  expect(games.map((files) => files["1.bin"]).sort()).toEqual(["one", "other"]);
});

it("gives the same objects for all that a change leaves as it was", async () => {
  await writeFiles(folder, { "Moss.nes": "moss", "Star.nes": "star" });
  const before = await importFiles("Moss.nes", "Star.nes");
  const [moss, star] = before.libraryGames as [LibraryGame, LibraryGame];
  const update = { ...moss, libraryGameId: moss.id, title: "Zebra" };
  const after = await library.snapshotService.updateLibraryGameMetadata(update);
  expect(list(after)).toEqual(["nes Star", "nes Zebra"]);
  // toBe compares identity. The new title moves Star from second to first place, so the old object
  // has to be found by game and not by its position in the list.
  expect(after.libraryGames[0]).toBe(star);
  expect(after.importedSources).toBe(before.importedSources);
});

it("unpacks an archive once, also a damaged one and one with deleted games", async () => {
  const startProgram = vi.spyOn(sevenZipProgram, "startSevenZip");
  await watch({
    "Games.7z": await readSevenZip({ "One.nes": "1", "Two.nes": "2", "Lost.cue": cue("lost") }),
  });
  const { libraryGames } = await scan();
  expect(list({ libraryGames } as DesktopLibrarySnapshot)).toEqual(["nes One", "nes Two"]);
  // Drops the calls made for building the archive and for the first scan, so that only those from
  // here on count.
  startProgram.mockClear();
  await scan();
  for (const { id } of libraryGames) {
    await library.snapshotService.deleteLibraryGame({ libraryGameId: id });
  }
  // The archive now holds two deleted games and a sheet without its track, so nothing in it can be
  // listed. That must not be a reason to start 7-Zip again.
  expect(list(await scan())).toEqual([]);
  expect(startProgram).not.toHaveBeenCalled();
});

it("never unpacks what it has a copy of, also after an update and from another place", async () => {
  await watch({
    "Disc.7z": await readSevenZip({ ...disc(1), "Alpha.iso": "BOOT2", "Beta.nes": "nes" }),
  });
  const games = list(await scan());
  expect(games).toEqual(["ps2 Alpha", "nes Beta", "ps1 Game"]);
  const createArguments = vi.spyOn(sevenZipProgram, "createSevenZipArguments");
  // After the version changes, what was remembered about the archive no longer suffices and it is
  // looked at anew. The copies already made still count.
  shell.version = "2.0.0";
  expect(list(await restart())).toEqual(games);
  await rename(path.join(watchFolder(), "Disc.7z"), path.join(watchFolder(), "Moved.7z"));
  expect(list(await scan())).toEqual(games);
  // "l" is the 7-Zip command that lists an archive. One listing is for the new version and one for
  // the new name; a command that extracts would show up here as well.
  expect(createArguments.mock.calls.map(([command]) => command)).toEqual(["l", "l"]);
});

it("answers requests made during a failing import with the library", async () => {
  await writeFiles(folder, { "Alone.cue": cue("lost.bin"), "Game.nes": "game" });
  // None of the three requests is awaited before the next is made. The failure of the first must
  // reach only its own caller, while the snapshot asked for last includes what the second import
  // brings.
  const failing = importFiles("Alone.cue");
  const good = importFiles("Game.nes");
  const snapshot = library.snapshotService.getSnapshot();
  await expect(failing).rejects.toThrow();
  expect(list(await snapshot)).toEqual(["nes Game"]);
  expect(await good).toEqual(await snapshot);
});

it("stops copying from a watch folder that the user removes", async () => {
  const names = Array.from({ length: 50 }, (_, index) => `Game ${index}.gba`);
  await writeOldFiles(at("wrong"), Object.fromEntries(names.map((name) => [name, name])));
  await library.changeWatchFolders([at("wrong")]);
  // Spied on after the folder was set, so that calls made for that don't count and the first one
  // seen belongs to the removal.
  const refreshWatching = vi.spyOn(library.watchService, "refreshWatching");
  const ensureRom = vi.spyOn(DesktopManagedRomRepository.prototype, "ensureManagedRom");
  onTestFinished(() => ensureRom.mockRestore());
  ensureRom.mockImplementation(async () => {
    // Holds up the copying until the folder is being removed, then fails. Without the wait the
    // scan could be through with its files before the removal begins.
    await vi.waitFor(() => expect(refreshWatching).toHaveBeenCalled());
    throw new Error("not copied");
  });
  const scanned = scan();
  await vi.waitFor(() => expect(ensureRom).toHaveBeenCalled());
  expect((await library.snapshotService.removeWatchFolder(at("wrong"))).watchFolders).toHaveLength(
    1,
  );
  expect(await scanned).toEqual(await library.snapshotService.getSnapshot());
  // Fewer than 50 attempts mean that the scan gave up the rest of the files once their folder was
  // no longer watched.
  expect(ensureRom.mock.calls.length).toBeLessThan(names.length);
});

it("takes nothing from the managed library when it lies in a watch folder", async () => {
  await writeFiles(folder, { "Game.nes": "game" });
  // The watched folder contains the profile and with it the managed copy of Game.nes. The scan has
  // to leave that part out, or it would count the copy as a further find, and the game count would
  // not be 1.
  await library.changeWatchFolders([folder]);
  const { libraryGames, watchFolders } = await scan();
  expect(libraryGames).toHaveLength(1);
  expect(watchFolders.map((watched) => watched.gameCount)).toEqual([1, 0]);
});

it("leaves archives alone when the user wants that", async () => {
  await library.changeLibrarySettings({
    deleteSourceFilesAfterImport: true,
    zipArchivesEnabled: false,
  });
  await createZip(at("Game.zip"), { "Game.nes": "game" });
  await watch({ "Watched.zip": await readFile(at("Game.zip")) });
  // Deletion is on as well, which makes this the case where a refused archive could get lost. It
  // has to stay, and is listed among the imported sources with no games.
  await expect(importFiles("Game.zip")).rejects.toThrow(
    "“Game.zip” can't be imported: archive imports are switched off in Settings.",
  );
  const { importedSources, libraryGames } = await library.snapshotService.getSnapshot();
  expect(libraryGames).toEqual([]);
  expect(importedSources).toEqual([{ gameCount: 0, path: at("Game.zip") }]);
  expect(existsSync(at("Game.zip"))).toBe(true);
});

it("lists every game of an archive once, also when their names are nearly the same", async () => {
  // The content of each book is its own file name, so the three differ. The entry "(copy)" has the
  // content of Red and is the one duplicate, which leaves 3 of the 4 entries as games.
  const books = ["Red", "Black", "White"].map((color) => `Saga - Book - ${color}.gba`);
  await createZip(at("Saga.zip"), {
    ...Object.fromEntries(books.map((name) => [name, name])),
    "Saga - Book - Red (copy).gba": "Saga - Book - Red.gba",
  });
  expect((await importFiles("Saga.zip")).libraryGames).toHaveLength(3);
  expect((await restart()).libraryGames).toHaveLength(3);
});
