/*
 * Plays small test games in the built runner, which runs as a process of its own, and judges it
 * from outside: by its answers and messages, by the pictures it sends and by the files it leaves.
 * A launch names the game, core, settings and folders; loading it gives the session id that later
 * commands carry. The games draw their own state, so a picture tells how often a button was
 * pressed, whether it is held and where a square stands. That count is also the first byte of the
 * games' save, which lets pictures, states and save files be compared with each other.
 */
import { execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import { createWriteStream } from "node:fs";
import {
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  rm,
  stat,
  symlink,
  utimes,
  writeFile,
} from "node:fs/promises";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import path from "node:path";
import { pipeline } from "node:stream/promises";
import { setTimeout as delay } from "node:timers/promises";
import type { RunnerLoadRomPayload } from "@retrovane/shared/emulation";
import { borrowedGameIdStart } from "@retrovane/shared/library";
import { decode } from "fast-png";
import { afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import { ZipFile } from "yazl";
import {
  readTestGamePicture,
  type TestGameName,
  writeTestGame,
} from "../../../tests/fixtures/games/build.ts";
import { buildGameBoyGame } from "../../../tests/fixtures/games/game-boy.ts";
import { buildRunner } from "../build.ts";
import { playInBrowser } from "../test-support/play-in-browser.ts";
import { coreFolderPath, createLaunch, RunnerProcess } from "../test-support/runner-process.ts";
import { systemGStreamer } from "./gstreamer/pipeline.ts";

let program: string;
let folder: string;
/**
 * A test that starts another process has to stop this one and put the new one here, since
 * `afterEach` stops just the process that the variable holds at the end.
 */
let runner: RunnerProcess;

beforeAll(async () => {
  program = await buildRunner(path.join(import.meta.dirname, "../build/test"));
});

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), "retrovane-runner-"));
  runner = new RunnerProcess(program);
});

afterEach(async () => {
  // The process ends before its folder goes, because it may still write a save while it is ending.
  await runner.stop();
  await rm(folder, { recursive: true, force: true });
});

/**
 * The game is written into `folder` under its own name. A test that needs another cartridge
 * overwrites that file before it loads the launch, which stays valid because it holds the path.
 */
async function launchOf(
  game: TestGameName,
  platformId: RunnerLoadRomPayload["platformId"],
  coreId: RunnerLoadRomPayload["coreId"],
): Promise<RunnerLoadRomPayload> {
  return createLaunch(folder, { coreId, filePath: await writeTestGame(game, folder), platformId });
}

const gameBoy = () => launchOf("game-boy.gb", "gb", "mgba");

/**
 * The paths depend on the slot's name and not on the session, so a state saved in one session can
 * be loaded in a later one by making the slot again with the new session id.
 */
function createSlot(sessionId: string, slotId: string) {
  return {
    previewFilePath: path.join(folder, `${slotId}.png`),
    sessionId,
    slotId,
    stateFilePath: path.join(folder, `${slotId}.ss`),
  };
}

/** For so many seconds of the game, which pass more slowly on a busy machine. */
async function playOn(seconds: number): Promise<void> {
  // Time is counted in frames, 60 to a second: `playOn(0.5)` returns with the first picture that
  // is at least 30 frames after the one seen here. In a paused game the count stands still and
  // this would not return.
  const { frameIndex } = (await runner.waitForPicture()).frame;
  while ((await runner.waitForPicture()).frame.frameIndex < frameIndex + seconds * 60);
}

/** How often a button had been pressed in the test game, by each copy of its save. */
async function readSaveCopies(saveFolderPath: string): Promise<(number | undefined)[]> {
  const copiesFolder = path.join(saveFolderPath, "earlier-saves");
  // Without a copy there is no folder yet, which counts as an empty list.
  const names = await readdir(copiesFolder).catch(() => []);
  const copies = names.map((name) => readFile(path.join(copiesFolder, name, "battery.srm")));
  // `sort` without a function compares as text, so the counts have to stay below 10 for the order
  // to be that of numbers: 10 would come before 2.
  return (await Promise.all(copies)).map((copy) => copy[0]).sort();
}

/** Gives the environment in which the other cores are missing. */
async function installOnly(core: string): Promise<NodeJS.ProcessEnv> {
  // Works once a test, as the folder must not exist yet. The environment has to be given to a new
  // `RunnerProcess`.
  const coresPath = path.join(folder, "cores");
  const fileName = `${core}_libretro.so`;
  await mkdir(coresPath);
  await symlink(path.join(coreFolderPath, fileName), path.join(coresPath, fileName));
  return { RETROVANE_CORE_BUNDLE_DIR: coresPath };
}

/** Without the core's name and the checksum. */
function asOlderVersionsWroteIt(state: Buffer): Buffer {
  // The byte 13 places before the end holds the length of the core's name, which stands in front
  // of it. For "mgba" it is 4, so the last 17 bytes are left out. The result shares its memory
  // with `state`: a later change to one shows in the other.
  return state.subarray(0, -13 - state.readUInt8(state.length - 13));
}

function isRunning(processId: number): boolean {
  try {
    // Signal 0 is not delivered; it just checks for the process, and throws when there is none.
    return process.kill(processId, 0);
  } catch {
    return false;
  }
}

test.each([
  { coreId: "mgba", game: "game-boy.gb", height: 144, platformId: "gb", width: 160 },
  { coreId: "mgba", game: "game-boy-advance.gba", height: 160, platformId: "gba", width: 240 },
  // The other two are played by other cores of the same console, since these are not installed.
  { coreId: "fceumm", game: "nes.nes", height: 224, platformId: "nes", width: 256 },
  { coreId: "snes9x", game: "snes.sfc", height: 224, platformId: "snes", width: 256 },
] as const)(
  "plays $game and follows the buttons",
  async ({ coreId, game, platformId, ...size }) => {
    const sessionId = await runner.load(await launchOf(game, platformId, coreId));
    // The square is null in pictures in which the game has not drawn it yet, so this waits until
    // the game itself is on the screen.
    const idle = await runner.waitForPicture(({ squareX }) => squareX !== null);
    expect(idle).toMatchObject({ buttonHeld: false, frame: { ...size, sessionId }, presses: 0 });
    // Four bytes a pixel, without padding between rows: 160 × 144 × 4 = 92,160 for the Game Boy.
    expect(idle.frame.pixels.length).toBe(size.width * size.height * 4);

    runner.press(["a"]);
    await runner.waitForPicture(({ buttonHeld, presses }) => buttonHeld && presses === 1);
    runner.press([], ["a"]);
    await runner.waitForPicture(({ buttonHeld }) => !buttonHeld);
  },
);

