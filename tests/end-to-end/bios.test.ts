/*
 * Tests the way from a missing BIOS to a running game: the launch is stopped by a prompt, the user
 * picks a file in the settings, and the next launch goes through. The fake runner stands in for
 * emulation, so the disc and the BIOS can be dummies, and its recorded load command tells which
 * system folder to look into.
 */
import { readdir, writeFile } from "node:fs/promises";
import path from "node:path";
import type { RunnerCommands } from "@retrovane/shared/emulation";
import { beforeEach, expect, test } from "vitest";
import { chooseGame, pressButton, waitForSession } from "./playing.ts";
import { provideApplication } from "./tested-application.ts";

const application = provideApplication();

beforeEach(() => application.start({ fakeRunner: "" }));

test("a game that lacks its BIOS asks for it, and finds it in its place", async () => {
  const { folder, page } = application;
  const gamePath = path.join(folder, "Cedar Line.chd");
  const biosPath = path.join(folder, "サターン BIOS (Japan).bin");
  await writeFile(gamePath, "a disc");
  await writeFile(biosPath, Buffer.alloc(512 * 1024, 1));
  // The answer has to be ready before the button in the settings opens the file dialog.
  await application.answerDialogs([biosPath]);
  await page.evaluate(async (filePath) => {
    const desktop = window.retrovaneDesktop;
    const { libraryGames } = await desktop.addImportedSourcePaths({
      importedSourcePaths: [filePath],
    });
    const libraryGameId = libraryGames[0]?.id ?? "";
    // Discs of several systems come as .chd, so the test says which one this is.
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
  const loaded = (await application.readRunnerCommands()).findLast(
    ({ name }) => name === "loadRom",
  );
  const launch = loaded?.payload as RunnerCommands["loadRom"]["payload"] | undefined;
  const systemFolder = launch?.runtimeDirectoryPaths.systemDirectoryPath ?? "";
  // The whole listing is compared: the chosen file must be there under the name expected for it,
  // without its original name or anything else beside it.
  expect(await readdir(systemFolder)).toEqual(["sega_101.bin"]);
});
