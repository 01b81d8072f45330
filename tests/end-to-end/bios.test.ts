import { mkdtemp, readdir, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import type { RunnerCommands } from "@retrovane/shared/emulation";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createProfileRoot, RunningApplication, removeFolder } from "../application.ts";
import {
  chooseGame,
  pressButton,
  readRunnerCommands,
  waitForSession,
  withFakeRunner,
} from "./playing.ts";
import { keepScreenshotOfFailure } from "./screenshots.ts";

let application: RunningApplication;
let folder: string;
let profileRoot: string;
let logFilePath: string;

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), "retrovane-games-"));
  profileRoot = await createProfileRoot();
  logFilePath = path.join(folder, "commands.log");
  application = await RunningApplication.start({
    environment: {
      ...withFakeRunner(`[log ${logFilePath}]`),
      RETROVANE_DIALOG_ANSWERS: path.join(folder, "answers.json"),
    },
    profileRoot,
  });
});

afterEach(async (context) => {
  await keepScreenshotOfFailure(context, application.page);
  await application.stop();
  await Promise.all([removeFolder(profileRoot), removeFolder(folder)]);
});

test("a game that lacks its BIOS asks for it, and finds it in its place", async () => {
  const { page } = application;
  const gamePath = path.join(folder, "Cedar Line.chd");
  const biosPath = path.join(folder, "サターン BIOS (Japan).bin");
  await writeFile(gamePath, "a disc");
  await writeFile(biosPath, Buffer.alloc(512 * 1024, 1));
  await writeFile(path.join(folder, "answers.json"), JSON.stringify([[biosPath]]));
  await page.evaluate(async (filePath) => {
    const desktop = window.retrovaneDesktop;
    const { libraryGames } = await desktop.addImportedSourcePaths({
      importedSourcePaths: [filePath],
    });
    const libraryGameId = libraryGames[0]?.id ?? "";
    await desktop.updateLibraryGameSystem({ libraryGameId, systemId: "saturn" });
  }, gamePath);

  await chooseGame(page, "Cedar Line");
  const prompt = await page.waitForSelector('[aria-modal="true"] p');
  expect(await prompt?.evaluate(({ textContent }) => textContent)).toMatch(/^Sega Saturn needs/);
  await pressButton(page, "Open BIOS Settings");
  await page.locator('section[aria-label="Sega Saturn"] header button').click();
  await page.waitForSelector("::-p-text(Active)");
  await pressButton(page, "Done");

  await chooseGame(page, "Cedar Line");
  await waitForSession(page);
  const loaded = (await readRunnerCommands(logFilePath)).findLast(({ name }) => name === "loadRom");
  const launch = loaded?.payload as RunnerCommands["loadRom"]["payload"] | undefined;
  const systemFolder = launch?.runtimeDirectoryPaths.systemDirectoryPath ?? "";
  expect(await readdir(systemFolder)).toEqual(["sega_101.bin"]);
});
