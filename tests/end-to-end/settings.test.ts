/*
 * Changes settings through the pages themselves and checks that the choices arrive where they
 * must: in the settings file, at the runner, with the services or in the library. The services
 * start before the application, whose environment comes from them, so the order of the two hooks
 * matters. The helpers look up the application's page on each call and so still work after a
 * restart.
 */
import { mkdir, readFile, rename, rm } from "node:fs/promises";
import path from "node:path";
import { type LocalServices, startLocalServices } from "@retrovane/local-services";
import type { RunnerCommands } from "@retrovane/shared/emulation";
import { beforeEach, expect, test } from "vitest";
import { createProfileRoot, RunningApplication, removeFolder } from "../application.ts";
import { writeTestGame } from "../fixtures/games/build.ts";
import { findAccessibilityFaults } from "./accessibility.ts";
import { chooseOption, pressButton, waitForSession, waitUntil } from "./playing.ts";
import { provideApplication } from "./tested-application.ts";

const application = provideApplication();

let services: LocalServices;

beforeEach(async () => {
  services = await startLocalServices();
  return () => services.stop();
});

beforeEach(start);

test("every page can be used with a screen reader, in the smallest window", async () => {
  const { page } = application;
  await page.setViewport({ height: 720, width: 1080 });
  await pressButton(page, "Settings");
  const pageNames = await page.$$eval('nav[aria-label="Settings"] button', (buttons) =>
    buttons.map(({ textContent }) => textContent ?? ""),
  );
  // An empty list would let the loop below pass without looking at a single page.
  expect(pageNames.length).toBeGreaterThan(8);
  for (const [index, name] of pageNames.entries()) {
    await page.evaluate((position) => {
      const buttons = document.querySelectorAll<HTMLElement>('nav[aria-label="Settings"] button');
      buttons[position]?.click();
    }, index);
    // Without this wait the faults found could be those of the page shown before.
    await waitUntil(
      page,
      (shown) =>
        document.querySelector('nav[aria-label="Settings"] [aria-current]')?.textContent === shown,
      name,
    );
    const faults = await findAccessibilityFaults(page, '[aria-modal="true"]');
    // The name stands on both sides only to appear in a failure: a fault x on Clips compares
    // Clips, x with Clips.
    expect([name, ...faults]).toEqual([name]);
  }
});

test("what is changed over a game that is starting reaches it, and is kept", async () => {
  const { page } = application;
  const importedSourcePath = await writeTestGame("game-boy.gb", application.folder);
  await page.evaluate(
    (filePath) =>
      window.retrovaneDesktop.addImportedSourcePaths({ importedSourcePaths: [filePath] }),
    importedSourcePath,
  );
  await openSettings("Audio & Video");
  // The open settings cover the library, so the card is clicked by script; a mouse click would
  // land on what lies above it.
  await page.$eval("[aria-label='Play game boy' i]", (card) => (card as HTMLElement).click());
  await waitForSession(page);
  await page.locator('[aria-label="Start muted"]').click();
  await chooseOption(page, "Default voice mode", "Push to talk");
  await page.focus('input[aria-label="Emulator volume"]');
  // Ten changes in quick succession; what counts is the last volume, 70, both in the store and at
  // the runner.
  for (let step = 0; step < 10; step++) await page.keyboard.press("ArrowLeft");
  const expected = { emulatorVolume: 70, startMuted: true };
  const readStored = () =>
    page.evaluate(async () => (await window.retrovaneDesktop.getAudioVideoSettings()).audio);
  const readSent = async () => {
    // Each step may send a command of its own, so the latest one is taken. Before the first, the
    // result is undefined and the poll goes on.
    const sent = (await application.readRunnerCommands()).findLast(
      ({ name }) => name === "setAudioSettings",
    );
    return (sent?.payload as RunnerCommands["setAudioSettings"]["payload"] | undefined)
      ?.audioSettings;
  };
  await expect.poll(readStored).toMatchObject(expected);
  await expect.poll(readSent).toMatchObject(expected);
});