test("a saved state returns to its frame, with a preview", async () => {
  const sessionId = await runner.load(await gameBoy());
  runner.press(["b"]);
  // A square beyond 9 makes the saved moment differ from a fresh start. `Number(null)` is 0, so a
  // picture without a square does not pass either.
  await runner.waitForPicture(({ presses, squareX }) => presses === 1 && Number(squareX) > 9);
  // While the game stands still, the state and its preview can't come from different moments. The
  // button is still held, which the preview has to show.
  await runner.send("pause", { sessionId });
  const slot = {
    previewFilePath: path.join(folder, "states/slot-2.png"),
    sessionId,
    slotId: "slot-2",
    stateFilePath: path.join(folder, "states/slot-2.ss"),
  };
  await runner.send("saveState", slot);
  const saved = decode(await readFile(slot.previewFilePath));
  const preview = readTestGamePicture(saved.data as Uint8Array, saved.width);
  expect(preview).toMatchObject({ buttonHeld: true, presses: 1 });

  runner.press([]);
  await runner.send("resume", { sessionId });
  await runner.waitForPicture(({ buttonHeld }) => !buttonHeld);
  runner.press(["b"]);
  await runner.waitForPicture(({ presses }) => presses === 2);
  await runner.send("pause", { sessionId });
  // The wait begins before the load, so the picture that is drawn in the pause can't be missed.
  // Until then the game shows two presses, so a picture with one press comes from the state.
  const shownInPause = runner.waitForPicture(({ presses }) => presses === 1);
  await runner.send("loadState", slot);
  // The picture after a load is one frame further than the preview, and the square moves one pixel
  // a frame: from 10 in the preview to 11 here.
  expect((await shownInPause).squareX).toBe(Number(preview?.squareX) + 1);
  await runner.send("resume", { sessionId });
  await runner.waitForPicture(({ presses }) => presses === 1);

  const state = await readFile(slot.stateFilePath);
  // A state without name and checksum still has to load. It must be on the disk before the next
  // change to `state`, whose memory it shares.
  await writeFile(slot.stateFilePath, asOlderVersionsWroteIt(state));
  await runner.send("loadState", slot);
  // Flips the lowest bit of one byte. Length and core name stay right, so it takes the checksum to
  // notice the damage.
  state.writeUInt8(state.readUInt8(1000) ^ 1, 1000);
  for (const [content, refusal] of [
    [state, "is damaged"],
    [state.subarray(0, state.length / 2), "is damaged"],
    ["not a state", "is damaged"],
    ["", "is damaged"],
  ] as const) {
    await writeFile(slot.stateFilePath, content);
    await expect(runner.send("loadState", slot)).rejects.toThrow(refusal);
  }
  // The last good load had one press, and four refused states must not have changed the running
  // game.
  await runner.waitForPicture(({ presses }) => presses === 1);
});

test.each([
  { coreId: "mgba", game: "game-boy-advance.gba", platformId: "gba" },
  { coreId: "fceumm", game: "nes.nes", platformId: "nes" },
] as const)(
  "takes an older version's state of $game before the first frame, but not a part of it",
  async ({ coreId, game, platformId }) => {
    const launch = await launchOf(game, platformId, coreId);
    const stateFilePath = path.join(folder, "autosave.ss");
    const previewFilePath = path.join(folder, game, "autosave.png"); // can't be written there
    const slotId = "autosave";
    let sessionId = await runner.load(launch);
    runner.press(["b"]);
    await runner.waitForPicture(({ presses }) => presses === 1);
    // Succeeds although the preview can't be written: a state must not be lost for want of its
    // picture.
    await runner.send("saveState", { previewFilePath, sessionId, slotId, stateFilePath });
    const state = asOlderVersionsWroteIt(await readFile(stateFilePath));
    runner.press([]);

    // Starting paused leaves the core without a single frame when the state arrives, which is the
    // case under test.
    sessionId = await runner.load({ ...launch, startPaused: true });
    // A state of this age has no checksum that could give away the missing 100 bytes, yet it has
    // to be refused, and the whole one accepted right after it.
    await writeFile(stateFilePath, state.subarray(0, -100));
    await expect(runner.send("loadState", { sessionId, slotId, stateFilePath })).rejects.toThrow(
      "is damaged",
    );
    await writeFile(stateFilePath, state);
    const shown = runner.waitForPicture(({ presses }) => presses === 1);
    await runner.send("loadState", { sessionId, slotId, stateFilePath });
    await shown;
  },
);

test("what the game saved is there again after the runner was killed", async () => {
  const launch = await gameBoy();
  await runner.load(launch);
  runner.press(["start"]);
  await runner.waitForPicture(({ presses }) => presses === 1);
  const saves = launch.runtimeDirectoryPaths.saveDirectoryPath;
  // The save reaches the disk some time after the picture. Until the file exists, `readFile`
  // rejects and the poll tries again. Killing the process before this would test nothing, as
  // SIGKILL leaves it no time to write.
  await expect.poll(async () => (await readFile(path.join(saves, "battery.srm")))[0]).toBe(1);
  await runner.stop("SIGKILL");

  runner = new RunnerProcess(program);
  await runner.load(launch);
  runner.press(["start"]);
  // Two presses, because the game went on counting from the one that it found in its save.
  await runner.waitForPicture(({ presses }) => presses === 2);
  await runner.stop("SIGTERM"); // at once, yet nothing is lost

  runner = new RunnerProcess(program);
  await runner.load(launch);
  await runner.waitForPicture(({ presses }) => presses === 2);
});

