/*
 * Puts disc images through a complete test library, by import, by watch folder scan and by the
 * check before launch, with real files in a temporary folder. Every test starts with a new folder
 * and library, set to delete sources after an import, so the disk shows whether a source was used
 * up or left alone. `importFiles` hands files over, and `readFirstTrack` then goes from the stored
 * sheet to its track, which proves that the two still fit together.
 */
import { existsSync } from "node:fs";
import { readFile, rm, symlink } from "node:fs/promises";
import path from "node:path";
import {
  createTestFolder,
  createZip,
  type TestFiles,
  writeFiles,
  writeOldFiles,
} from "@retrovane/node-kit/testing/test-files";
import { type LibraryGame, resolveRomSourceHostFilePath } from "@retrovane/shared/library";
import { beforeEach, expect, it, vi } from "vitest";
import { validateDiscImageCompanionsForLaunch } from "../../runner/launch/disc-image-check.ts";
import { startTestLibrary, type TestLibrary, useUserDataFolder } from "../testing/test-library.ts";
import { parseDescriptorReferencePaths } from "./descriptor-references.ts";

let folder: string;
let library: TestLibrary;

beforeEach(async () => {
  folder = await createTestFolder();
  useUserDataFolder(path.join(folder, "user-data"));
  library = startTestLibrary();
  await library.changeLibrarySettings({ deleteSourceFilesAfterImport: true });
});

const at = (name: string) => path.join(folder, name);
const importFiles = (...names: string[]) =>
  library.snapshotService.addImportedSourcePaths(names.map(at));
const cue = (name: string) => `FILE "${name}" BINARY\n  TRACK 01 MODE2/2352\n`;

/** What an emulator finds, which takes the sheet for UTF-8. */
async function readFirstTrack({ source }: LibraryGame): Promise<string> {
  const sheetPath = resolveRomSourceHostFilePath(source);
  // A sheet that names nothing gives "", which resolves to the folder itself; reading that fails,
  // and the test with it.
  const [name = ""] = parseDescriptorReferencePaths(sheetPath, await readFile(sheetPath, "utf8"));
  return readFile(path.resolve(path.dirname(sheetPath), name), "utf8");
}

const shiftJisName = Buffer.from([0x83, 0x51, 0x81, 0x5b, 0x83, 0x80]);
const cyrillicName = Buffer.from([0xc8, 0xe3, 0xf0, 0xe0]);

// None of these sheets is valid UTF-8, while `readFirstTrack` decodes the stored one as such. The
// test can therefore pass only if the library has written the sheet anew.
it.each<[string, string, Buffer]>([
  ["Western", "Pokémon.bin", Buffer.from(cue("Pokémon.bin"), "latin1")],
  ["Japanese", "ゲーム.bin", withName(shiftJisName)],
  ["Cyrillic", "Игра.bin", withName(cyrillicName)],
  ["UTF-16", "Été.bin", Buffer.from(`\ufeff${cue("Été.bin")}`, "utf16le")],
])("takes in a disc with a %s sheet, loose and from an archive", async (_, trackName, sheet) => {
  const files: TestFiles = { "Game.cue": sheet, [trackName]: "PLAYSTATION, loose" };
  await writeFiles(folder, { "Game.cue": sheet });
  // With the track still absent, the message must already show its name correctly decoded.
  await expect(importFiles("Game.cue")).rejects.toThrow(`Missing referenced file: ${trackName}`);
  await writeFiles(folder, files);
  // The two tracks differ in content, so that the loose game and the zipped one can be told apart
  // afterwards.
  await createZip(at("Game.zip"), { ...files, [trackName]: "PLAYSTATION, zipped" });
  const { libraryGames } = await importFiles("Game.cue", trackName, "Game.zip");
  const tracks = await Promise.all(libraryGames.map(readFirstTrack));
  expect(tracks.sort()).toEqual(["PLAYSTATION, loose", "PLAYSTATION, zipped"]);
  for (const name of ["Game.cue", trackName, "Game.zip"]) expect(existsSync(at(name))).toBe(false);
});

/**
 * `Buffer.from` has no encoding for these names, so their bytes are put in place of the "#" in an
 * otherwise plain sheet.
 */
function withName(name: Buffer): Buffer {
  const [start = "", end = ""] = cue("#.bin").split("#");
  return Buffer.concat([Buffer.from(start), name, Buffer.from(end)]);
}

// The Windows path exists nowhere, so its last part is looked for beside the sheet. The playlist's
// absolute path does exist, but in the playlist's own folder, and so it isn't refused as foreign.
it("takes in a disc whose sheet names the place where it was made", async () => {
  await writeFiles(folder, {
    "Game/Game.cue": cue("D:\\rips\\Game.bin"),
    "Game/Game.bin": "PLAYSTATION",
    "Other/List.m3u": at("Other/Disc.chd"),
    "Other/Disc.chd": "disc",
  });
  const { libraryGames } = await importFiles("Game/Game.cue", "Other/List.m3u");
  expect(await Promise.all(libraryGames.map(readFirstTrack))).toEqual(["PLAYSTATION", "disc"]);
});

