import { existsSync } from "node:fs";
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { RunnerLoadRomPayload } from "@retrovane/shared/emulation";
import { decode } from "fast-png";
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import {
  readTestGamePicture,
  type TestGameName,
  writeTestGame,
} from "../../../tests/fixtures/games/build.ts";
import { buildRunner } from "../build.ts";
import { createLaunch, RunnerProcess } from "../test-support/runner-process.ts";

let program: string;
let folder: string;
let runner: RunnerProcess;

beforeAll(async () => {
  program = await buildRunner(path.join(import.meta.dirname, "../build/test"));
});

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), "retrovane-runner-"));
  runner = new RunnerProcess(program);
});

afterEach(async () => {
  await runner.stop();
  await rm(folder, { recursive: true, force: true });
});

async function launchOf(
  game: TestGameName,
  platformId: RunnerLoadRomPayload["platformId"],
  coreId: RunnerLoadRomPayload["coreId"],
): Promise<RunnerLoadRomPayload> {
  return createLaunch(folder, { coreId, filePath: await writeTestGame(game, folder), platformId });
}

const gameBoy = () => launchOf("game-boy.gb", "gb", "mgba");

test.each([
  { coreId: "mgba", game: "game-boy.gb", height: 144, platformId: "gb", width: 160 },
  { coreId: "mgba", game: "game-boy-advance.gba", height: 160, platformId: "gba", width: 240 },
  // Played by another core of the same console, since this one is not installed.
  { coreId: "fceumm", game: "nes.nes", height: 224, platformId: "nes", width: 256 },
] as const)("plays $game and follows the buttons", async ({ coreId, game, platformId, ...size }) => {
  const sessionId = await runner.load(await launchOf(game, platformId, coreId));
  const idle = await runner.waitForPicture(({ squareX }) => squareX !== null);
  expect(idle).toMatchObject({ buttonHeld: false, frame: { ...size, sessionId }, presses: 0 });
  expect(idle.frame.pixels.length).toBe(size.width * size.height * 4);

  runner.press(["a"]);
  await runner.waitForPicture(({ buttonHeld, presses }) => buttonHeld && presses === 1);
  runner.press([], ["a"]);
  await runner.waitForPicture(({ buttonHeld }) => !buttonHeld);
});