// `writesSave` tells whether loading a state also changes the save file. With `fceumm` the file
// then holds what it was when the state was made; with `mgba` the Game Boy game's file stays as
// the game last wrote it.
test.each([
  { button: "start", coreId: "mgba", game: "game-boy.gb", platformId: "gb", writesSave: false },
  { button: "a", coreId: "fceumm", game: "nes.nes", platformId: "nes", writesSave: true },
] as const)(
  "keeps each save that the $game game made by itself before a state took it back",
  async ({ button, coreId, game, platformId, writesSave }) => {
    const launch = await launchOf(game, platformId, coreId);
    const sessionId = await runner.load(launch);
    const slot = createSlot(sessionId, "slot-1");
    const saves = launch.runtimeDirectoryPaths.saveDirectoryPath;
    const save = async (count: number) => {
      runner.press([button]);
      await runner.waitForPicture(({ presses }) => presses === count);
      runner.press([]);
      await runner.waitForPicture(({ buttonHeld }) => !buttonHeld);
    };
    await runner.waitForPicture(({ squareX }) => squareX !== null);
    // Made before the first press, so loading it takes the count back to 0 and `save(1)` can
    // follow again.
    await runner.send("saveState", slot);
    await save(1);
    await save(2);
    await runner.send("loadState", slot);
    await save(1);
    await runner.send("loadState", slot);
    await save(1);
    const stateDate = new Date("2026-01-01");
    // An old date that no fresh write could have by chance. If the load writes the save file, the
    // file gets the date of the state, so the comparison below tells whether it was written.
    await utimes(slot.stateFilePath, stateDate, stateDate);
    await runner.send("loadState", slot);
    const { mtimeMs } = await stat(path.join(saves, "battery.srm"));
    expect(mtimeMs === stateDate.getTime()).toBe(writesSave);
    // The first load takes back save 2, the second and the third a save of 1. Equal saves are kept
    // once, hence two copies and not three. The first save of 1 was replaced by the game itself,
    // which makes no copy.
    expect(await readSaveCopies(saves)).toEqual([1, 2]);
    await playOn(0.5); // long enough for a core to show what the state brought
    await runner.send("closeRom", { sessionId });
    // 0 is the count that the state brought, 1 the last one that the game saved by itself.
    expect((await readFile(path.join(saves, "battery.srm")))[0]).toBe(writesSave ? 0 : 1);
  },
);

test("a game that saves all the time loses nothing after a load, nor after one that failed", async () => {
  const launch = await gameBoy();
  // Replaces the cartridge at the path that the launch already holds, which has to happen before
  // the load.
  await writeFile(path.join(folder, "game-boy.gb"), buildGameBoyGame({ savesAlways: true }));
  const saves = launch.runtimeDirectoryPaths.saveDirectoryPath;
  const sessionId = await runner.load(launch);
  const slot = createSlot(sessionId, "slot-1");
  // Waits for the disk as well as for the picture, so a count that is drawn but never written
  // makes the test fail.
  const save = async (count: number) => {
    runner.press(["start"]);
    await runner.waitForPicture(({ presses }) => presses === count);
    runner.press([]);
    await runner.waitForPicture(({ buttonHeld }) => !buttonHeld);
    await expect.poll(async () => (await readFile(path.join(saves, "battery.srm")))[0]).toBe(count);
  };
  await runner.waitForPicture();
  // The refused load comes first: it must not leave the runner holding back the saves that follow.
  await writeFile(slot.stateFilePath, "not a state");
  await expect(runner.send("loadState", slot)).rejects.toThrow("is damaged");
  await save(1);
  await runner.send("saveState", slot);
  await save(2);
  await save(3);
  await runner.send("loadState", slot);
  // The state was made at one press, so the next press gives 2, and this must replace the 3 on the
  // disk although it is the lower count.
  await save(2);
  await runner.stop("SIGKILL");

  runner = new RunnerProcess(program);
  await runner.load(launch);
  await runner.waitForPicture(({ presses }) => presses === 2);
});

// `as "mgba"` satisfies the compiler alone; the runner is given `gambatte`. A game that saves all
// the time rewrites its memory without new content, which must not count as a new save.
test.each([
  { coreId: "mgba", game: "game-boy.gb", platformId: "gb", savesAlways: false },
  { coreId: "mgba", game: "game-boy.gb", platformId: "gb", savesAlways: true },
  { coreId: "gambatte" as "mgba", game: "game-boy.gb", platformId: "gb", savesAlways: false },
  { coreId: "gambatte" as "mgba", game: "game-boy.gb", platformId: "gb", savesAlways: true },
  { coreId: "mgba", game: "game-boy-advance.gba", platformId: "gba", savesAlways: false },
  { coreId: "fceumm", game: "nes.nes", platformId: "nes", savesAlways: false },
  { coreId: "snes9x", game: "snes.sfc", platformId: "snes", savesAlways: false },
] as const)(
  "copies a save of $game with $coreId only when a state replaces it; saves always: $savesAlways",
  async ({ coreId, game, platformId, savesAlways }) => {
    const launch = await launchOf(game, platformId, coreId);
    if (savesAlways) await writeFile(path.join(folder, game), buildGameBoyGame({ savesAlways }));
    for (const evening of [1, 2, 3]) {
      const sessionId = await runner.load(launch);
      await playOn(0.5); // the game runs before its autosave is loaded
      // From the second evening on, the autosave brings the same count that the save file already
      // has, so nothing is lost and no copy may be made.
      if (evening > 1) await runner.send("loadState", createSlot(sessionId, "autosave"));
      await runner.waitForPicture(({ presses }) => presses === evening - 1);
      // Keeps the game at no presses, before the first one, for the load on the third evening.
      if (evening === 1) await runner.send("saveState", createSlot(sessionId, "slot-1"));
      runner.press(["a"]);
      await runner.waitForPicture(({ presses }) => presses === evening);
      runner.press([]);
      await runner.waitForPicture(({ buttonHeld }) => !buttonHeld);
      // The one load that takes something back: the save stands at 3 and the state at 0.
      if (evening === 3) await runner.send("loadState", createSlot(sessionId, "slot-1"));
      await runner.send("pause", { sessionId });
      await runner.send("saveState", createSlot(sessionId, "autosave"));
      await runner.send("closeRom", { sessionId });
    }
    // The evenings save 1, 2 and 3. The first two are replaced by further play, the last by the
    // state of slot-1, so 3 is the single copy.
    expect(await readSaveCopies(launch.runtimeDirectoryPaths.saveDirectoryPath)).toEqual([3]);
  },
);