test("a choice that can't be stored is taken back, and the page says so", async () => {
  const { page } = application;
  const settingsPath = path.join(
    application.profileFolder,
    "user-data",
    "retrovane-desktop-settings.json",
  );
  await openSettings("Clips");
  await page.locator('[aria-label="Enable replay buffer"]').click();
  await expect.poll(() => readFile(settingsPath, "utf8")).toContain('"replayBufferEnabled": true');
  await rename(settingsPath, `${settingsPath}.away`);
  // A folder under the file's name makes writing the settings file fail, while the file itself
  // waits next to it.
  await mkdir(settingsPath);
  await page.locator('[aria-label="Enable replay buffer"]').click();
  await page.waitForSelector('[aria-modal="true"] [role="alert"]');
  // The first click had stored on and the second asked for off; the switch stands at on again
  // because that could not be stored.
  await page.waitForSelector('[aria-label="Enable replay buffer"][aria-checked="true"]');
  await rm(settingsPath, { recursive: true });
  await rename(`${settingsPath}.away`, settingsPath);
});

test("a gamer tag that is taken says so, and a free one is still there after a restart", async () => {
  const { page } = application;
  await openSettings("Multiplayer");
  await claimTag("MossKnight");
  await page.waitForSelector("::-p-text(Claimed)");

  const otherRoot = await createProfileRoot();
  // A second application with a profile of its own but the same services, so it counts as somebody
  // else there. Its tag differs from the claimed one only in case and must still be refused.
  const other = await RunningApplication.start({
    environment: services.environment,
    profileRoot: otherRoot,
  });
  try {
    await pressButton(other.page, "Settings");
    await other.page.locator('nav[aria-label="Settings"] ::-p-text(Multiplayer)').click();
    await other.page.locator('input[aria-label="Gamer tag"]').fill("mossknight");
    await other.page.keyboard.press("Enter");
    const reason = await other.page.waitForSelector("[role=alert]");
    expect(await reason?.evaluate(({ textContent }) => textContent)).toMatch(/taken/i);
  } finally {
    await other.stop();
    await removeFolder(otherRoot);
  }

  // From here on the page is read from the application again, as the one taken at the top belongs
  // to the run before.
  await start();
  await openSettings("Multiplayer");
  await waitUntil(
    application.page,
    () => document.querySelector<HTMLInputElement>('[aria-label="Gamer tag"]')?.value !== "",
  );
  await application.page.waitForSelector("::-p-text(Claimed)");
});

test("the games of a new watch folder come, and so do those that are put there later", async () => {
  const { page } = application;
  const watched = path.join(application.folder, "watched");
  await mkdir(watched);
  await writeTestGame("game-boy.gb", watched);
  // One answer for each time the folder dialog opens, in order: an empty choice, which cancels,
  // then the folder.
  await application.answerDialogs([], [watched]);
  await openSettings("Library");
  await pressButton(page, "Choose Folder"); // and cancels
  await page.waitForSelector("::-p-text(Choose Folder)");
  expect(await page.$("[role=alert]")).toBeNull();
  await pressButton(page, "Choose Folder");
  await page.waitForSelector(`::-p-text(${watched})`);
  // Waited for before the second file is written, so that the 2 below can only come from watching
  // and not from the first look.
  await expect.poll(countGames).toBe(1);
  await writeTestGame("nes.nes", watched);
  await expect.poll(countGames).toBe(2);
});

async function start(): Promise<void> {
  await application.start({
    environment: services.environment,
    fakeRunner: "",
  });
}

async function openSettings(pageName: string): Promise<void> {
  const { page } = application;
  await pressButton(page, "Settings");
  await page.locator(`nav[aria-label="Settings"] ::-p-text(${pageName})`).click();
}

async function claimTag(tag: string): Promise<void> {
  await application.page.locator('input[aria-label="Gamer tag"]').fill(tag);
  await application.page.keyboard.press("Enter");
}

function countGames(): Promise<number> {
  return application.page.evaluate(
    async () => (await window.retrovaneDesktop.getLibrarySnapshot()).libraryGames.length,
  );
}
