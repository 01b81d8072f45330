/*
 * Kills a library process at moments spread over an import, and checks that the next start ends
 * with whole games, each there once. The forked program works in steps: it sends one message after
 * starting, then the list of games after each "go on". Every round has its own library folder,
 * while the archives are shared. The check starts the program again on what the killed one left,
 * and expects the watched games after the first step and all games after the second.
 */
import type { ChildProcess } from "node:child_process";
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { mkdtemp, readdir, rm } from "node:fs/promises";
import path from "node:path";
import {
  createSevenZip,
  createTestFolder,
  createZip,
  readFiles,
  type TestFiles,
  writeOldFiles,
} from "@retrovane/node-kit/testing/test-files";
import {
  type LibraryGame,
  type RomSourceDescriptor,
  resolveRomSourceHostFilePath,
} from "@retrovane/shared/library";
import { expect, it } from "vitest";
import { forkLibraryProcess } from "../../../../tests/library-process/fork-library.ts";
import { interruptEvenly } from "../../../../tests/library-process/interrupt-evenly.ts";

/**
 * The path is resolved against the working directory, so the test has to run from the folder that
 * contains "tests".
 */
const importProgramPath = path.resolve("tests/library-process/import-games.ts");

const range = (count: number) => Array.from({ length: count }, (_, index) => index + 1);
/**
 * Random content makes every file different, so no game can pass for a duplicate of another, and
 * mixed-up files show. The text is 200,000 characters long.
 */
const createContent = () => randomBytes(100_000).toString("hex");

const createCartridge = (name: string): TestFiles => ({ [`${name}.gba`]: createContent() });
const createDisc = (name: string): TestFiles => ({
  [`${name}.cue`]: `FILE "${name} (Track 1).bin" BINARY\nFILE "${name} (Track 2).bin" BINARY\n`,
  [`${name} (Track 1).bin`]: createContent(),
  [`${name} (Track 2).bin`]: createContent(),
});

/** A game's files by the name of the ROM or sheet that stands for them. */
type Games = Map<string, TestFiles>;
/**
 * The first key stands for the game. Such keys keep the order in which they were written, so
 * createDisc has to name its sheet before the tracks.
 */
const toGames = (all: TestFiles[]): Games =>
  new Map(all.map((files) => [Object.keys(files)[0] as string, files]));

const watched = toGames([
  ...range(30).map((number) => createCartridge(`Watched ${number}`)),
  ...range(6).map((number) => createDisc(`Watched Disc ${number}`)),
]);
/**
 * Each of the six archives holds a cartridge and a disc, which adds 12 games to the 36 watched
 * ones. The two discs of the set make 50 entries in all.
 */
const zipped = range(6).map((number) => [
  createCartridge(`Zipped ${number}`),
  createDisc(`Zipped Disc ${number}`),
]);
const set = [createDisc("Set (Disc 1)"), createDisc("Set (Disc 2)")];
const all: Games = new Map([...watched, ...toGames([...zipped.flat(), ...set])]);

it('survives "kill -9" at fifty moments of an import', async () => {
  const folder = await createTestFolder();
  const archivePaths = await Promise.all([
    ...zipped.map((files, index) =>
      createZip(path.join(folder, `${index}.zip`), Object.assign({}, ...files)),
    ),
    createSevenZip(path.join(folder, "Set.7z"), Object.assign({}, ...set)),
  ]);

  const watchedFiles = Object.assign({}, ...watched.values());
  await interruptEvenly(50, 10, async () => {
    const userDataPath = await mkdtemp(path.join(folder, "library-"));
    await writeOldFiles(path.join(userDataPath, "watch-folder"), watchedFiles);
    const start = async () => {
      const program = await forkLibraryProcess(importProgramPath, userDataPath, ...archivePaths);
      // The first message has to be taken here, or goOn would mistake it for a list of games.
      await once(program, "message");
      return program;
    };
    return {
      start: async () => {
        // Only the managed library is removed, so that there is something to import again; the
        // rest of the user data stays.
        await rm(path.join(userDataPath, "managed-library"), { force: true, recursive: true });
        return start();
      },
      work: async (program) => {
        await goOn(program);
        await goOn(program);
      },
      check: async () => {
        // This is the inner start, which removes nothing: the program has to cope with what the
        // kill left behind.
        const program = await start();
        await expectWholeGames(await goOn(program), watched);
        await expectWholeGames(await goOn(program), all);
        // Temporary and cache files of the killed import must be gone by now, at any depth.
        const names = await readdir(userDataPath, { recursive: true });
        expect(names.filter((name) => /tmp|cache/.test(name))).toEqual([]);
        program.kill();
      },
    };
  });
}, 1_800_000);

/** Lets the program take its next step, and gives the library after it. */
async function goOn(program: ChildProcess): Promise<LibraryGame[]> {
  // The reply can't be missed: it arrives in a later turn of the event loop, when the listener
  // below is in place.
  program.send("go on");
  const [games] = await once(program, "message");
  return games;
}

/** Each of the expected games is there, and whatever is there is whole and there once. */
async function expectWholeGames(listed: LibraryGame[], expected: Games): Promise<void> {
  // A game on several discs is replaced by its discs, as each of them has a file of its own to
  // check.
  const discs = listed.flatMap((game): { source: RomSourceDescriptor }[] =>
    game.discSet ? game.discSet.discs : [game],
  );
  const sources = discs.map(({ source }) => resolveRomSourceHostFilePath(source));
  const names = sources.map((filePath) => path.basename(filePath));
  expect(names).toEqual([...new Set(names)]);
  expect(names).toEqual(expect.arrayContaining([...expected.keys()]));
  for (const filePath of sources) {
    // The whole folder around the game is compared, so a missing track, a cut file or a stray one
    // fails. So does a game that nobody expected, for which the map gives undefined.
    const files = await readFiles(path.dirname(filePath));
    expect(files).toEqual(all.get(path.basename(filePath)));
  }
}