test("remembers the core of a game that has a state, and of no other", async () => {
  const launch = await gameBoy();
  const cartridge = buildGameBoyGame();
  // The end is exclusive, so this clears the three bytes 0x147 to 0x149.
  cartridge.fill(0, 0x147, 0x14a); // has no memory in which the game could save
  await writeFile(path.join(folder, "game-boy.gb"), cartridge);
  const note = path.join(launch.runtimeDirectoryPaths.saveDirectoryPath, "core.txt");
  const play = async (saves: boolean) => {
    const sessionId = await runner.load(launch);
    await runner.waitForPicture();
    if (saves) await runner.send("saveState", createSlot(sessionId, "slot-1"));
    await runner.send("closeRom", { sessionId });
  };
  await play(false);
  // Playing and closing alone must leave no note, or a game would be tied to a core without having
  // anything that needs it.
  await expect(readFile(note)).rejects.toThrow("ENOENT");
  await play(true);
  // A later session without a state must not remove the note.
  await play(false);
  expect(await readFile(note, "utf8")).toBe("mgba");
});

test("gives a game back to its core, with its states, after another has stood in", async () => {
  const launch = await gameBoy();
  const note = path.join(launch.runtimeDirectoryPaths.saveDirectoryPath, "core.txt");
  const slotOf = (slotId: string) => ({
    previewFilePath: path.join(folder, `${slotId}.png`),
    slotId,
    stateFilePath: path.join(folder, `${slotId}.ss`),
  });
  const gambatteOnly = await installOnly("gambatte");
  // Without an environment the runner finds the usual cores again. The old process has to end
  // first, so that two never play with the same save folder.
  const play = async (environment?: NodeJS.ProcessEnv) => {
    await runner.stop();
    runner = new RunnerProcess(program, environment);
    return runner.load(launch);
  };
  const playWithOther = () => play(gambatteOnly);

  let sessionId = await play();
  runner.press(["a"]);
  await runner.waitForPicture(({ presses }) => presses === 1);
  // The first state decides that the game belongs to mgba, which the steps below rely on.
  await runner.send("saveState", { ...slotOf("slot-1"), sessionId });

  sessionId = await playWithOther();
  await expect(runner.send("loadState", { ...slotOf("slot-1"), sessionId })).rejects.toThrow(
    "saved with the emulator core mgba, which is missing now",
  );
  // Without a name it isn't called useless either, since the missing core may take it.
  const older = { ...slotOf("slot-3"), sessionId };
  const state = await readFile(slotOf("slot-1").stateFilePath);
  await writeFile(older.stateFilePath, asOlderVersionsWroteIt(state));
  // The `$` matters: the message has to end there, without a further sentence that would give up
  // the state for good.
  await expect(runner.send("loadState", older)).rejects.toThrow(/another game or core\.$/);
  await runner.send("saveState", { ...slotOf("autosave"), sessionId });
  await runner.send("loadState", { ...slotOf("autosave"), sessionId });

  // Both cores are there again, and mgba gets the game back in spite of the newer autosave by
  // gambatte.
  sessionId = await play();
  await expect(runner.send("loadState", { ...slotOf("autosave"), sessionId })).rejects.toThrow(
    "saved with the emulator core gambatte, but mgba plays the game now",
  );
  await runner.send("loadState", { ...slotOf("slot-1"), sessionId });
  await runner.waitForPicture(({ presses }) => presses === 1);

  // In a room the core is fixed by the room and not by the game's states, so the refusal has to
  // give another reason.
  sessionId = await runner.load({ ...launch, saveDataMode: "netplay" });
  await expect(runner.send("loadState", { ...slotOf("autosave"), sessionId })).rejects.toThrow(
    "saved with the emulator core gambatte, but rooms play the game with mgba",
  );

  sessionId = await playWithOther();
  // Unlike the autosave above, a state in a slot of the player's makes gambatte the game's core.
  // The next `play` has both cores and must choose gambatte, or slot-2 could not be loaded.
  await runner.send("saveState", { ...slotOf("slot-2"), sessionId });
  expect(await readFile(note, "utf8")).toBe("gambatte");
  sessionId = await play();
  await runner.send("loadState", { ...slotOf("slot-2"), sessionId });
});

test("copies a save before another core plays the game, which may store it otherwise", async () => {
  const launch = await gameBoy();
  const saves = launch.runtimeDirectoryPaths.saveDirectoryPath;
  const gambatteOnly = await installOnly("gambatte");
  const copies: (number | undefined)[][] = [];
  for (const [evening, environment] of [{}, {}, gambatteOnly, gambatteOnly, {}, {}].entries()) {
    await runner.stop();
    runner = new RunnerProcess(program, environment);
    const sessionId = await runner.load(launch);
    // The count goes on across the change of cores, so each one has to read what the other saved.
    await runner.waitForPicture(({ presses }) => presses === evening);
    runner.press(["a"]);
    await runner.waitForPicture(({ presses }) => presses === evening + 1);
    await runner.send("closeRom", { sessionId });
    copies.push(await readSaveCopies(saves));
  }
  // The core changes on the evenings 2 and 4, counted from 0. The save holds as many presses as
  // evenings have passed, so 2 and 4 are copied, and an evening with the same core as before adds
  // nothing.
  expect(copies).toEqual([[], [], [2], [2], [2, 4], [2, 4]]);
});

test("waits for room on the disk when it is told to end", async () => {
  const launch = await gameBoy();
  const { saveDirectoryPath } = launch.runtimeDirectoryPaths;
  await runner.load(launch);
  await rm(saveDirectoryPath, { force: true, recursive: true });
  // A file where the save folder should be makes every write below it fail, like a full disk but
  // without having to fill one.
  await writeFile(saveDirectoryPath, "in the way");
  runner.press(["start"]);
  await runner.waitForPicture(({ presses }) => presses === 1);
  // Not awaited, since the process can't end before the file in its way is gone.
  const ended = runner.stop("SIGTERM");
  await delay(1500);
  await rm(saveDirectoryPath);
  await ended;
  // The runner has to make the folder anew. Had it given up within the 1.5 seconds, there would be
  // no file to read.
  expect((await readFile(path.join(saveDirectoryPath, "battery.srm")))[0]).toBe(1);
});

test("keeps the clock of a cartridge from the first start on", async () => {
  const launch = await launchOf("game-boy.gb", "gb", "gambatte" as never);
  const game = buildGameBoyGame();
  game[0x147] = 0x10; // with a clock
  await writeFile(path.join(folder, "game-boy.gb"), game);
  const readClock = async () => {
    // Closing right after the load makes sure that the clock is written at the first start,
    // without the game having been played.
    await runner.send("closeRom", { sessionId: await runner.load(launch) });
    return readFile(path.join(launch.runtimeDirectoryPaths.saveDirectoryPath, "clock.rtc"));
  };
  const started = await readClock();
  expect(started.some((byte) => byte !== 0)).toBe(true);
  await delay(1100); // it counts seconds
  // The file holds when the clock was started and not what it shows. Equal bytes after more than a
  // second prove that the second start took over the first one's clock instead of setting a new
  // one.
  expect(await readClock()).toEqual(started);
});