it.each([
  ["../bin/Game.bin", "bin/Game.bin"],
  ["an absolute path", "private/letter.txt"],
])("copies nothing from another folder for a sheet: %s", async (written, name) => {
  await writeFiles(folder, {
    "cue/Game.cue": cue(written.startsWith("..") ? written : at(name)),
    [name]: "PLAYSTATION",
  });
  await expect(importFiles("cue/Game.cue")).rejects.toThrow(
    `"Game.cue" needs "${path.basename(name)}" from another folder.`,
  );
  expect((await library.snapshotService.getSnapshot()).libraryGames).toEqual([]);
  // A refused import must leave both files in place, even though sources are set to be deleted.
  expect([existsSync(at("cue/Game.cue")), existsSync(at(name))]).toEqual([true, true]);
});

it("starts disc sets, whose playlists name the library's own files wherever they lie", async () => {
  await writeFiles(folder, {
    "Game (Disc 1).cue": cue("1.bin"),
    "1.bin": "PLAYSTATION 1",
    "Game (Disc 2).cue": cue("2.bin"),
    "2.bin": "PLAYSTATION 2",
  });
  const { libraryGames } = await importFiles("Game (Disc 1).cue", "Game (Disc 2).cue");
  expect(libraryGames).toMatchObject([{ discSet: { discCount: 2 } }]);
  const [game] = libraryGames as [LibraryGame];
  // There is no value to compare: the check rejects when a companion isn't acceptable, and that
  // would fail the test.
  await validateDiscImageCompanionsForLaunch(game.source);
});

it("finds a lost track that turns up in a watch folder in other letter case", async () => {
  const watchFolder = at("user-data/watch-folder");
  const scan = async () => (await library.scan()).libraryGames;
  await writeOldFiles(watchFolder, { "Game.cue": cue("Game.bin") });
  // Silences the console for the scan that lacks the track; it is restored before the second one.
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  expect(await scan()).toEqual([]);
  warn.mockRestore();
  await writeOldFiles(watchFolder, { "GAME.BIN": "PLAYSTATION" });
  // The sheet says "Game.bin" and the disk "GAME.BIN", so where letter case counts, this read
  // works only if the stored track bears the sheet's name.
  expect(await Promise.all((await scan()).map(readFirstTrack))).toEqual(["PLAYSTATION"]);
});

it.each([
  ["Game.ccd", "Game.img"],
  ["Game.toc", "Game.bin"],
  ["Game.mds", "Game.mdf"],
])("takes in the disc when only %s is chosen, or says what is missing", async (sheet, image) => {
  // The .ccd ignores this text and derives "Game.img" and "Game.sub" from its own name. The latter
  // is never written, and the import must succeed without it.
  await writeFiles(folder, { [sheet]: `DATAFILE "${image}"` });
  await expect(importFiles(sheet)).rejects.toThrow(image);
  await writeFiles(folder, { [image]: "PLAYSTATION" });
  expect((await importFiles(sheet)).libraryGames).toMatchObject([{ fileName: image }]);
  // Only the sheet was chosen here, and both files must remain, unlike in the first test, where
  // every file was passed by name.
  expect([existsSync(at(sheet)), existsSync(at(image))]).toEqual([true, true]);
});

it.each([
  ["Game.cue", cue("Game.bin"), "Game.bin"],
  ["Game.toc", 'DATAFILE "Game.bin"', "Game.bin"],
])("follows links to the game's own files alone: %s", async (sheetName, sheet, trackName) => {
  await writeFiles(folder, {
    "discs/own/Game.bin": "PLAYSTATION",
    [`discs/${sheetName}`]: sheet,
    "private.txt": "secret",
  });
  const link = (target: string, name: string) => symlink(at(target), at(name));
  // By its name the track lies beside the sheet, but the link leads above that folder, and where
  // it leads counts.
  await link("private.txt", `discs/${trackName}`);
  await expect(importFiles(`discs/${sheetName}`)).rejects.toThrow("from another folder");
  await rm(at(`discs/${trackName}`));
  await link(`discs/own/${trackName}`, `discs/${trackName}`);
  // Now the sheet is a link as well: `createNeighbourTest` accepts files near the link and near
  // the file it leads to.
  await link(`discs/${sheetName}`, sheetName);
  await link(`discs/${trackName}`, trackName);
  const { libraryGames } = await importFiles(sheetName);
  expect(libraryGames.map(({ title }) => title)).toEqual(["Game"]);
});

it("refuses a sheet that names thousands of files, and no other game", async () => {
  // Neither sheet passes the limit of 1000 alone. The playlist adds 2 names, the first sheet
  // brings the sum to 503, and the second to 1004.
  const names = Array.from({ length: 501 }, (_, index) => `Track ${index}.bin`);
  const files = {
    "Discs.m3u": "1.cue\n2.cue",
    "1.cue": names.map(cue).join(""),
    "2.cue": names.map((name) => cue(`More ${name}`)).join(""),
    "other.gb": "another game",
  };
  await writeFiles(folder, files);
  await createZip(at("Discs.zip"), files);
  for (const name of ["Discs.m3u", "Discs.zip"]) {
    await expect(importFiles(name)).rejects.toThrow("“Discs.m3u” names too many files.");
  }
  // The archive's import is rejected because of the playlist, yet the other game in it has been
  // taken in.
  const { libraryGames } = await library.snapshotService.getSnapshot();
  expect(libraryGames.map(({ title }) => title)).toEqual(["other"]);
});

// The message names the image, whose content was examined, and not the sheet that was chosen.
it("says so when a sheet's disc is no game", async () => {
  await writeFiles(folder, { "Data.ccd": "[CloneCD]", "Data.img": "letters" });
  await expect(importFiles("Data.ccd")).rejects.toThrow('No game was found in "Data.img".');
});
