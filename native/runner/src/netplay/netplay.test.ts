import { execFile } from "node:child_process";
import { createHash } from "node:crypto";
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { promisify } from "node:util";
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test } from "vitest";
import { readTestGamePicture, writeTestGame } from "../../../../tests/fixtures/games/build.ts";
import { buildRunner } from "../../build.ts";
import { createLaunch, type Frame, RunnerProcess } from "../../test-support/runner-process.ts";
import { SharedGame } from "../../test-support/shared-game.ts";

const nes = { coreId: "fceumm", game: "nes.nes", platformId: "nes" } as const;
const snes = { coreId: "snes9x", game: "snes.sfc", platformId: "snes" } as const;

let program: string;
let folder: string;
let shared: SharedGame;

beforeAll(async () => {
  program = await buildRunner(path.join(import.meta.dirname, "../../build/netplay-test"));
});

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), "retrovane-netplay-"));
  shared = new SharedGame(program);
});

afterEach(async () => {
  await shared.stop();
  await rm(folder, { recursive: true, force: true });
});

async function start({ coreId, game, platformId }: typeof nes | typeof snes, startFrame: number) {
  const filePath = await writeTestGame(game, folder);
  await shared.start(createLaunch(folder, { coreId, filePath, platformId }), startFrame);
  return shared.players;
}

async function saveStates(): Promise<Buffer[]> {
  return await Promise.all(
    shared.players.map((player, index) => player.saveState(path.join(folder, `${index}.ss`))),
  );
}

test.each([nes, snes])(
  "both players' $game games are the same after 1,200 frames, in whatever order inputs arrive",
  async (game) => {
    const [first, second] = await start(game, 100);
    shared.carry = (deliver, { frame }) => {
      setTimeout(deliver, (frame * 7) % 11);
      if (frame % 5 === 0) setTimeout(deliver, 40);
    };
    for (const { runner, sessionId } of shared.players) {
      await runner.send("setPlaybackSpeed", { playbackSpeedRatio: 8, sessionId });
    }
    await shared.resume();
    const paused = shared.pause(1300);
    for (let round = 0; first.count("netplaySessionPauseReached") === 0; round++) {
      first.runner.press(round % 3 === 0 ? [] : ["a"]);
      second.runner.press(round % 5 === 0 ? ["left"] : [], ["b"]);
      await delay(30);
    }
    expect(await paused).toEqual([1300, 1300]);
    const [state, otherState] = await saveStates();
    expect(state?.equals(otherState as Buffer)).toBe(true);
    const readPicture = () => {
      const { pixels, width } = first.runner.newestFrame as Frame;
      return readTestGamePicture(pixels, width);
    };
    expect(readPicture()?.presses).toBeGreaterThan(3);
    await expect
      .poll(() => second.runner.newestFrame?.pixels)
      .toEqual(first.runner.newestFrame?.pixels);
  },
);

test("a game waits for the other player, and obeys meanwhile", async () => {
  const [first, second] = await start(nes, 0);
  let held: (() => void)[] = [];
  const holdBackFrom = (firstFrame: number) => {
    shared.carry = (deliver, { frame }) => {
      if (frame >= firstFrame) held.push(deliver);
      else deliver();
    };
  };
  /** The other player's runner may have been late before. */
  const countStalls = () => first.count("netplayStalled") - first.count("netplayResumed");
  const waitForStall = (lastSentFrame: number) =>
    first.runner.waitFor(
      () => first.listSentFrames().at(-1) === lastSentFrame && countStalls() === 1,
    );
  holdBackFrom(20);
  await shared.resume();
  await waitForStall(23);
  const stalls = first.count("netplayStalled");
  await first.resume(); // once more
  await first.saveState(path.join(folder, "waiting.ss"));
  await delay(600);
  expect(first.count("netplayStalled")).toBe(stalls);
  expect(countStalls()).toBe(1);

  for (const deliver of held) deliver();
  held = [];
  holdBackFrom(100);
  expect(await shared.pause(80)).toEqual([80, 80]);
  expect(countStalls()).toBe(0);
  const [state, otherState] = await saveStates();
  expect(state?.equals(otherState as Buffer)).toBe(true);
  for (const player of shared.players) {
    expect(player.listSentFrames()).toEqual([...Array(83).keys()]);
  }

  await shared.resume();
  await waitForStall(103);
  // What is due where the game stands anyway stops it there.
  expect(await shared.pause(100, 2)).toEqual([100, 100]);
  await shared.resume();
  await first.runner.waitFor(() => first.listSentFrames().at(-1) === 103);
  await first.runner.send("closeRom", { sessionId: first.sessionId });
  expect(second.count("romClosed")).toBe(0);
});