test("gives no core the clock of another, and keeps both", async () => {
  const launch = await gameBoy();
  const saves = launch.runtimeDirectoryPaths.saveDirectoryPath;
  const game = buildGameBoyGame();
  game[0x147] = 0x10; // with a clock
  await writeFile(path.join(folder, "game-boy.gb"), game);
  const play = async (environment?: NodeJS.ProcessEnv) => {
    await runner.stop();
    runner = new RunnerProcess(program, environment);
    await runner.send("closeRom", { sessionId: await runner.load(launch) });
  };
  await play();
  const clock = await readFile(path.join(saves, "clock.rtc"));
  await play(await installOnly("gambatte"));
  // The other core must leave this file as it is, to the byte, and write its own beside it.
  expect(await readFile(path.join(saves, "clock.rtc"))).toEqual(clock);
  const otherClock = await readFile(path.join(saves, "clock-8.rtc"));
  // The first eight bytes are seconds since 1970, lowest byte first. Had the core been given the
  // clock of mgba, the number would hardly be within ten minutes of now.
  const startSeconds = Number(otherClock.readBigUInt64LE());
  expect(Math.abs(Date.now() / 1000 - startSeconds)).toBeLessThan(600); // not what mgba wrote
  await play();
  // Compares the length alone, since mgba may write a later time into its clock when it plays
  // again.
  expect(await readFile(path.join(saves, "clock.rtc"))).toHaveLength(clock.length);
});

test("goes on with a game as long as what it saved can't be written", async () => {
  const launch = await gameBoy();
  const { saveDirectoryPath } = launch.runtimeDirectoryPaths;
  const sessionId = await runner.load(launch);
  await rm(saveDirectoryPath, { force: true, recursive: true });
  await writeFile(saveDirectoryPath, "in the way");
  runner.press(["start"]);
  await runner.waitForPicture(({ presses }) => presses === 1);
  const failure = "The game's save data could not be written: file already exists.";
  // No command is waiting here, so the runner has to report the failure by itself.
  await runner.waitFor(() => runner.messages.some(({ name }) => name === "error"));
  expect(runner.getNewest("error").message).toContain(failure);
  // Closing the game, or loading another in its place, would throw away the one copy of the save
  // that is left, which is in memory. Both are refused and the game plays on.
  await expect(runner.send("closeRom", { sessionId })).rejects.toThrow(failure);
  await expect(runner.load(launch)).rejects.toThrow(failure);
  await runner.waitForPicture();

  // Looks at the newest message alone, so an "error" from before can't satisfy a later wait.
  const hears = (name: string) => runner.waitFor(() => runner.messages.at(-1)?.name === name);
  await rm(saveDirectoryPath);
  // Nothing is sent to the runner in between: it tries again by itself and tells when the write
  // has worked.
  await hears("emulationResumed");
  // By now the runner has made a folder here, which is why `recursive` is needed this time.
  await rm(saveDirectoryPath, { recursive: true });
  await writeFile(saveDirectoryPath, "in the way");
  runner.press([]);
  await runner.waitForPicture(({ buttonHeld }) => !buttonHeld);
  runner.press(["start"]);
  await hears("error");

  await rm(saveDirectoryPath);
  // The second press has not reached the disk yet, so closing has to write it before it answers.
  await runner.send("closeRom", { sessionId });
  await runner.load(launch);
  await runner.waitForPicture(({ presses }) => presses === 2);
});

test("ends soon after its host, even if something hangs", async () => {
  const sessionId = await runner.load(await gameBoy());
  const stateFilePath = path.join(folder, "pipe"); // nobody will write into it
  execFileSync("mkfifo", [stateFilePath]);
  // Not awaited, as the read of the pipe doesn't end. The `catch` takes the rejection that may
  // come when the process goes.
  runner.send("loadState", { sessionId, slotId: "slot-1", stateFilePath }).catch(() => {});
  // Its answer shows that the runner has the load before it and still takes commands while that
  // hangs.
  await runner.send("pause", { sessionId });
  await runner.stop("SIGTERM");
});

test("ends after its host was killed, even if it can do nothing else any more", async () => {
  execFileSync("mkfifo", [path.join(folder, "mgba_libretro.so")]); // opening it never ends
  // Written out as a line of the protocol, because here a script is the host and not
  // `RunnerProcess`.
  const command = { name: "loadRom", payload: await gameBoy(), requestId: "1" };
  // With `-e`, the arguments begin at `process.argv[1]`: the program, then the command. The load
  // is sent after the answer to the ping, so the runner is surely up when it blocks, and its
  // process id goes to the test through the output.
  const script = `
    const { spawn } = require("node:child_process");
    const runner = spawn(process.argv[1], { stdio: ["pipe", "pipe", "inherit"] });
    runner.stdin.write('{"name":"pingRunner","payload":{},"requestId":"0"}\\n');
    runner.stdout.once("data", () => {
      runner.stdin.write(process.argv[2] + "\\n");
      console.log(runner.pid);
    });`;
  const host = spawn(process.execPath, ["-e", script, program, JSON.stringify(command)], {
    env: { ...process.env, RETROVANE_CORE_BUNDLE_DIR: folder },
    stdio: ["ignore", "pipe", "inherit"],
  });
  const runnerId = Number(await new Promise((resolve) => host.stdout.once("data", resolve)));
  await delay(2000); // it blocks by then
  // SIGKILL gives the host no chance to tell the runner anything; all the runner can notice is
  // that its host is gone.
  host.kill("SIGKILL");
  await expect.poll(() => isRunning(runnerId)).toBe(false);
});

test("closes a game while it still looks for encoders", async () => {
  const slowTool = path.join(folder, "gst-launch-1.0");
  // The tool runs for as long as its own file exists, so removing the folder after the test ends
  // it too.
  const endWithTest = '#!/bin/sh\nwhile [ -e "$0" ]; do sleep 0.1; done\n';
  await writeFile(slowTool, endWithTest, { mode: 0o755 });
  const launch = await gameBoy();
  launch.clipRecordingSettings.gstreamerRuntime = {
    ...systemGStreamer,
    launchExecutablePath: slowTool,
  };
  const sessionId = await runner.load(launch);
  // Not awaited, since the answer would have to wait for the slow tool. The close below must not
  // wait with it.
  runner.send("getClipRecordingStatus", {}).catch(() => {});
  await runner.send("closeRom", { sessionId });
});

test.each([
  { event: "Ctrl+C", signal: "SIGINT" },
  { event: "closing their terminal", signal: "SIGHUP" },
] as const)("leaves it to the host what $event does", async ({ signal }) => {
  const sessionId = await runner.load(await gameBoy());
  runner.process.kill(signal);
  // An answer after the signal proves that the process is still there and not merely slow to end.
  await runner.send("pause", { sessionId });
  await runner.send("resume", { sessionId });
  await runner.waitForPicture();
});

test("lets the host keep a running recording when a logout tells both to end", async () => {
  const sessionId = await runner.load(await gameBoy());
  await runner.waitForPicture();
  await runner.send("startClipRecording", { sessionId });
  // Goes straight to the process, as a logout does, and doesn't wait for an end that must not come
  // while it records.
  runner.process.kill("SIGTERM");
  await playOn(0.1);
  const [outputFilePath, thumbnailFilePath] = [
    path.join(folder, "a.mp4"),
    path.join(folder, "a.png"),
  ];
  await runner.send("stopClipRecording", { outputFilePath, sessionId, thumbnailFilePath });
  // With the recording handed over, nothing holds the runner back any more.
  await runner.stop("SIGTERM");
});

test("plays also with settings that no game can be played with", async () => {
  const launch = await gameBoy();
  const broken = { ...launch.audioSettings, emulatorVolume: 1000 };
  // `Object.assign` gets values past the type check that a settings file could hold. The launch
  // has to cope with them, while the command for the speed further down refuses the same 0.
  Object.assign(launch, { audioSettings: broken, playbackSpeedRatio: 0 });
  Object.assign(launch.clipRecordingSettings, { quality: "best", replayBufferEnabled: true });
  const sessionId = await runner.load(launch);
  await playOn(0.5);
  expect(await runner.send("getClipRecordingStatus", {})).toMatchObject({ statusMessage: null });
  // Commands travel as JSON, which has no NaN and writes `null`, so the runner gets a volume that
  // is no number at all.
  const audioSettings = { ...broken, emulatorVolume: Number.NaN };
  await runner.send("setAudioSettings", { audioSettings, sessionId });
  await expect(
    runner.send("setPlaybackSpeed", { playbackSpeedRatio: 0, sessionId }),
  ).rejects.toThrow("No game runs at 0x speed.");
  await playOn(0.5);
});

test("says what is wrong with a launch, and still plays the next", async () => {
  const launch = await gameBoy();
  const broken = path.join(folder, "broken.gba");
  await writeFile(broken, "this is no game");
  const emptied = path.join(folder, "emptied.gb");
  await writeFile(emptied, "");
  // Each entry changes a good launch in one respect. The expressions with `^` and `$` fix the
  // whole message: a borrowed game must not carry the advice to add it to the library, which the
  // player's own games get.
  const refusals: [Partial<RunnerLoadRomPayload>, string | RegExp][] = [
    [
      { coreId: "ppsspp", platformId: "psp" },
      "Core binary not found for ppsspp/psp: ppsspp_libretro.so is missing",
    ],
    [{ source: { filePath: broken, kind: "file" } }, "could not be loaded"],
    [
      { source: { filePath: path.join(folder, "gone.gb"), kind: "file" }, title: "Harbour" },
      /^The file of Harbour is missing\. Add the game to your library again\.$/,
    ],
    [
      { source: { filePath: emptied, kind: "file" }, title: "Harbour" },
      /^The file of Harbour is empty\. Add the game to your library again\.$/,
    ],
    [
      {
        gameId: `${borrowedGameIdStart}ROOM-01`,
        source: {
          archivePath: path.join(folder, "gone.zip"),
          entryPath: "game.gb",
          kind: "zipEntry",
        },
        title: "Harbour",
      },
      /^The file of Harbour is missing\.$/,
    ],
  ];
  for (const [change, message] of refusals) {
    await expect(runner.load({ ...launch, ...change })).rejects.toThrow(message);
  }
  await expect(runner.send("pause", { sessionId: "none" })).rejects.toThrow("No ROM session");

  const sessionId = await runner.load(launch);
  await runner.waitForPicture();
  await runner.send("pause", { sessionId });
  // A launch that fails must not cost the player the game that is already loaded.
  await expect(runner.load({ ...launch, coreId: "ppsspp", platformId: "psp" })).rejects.toThrow();
  // The host stopped looking at the game, which is still there, and draws no further frame.
  const { frame } = await runner.waitForPicture();
  expect(frame.sessionId).toBe(sessionId);
  const names = runner.messages.map(({ name }) => name);
  // After the failure the runner has to announce its frame stream once more, so that the host
  // looks at the old game again.
  expect(names.slice(names.lastIndexOf("commandFailed"))).toContain("rawFrameStreamReady");
  const answered = runner.messages.flatMap(({ name, payload }) =>
    name === "commandSucceeded" || name === "commandFailed" ? [payload.requestId] : [],
  );
  // Any request that was answered twice, be it as success or as failure, would make the list
  // longer than the set.
  expect(answered).toHaveLength(new Set(answered).size);
});

test("serves frames only to who knows the token", async () => {
  await runner.load(await gameBoy());
  const { host, port, token } = runner.getNewest("rawFrameStreamReady");
  // One character more than the token has, and each takes two bytes in UTF-8, so the runner gets
  // enough to decide and need not wait for more.
  const stranger = connect(port, host, () => stranger.write("\u00ff".repeat(token.length + 1)));
  const received: Buffer[] = [];
  // The runner may cut the connection while it is being written to, which is an error for the
  // socket but not for this test.
  stranger.on("data", (chunk) => received.push(chunk)).on("error", () => {});
  await once(stranger, "close");
  expect(received).toEqual([]);

  const strangers = Array.from({ length: 100 }, () => connect(port, host).on("error", () => {}));
  // `resume` lets the sockets read, since one that doesn't read may never notice that the other
  // side has closed it.
  const countOpen = () => strangers.filter((each) => !each.resume().closed).length;
  // These say nothing at all. Of 100 connections 20 may stay open, and a host that knows the token
  // must still get its pictures.
  await expect.poll(countOpen).toBe(20);
  await runner.waitForPicture();
  for (const each of strangers) each.destroy();
});