test("stops at once for a pause that already lies behind, and forgets one with its mode", async () => {
  const [{ runner, sessionId }] = await start(nes, 500);
  expect(await shared.pause(400)).toEqual([500, 500]);
  await shared.resume();
  await runner.waitFor(() => shared.players[0].listSentFrames().length > 20);
  const [stoppedAt = 0] = await shared.pause(510, 2);
  expect(stoppedAt).toBeGreaterThan(510);

  await runner.send("scheduleNetplayPause", { pauseAtFrame: 0, sequence: 3, sessionId });
  await runner.send("scheduleNetplayPause", { pauseAtFrame: 9999, sequence: 4, sessionId });
  await runner.send("stopNetplayMode", { sessionId });
  await runner.send("stopNetplayMode", { sessionId });
  await runner.send("resume", { sessionId });
  await runner.waitForPicture();
  await expect(
    runner.send("scheduleNetplayPause", { pauseAtFrame: 0, sequence: 5, sessionId }),
  ).rejects.toThrow("not played together");
});

test("compares states by their hashes, and gives back one that was hashed", async () => {
  const [{ runner, sessionId }, second] = await start(snes, 600);
  await second.saveState(path.join(folder, "one more.ss"));
  await second.saveState(path.join(folder, "another.ss"));
  await shared.resume();
  for (const player of shared.players) {
    await player.runner.waitFor(() => player.count("netplayStateHash") === 1);
  }
  const hash = runner.getNewest("netplayStateHash");
  expect(hash.frame).toBe(600);
  expect(second.runner.getNewest("netplayStateHash").sha256).toBe(hash.sha256);

  const stateFilePath = path.join(folder, "repair.ss");
  await runner.send("saveNetplayStateFrame", { frame: 600, sessionId, stateFilePath });
  const checksumLength = 8;
  const state = (await readFile(stateFilePath)).subarray(0, -checksumLength);
  expect(createHash("sha256").update(state).digest("hex")).toBe(hash.sha256);
  await expect(
    runner.send("saveNetplayStateFrame", { frame: 0, sessionId, stateFilePath }),
  ).rejects.toThrow("was not kept");
});

test("a core sees the same time at the same frame, wherever and whenever it is played", async () => {
  const core = path.join(folder, "nestopia_libretro.so");
  const source = path.join(import.meta.dirname, "../../test-support/clock-core.c");
  // As most cores are linked: their calls can't be changed without more ado.
  const options = ["-shared", "-fPIC", "-Wl,-z,relro,-z,now", "-o", core, source];
  await promisify(execFile)("cc", options);
  const runner = new RunnerProcess(program, {
    RETROVANE_CORE_BUNDLE_DIR: folder,
    TZ: "Asia/Tokyo",
  });
  onTestFinished(() => runner.stop());
  const filePath = await writeTestGame("nes.nes", folder);
  const launch = createLaunch(folder, { coreId: "fceumm", filePath, platformId: "nes" });
  const readClock = () =>
    runner.waitForFrame(({ pixels }) => {
      const readBits = (from: number, to: number) =>
        pixels.subarray(from * 4, to * 4).reduce((sum, value, index) => {
          return index % 4 === 0 && value > 0 ? sum + 2 ** (index / 4) : sum;
        }, 0);
      return { hour: readBits(32, 37), seconds: readBits(0, 32) };
    });
  const midnight = Date.UTC(2000, 0, 1) / 1000;

  const sessionId = await runner.load({ ...launch, saveDataMode: "netplay" });
  expect(await readClock()).toEqual({ hour: 0, seconds: midnight });
  const player = { inputDelayFrames: 3, localPlayerIndex: 0, playerCount: 1, sessionId };
  await runner.send("startNetplayMode", { ...player, startFrame: 60 * 3600 });
  await runner.send("resume", { sessionId });
  expect(await readClock()).toEqual({ hour: 1, seconds: midnight + 3600 });

  await runner.load(launch);
  const { hour, seconds } = await readClock();
  expect(Math.abs(seconds - Date.now() / 1000)).toBeLessThan(60);
  expect(hour).toBe((Math.floor(seconds / 3600) + 9) % 24);
});

test("a state that only one player saves changes nothing for either", async () => {
  const [first, second] = await start(snes, 0);
  for (const { runner, sessionId } of shared.players) {
    await runner.send("setPlaybackSpeed", { playbackSpeedRatio: 4, sessionId });
  }
  await shared.resume();
  const paused = shared.pause(700);
  for (let index = 0; index < 20; index++) {
    await first.saveState(path.join(folder, "own.ss"));
    await delay(index * 5);
  }
  expect(await paused).toEqual([700, 700]);
  const readHashes = ({ runner }: typeof first) =>
    runner.messages.flatMap(({ name, payload }) =>
      name === "netplayStateHash" ? [payload.sha256] : [],
    );
  expect(readHashes(first)).toHaveLength(2);
  expect(readHashes(first)).toEqual(readHashes(second));
});