test("sends frames as PNG events to a host that asks for them", async () => {
  await runner.stop();
  runner = new RunnerProcess(program, { RETROVANE_VIDEO_SINK: "png-event" });
  const sessionId = await runner.load(await gameBoy());
  const frame = await runner.waitFor(() =>
    runner.messages.find((message) => message.name === "frameReady"),
  );
  expect(frame.payload).toMatchObject({ height: 144, sessionId, width: 160 });
  // A data URL has its content after the first comma.
  const png = Buffer.from(runner.getNewest("frameReady").dataUrl.split(",")[1] ?? "", "base64");
  expect(decode(png)).toMatchObject({ height: 144, width: 160 });
});

test("plays a game out of an archive", async () => {
  const launch = await gameBoy();
  const archivePath = path.join(folder, "games.zip");
  const archive = new ZipFile();
  archive.addFile(path.join(folder, "game-boy.gb"), "games/game-boy.gb");
  // Without `end` the output stream would never finish, nor would the `pipeline` below.
  archive.end();
  await pipeline(archive.outputStream, createWriteStream(archivePath));
  const entryPath = "games/game-boy.gb";
  await runner.load({ ...launch, source: { archivePath, entryPath, kind: "zipEntry" } });
  await runner.waitForPicture(({ squareX }) => squareX !== null);
});

test("pauses, changes speed, cheats and closes", async () => {
  const sessionId = await runner.load(await gameBoy());
  const countFrames = async () => {
    const before = (await runner.waitForPicture()).frame.frameIndex;
    await delay(500);
    return (await runner.waitForPicture()).frame.frameIndex - before;
  };
  const countFramesAt = async (playbackSpeedRatio: number) => {
    await runner.send("setPlaybackSpeed", { playbackSpeedRatio, sessionId });
    expect(runner.getNewest("playbackSpeedChanged").playbackSpeedRatio).toBe(playbackSpeedRatio);
    return countFrames();
  };
  // In half a second, double speed gives about 60 frames and half speed about 15. Asking for more
  // than twice as many, where four times is expected, leaves room for a busy machine.
  const isMuchFaster = async () => (await countFramesAt(2)) > 2 * (await countFramesAt(0.5));
  await expect.poll(isMuchFaster).toBe(true); // a busy machine may hold one of them up

  const cheatSet = {
    createdAt: "",
    enabled: true,
    id: "a-cheat",
    lines: ["010900A0"], // nine presses
    name: "Presses",
    platformId: "gb",
    remoteGameId: null,
    source: "manual",
    type: "AUTODETECT",
    updatedAt: "",
  } as const;
  // `as const` makes the lines read-only, so the command gets a copy that is an ordinary array.
  await runner.send("syncCheats", {
    cheatSets: [{ ...cheatSet, lines: [...cheatSet.lines] }],
    sessionId,
  });
  // No button was pressed in this test, so the nine can only come from the cheat.
  await runner.waitForPicture(({ presses }) => presses === 9);

  await runner.send("pause", { sessionId });
  expect(runner.getNewest("emulationPaused").session.runState).toBe("paused");
  await runner.send("closeRom", { sessionId });
  expect(runner.getNewest("romClosed").sessionId).toBe(sessionId);
});

test("plays the sound on the chosen device, or else where the system wants it", async () => {
  const tools = path.join(folder, "tools");
  const launchLog = path.join(tools, "launches");
  await mkdir(tools);
  const install = (name: string, script: string) =>
    writeFile(path.join(tools, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  await install("pactl", "printf 'Sink #7\\n\\tName: usb.7\\n\\tDescription: Kopfhörer\\n'");
  // Notes how it was called, then swallows the sound, so that the runner can go on writing as to a
  // real player.
  await install("gst-launch-1.0", `echo "$@" >> "${launchLog}"; exec cat > /dev/null`);
  await runner.stop();
  runner = new RunnerProcess(program, {
    PATH: `${tools}:${process.env.PATH}`,
    RETROVANE_AUDIO_SINK: "autoaudiosink",
    RETROVANE_RUNNER_DEBUG_LOGS: "1",
  });
  const launch = await gameBoy();
  // Without a runtime of its own the runner takes the tool from the PATH, where the one made above
  // comes first.
  launch.clipRecordingSettings.gstreamerRuntime = null;
  const choose = (outputDeviceLabel: string | null) => ({
    ...launch.audioSettings,
    outputDeviceLabel,
  });

  const sessionId = await runner.load({ ...launch, audioSettings: choose("Kopfhörer") });
  // Gives one entry for each start of the player, oldest first, so the list also shows when none
  // was started.
  const listSinks = async () =>
    (await readFile(launchLog, "utf8")).match(/pulsesink device=\S+|autoaudiosink/g);
  // Choosing the device that is already in use must not start the player again. An unknown label
  // then leads to a second start, with the system's own choice.
  for (const [label, sinks] of [
    ["Kopfhörer", ["pulsesink device=usb.7"]],
    ["Unplugged", ["pulsesink device=usb.7", "autoaudiosink"]],
  ] as const) {
    await runner.send("setAudioSettings", { audioSettings: choose(label), sessionId });
    await expect.poll(listSinks).toEqual(sinks);
  }
  // The greedy start makes it read the newest of the metrics. Before the first of them the result
  // is NaN, which is not greater than anything, so the poll goes on.
  const readSourceFrames = () =>
    Number(/[\s\S]*Desktop audio metrics:.* sourceFrames=(\d+)/.exec(runner.errorOutput)?.[1]);
  await expect.poll(readSourceFrames).toBeGreaterThan(20_000);
});

test("mutes and unmutes the running game by its settings", async () => {
  const tool = path.join(folder, "gst-launch-1.0");
  const played = path.join(folder, "played");
  // What would be heard lands in a file, whose size then tells whether sound is sent.
  await writeFile(tool, `#!/bin/sh\nexec cat > "${played}"\n`, { mode: 0o755 });
  const launch = await gameBoy();
  launch.clipRecordingSettings.gstreamerRuntime = {
    ...systemGStreamer,
    launchExecutablePath: tool,
  };
  const settings = { ...launch.audioSettings, startMuted: true };
  const sessionId = await runner.load({ ...launch, audioSettings: settings });
  const mute = (startMuted: boolean) =>
    runner.send("setAudioSettings", { audioSettings: { ...settings, startMuted }, sessionId });
  const measure = async () => (await stat(played)).size;

  await expect.poll(measure).toBe(0);
  await playOn(0.3);
  // Muted means that nothing is sent at all: silence sent as samples would make the file grow too.
  expect(await measure()).toBe(0);
  await mute(false);
  await expect.poll(measure).toBeGreaterThan(0);
  await mute(true);
  const isSilent = async () => {
    const playedSoFar = await measure();
    await playOn(0.3);
    return (await measure()) === playedSoFar;
  };
  await expect.poll(isSilent).toBe(true); // once what was on its way has arrived
});

test("records clips with picture, sound and the right length", async () => {
  const launch = await gameBoy();
  launch.clipRecordingSettings.replayBufferEnabled = true;
  const sessionId = await runner.load(launch);
  expect(await runner.send("getClipRecordingStatus", {})).toMatchObject({
    encoderAvailable: true,
    replayBufferActive: true,
  });
  const capture = (name: string) => ({
    outputFilePath: path.join(folder, `${name}.mp4`),
    sessionId,
    thumbnailFilePath: path.join(folder, `${name}.png`),
  });
  const pause = async () => {
    await runner.send("pause", { sessionId });
    return runner.newestFrame?.frameIndex ?? 0;
  };
  await playOn(1);
  // The recording begins and ends in a pause, so the frame numbers on both sides are exact and its
  // length can be worked out: from frame 60 to 240 would be 180 / 60 = 3 seconds.
  const firstFrame = await pause();
  await runner.send("startClipRecording", { sessionId });
  await runner.send("resume", { sessionId });
  await playOn(2);
  runner.press(["a"]); // the last second is dark
  await playOn(1);
  const recordedSeconds = ((await pause()) - firstFrame) / 60;
  const recording = capture("recording");
  const recorded = await runner.send("stopClipRecording", recording);
  const replay = capture("replay");
  // Four seconds have been played, so the replay has to cut the first away. Its last second is the
  // dark one, as in the recording.
  const replayed = await runner.send("saveReplayClip", { ...replay, replayLengthSeconds: 3 });

  for (const [{ outputFilePath, thumbnailFilePath }, { durationSeconds }, seconds] of [
    [recording, recorded, recordedSeconds],
    [replay, replayed, 3],
  ] as const) {
    // The replay can begin just at a picture that stands by itself, so its length may miss the
    // wish by a part of a second. What the file plays is held against the length given in the
    // answer, and more strictly.
    expect(Math.abs(durationSeconds - seconds)).toBeLessThan(0.5);
    expect(decode(await readFile(thumbnailFilePath))).toMatchObject({ height: 144, width: 160 });
    // Half a second before the end lies in the dark second, half a second after the start in the
    // light part. Swapped or shifted pictures would show in the brightness.
    const played = await playInBrowser(outputFilePath, [durationSeconds - 0.5, 0.5]);
    // The clip is three times the size of the game's picture, 3 × 160 by 3 × 144, while the
    // thumbnail keeps the original size.
    expect(played).toMatchObject({ height: 432, width: 480 });
    expect(Math.abs(played.seconds - durationSeconds)).toBeLessThan(0.1);
    expect(Math.abs(played.soundSeconds - durationSeconds)).toBeLessThan(0.1);
    expect(played.soundPeak).toBeGreaterThan(0.05);
    expect(played.brightness[0]).toBeLessThan(50);
    expect(played.brightness[1]).toBeGreaterThan(200);
  }
});

test("leaves nothing behind of a recording that came to nothing", async () => {
  const launch = await gameBoy();
  const sessionId = await runner.load(launch);
  await runner.waitForPicture();
  // Paused before the recording starts, so it gets no further frame and has no length.
  await runner.send("pause", { sessionId });
  await runner.send("startClipRecording", { sessionId });
  const outputFilePath = path.join(folder, "clip.mp4");
  const thumbnailFilePath = path.join(folder, "clip.png");
  await expect(
    runner.send("stopClipRecording", { outputFilePath, sessionId, thumbnailFilePath }),
  ).rejects.toThrow("has not moved");
  // The recording grows in this folder before it is moved to its place, so an empty folder proves
  // that the unfinished file was removed too.
  expect(await readdir(launch.clipRecordingSettings.cacheDirectoryPath)).toEqual([]);
});

test("keeps two recordings, one begun before the other was written, also without thumbnails", async () => {
  const sessionId = await runner.load(await gameBoy());
  const stop = (name: string) =>
    runner.send("stopClipRecording", {
      outputFilePath: path.join(folder, name),
      sessionId,
      thumbnailFilePath: folder, // no place for a file
    });
  await runner.waitForPicture();
  await runner.send("startClipRecording", { sessionId });
  await playOn(0.5);
  // Not awaited, so the next recording starts while this one is still being finished. Both need a
  // temporary file of their own.
  const first = stop("first.mp4");
  await runner.send("startClipRecording", { sessionId });
  await playOn(0.5);
  for (const { durationSeconds } of await Promise.all([first, stop("second.mp4")])) {
    // Somewhat less than the half second that was played, since a recording may lack a few frames
    // at its ends.
    expect(durationSeconds).toBeGreaterThan(0.4);
  }
  expect(await readdir(folder)).toEqual(expect.arrayContaining(["first.mp4", "second.mp4"]));
});

test("keeps a recording whose encoder hangs instead of ending, and then closes the game", async () => {
  const launch = await gameBoy();
  const encoder = path.join(folder, "encoder");
  // Does the work with the real tool first, so the clip's data is complete. A call with `fdsink`
  // among its arguments then sleeps instead of ending; other calls end as usual.
  const script = `gst-launch-1.0 "$@"; case "$*" in *fdsink*) exec sleep 600; esac`;
  await writeFile(encoder, `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  launch.clipRecordingSettings.gstreamerRuntime = {
    ...systemGStreamer,
    launchExecutablePath: encoder,
  };
  const sessionId = await runner.load(launch);
  await runner.waitForPicture();
  await runner.send("startClipRecording", { sessionId });
  await playOn(1);
  const stopped = runner.send("stopClipRecording", {
    outputFilePath: path.join(folder, "clip.mp4"),
    sessionId,
    thumbnailFilePath: path.join(folder, "clip.png"),
  });
  // Sent while the recording is still waiting for its encoder. The close has to succeed without
  // costing the clip, whose answer is looked at afterwards.
  await runner.send("closeRom", { sessionId });
  expect((await stopped).durationSeconds).toBeGreaterThan(0.9);
});
