/*
 * Checks how games get into the library by drag and drop, and how they are found there by sorting,
 * filtering and searching. Files are dropped through the browser's debugging protocol, and the
 * cards and the count of new arrivals are then read from the page. Every test has a folder and a
 * profile of its own; the profile outlives a restart within the test, which shows what is stored
 * and what isn't.
 */
import { mkdtemp, rename, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { createProfileRoot, RunningApplication, removeFolder } from "../application.ts";
import { writeTestGame } from "../fixtures/games/build.ts";
import { closeGame, pressButton, waitForSession } from "./playing.ts";
import { keepScreenshotOfFailure } from "./screenshots.ts";

let application: RunningApplication;
let folder: string;
let profileRoot: string;

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), "retrovane-originals-"));
  profileRoot = await createProfileRoot();
  application = await RunningApplication.start({ profileRoot });
});

afterEach(async (context) => {
  // The screenshot needs the page, and the folders may go only when the application no longer uses
  // them.
  await keepScreenshotOfFailure(context, application.page);
  await application.stop();
  await Promise.all([removeFolder(folder), removeFolder(profileRoot)]);
});

test("takes dropped games, says when there are none, and keeps the order but no filter", async () => {
  const link = path.join(folder, "more games.url");
  const notes = path.join(folder, "notes.txt");
  await writeFile(link, "[InternetShortcut]\nURL=https://games.example/\n");
  await writeFile(notes, "Buy batteries.");
  const arrow = path.join(folder, "arrow.sfc");
  // The new name makes the two orders differ: by title arrow comes before nes, by system the NES
  // game comes first.
  await rename(await writeTestGame("snes.sfc", folder), arrow);
  const games = [arrow, await writeTestGame("nes.nes", folder)];

  // The link is no game and has to be passed over without keeping the games beside it out.
  await dropFiles(...games, link);
  await expect.poll(readCards).toEqual(["arrow", "nes"]);
  await dropFiles(notes);
  await application.page.waitForSelector("::-p-text(No new games)");

  await pressButton(application.page, "Sort library");
  await application.page.locator("[role='option'] ::-p-text(System)").click();
  await pressButton(application.page, "Super Nintendo");
  await expect.poll(readCards).toEqual(["arrow"]);
  await application.page.type("[type='search']", "nothing like it");
  await expect.poll(readCards).toEqual([]);

  await application.stop();
  application = await RunningApplication.start({ profileRoot });
  // Both games are back although a filter and a search had hidden them, but they are still sorted
  // by system.
  await expect.poll(readCards).toEqual(["nes", "arrow"]);
  await application.page.waitForSelector("[aria-label='Sort library'] ::-p-text(System)");
});

test("plays the game that was searched for by keyboard, which then is no new arrival", async () => {
  const { page } = application;
  await dropFiles(await writeTestGame("nes.nes", folder), await writeTestGame("snes.sfc", folder));
  // The button's text is its label directly followed by the count.
  await expect.poll(readNewArrivals).toBe("New Arrivals2");
  // Finds both games, as "nes" is also part of "snes". The arrow key moves on to the second, so
  // Enter must start that one and not the first match.
  await page.type("[type='search']", "nes");
  await page.waitForSelector("[role='option'] ::-p-text(snes)");
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  expect((await waitForSession(page)).title).toBe("snes");
  await closeGame(page);
  await expect.poll(readNewArrivals).toBe("New Arrivals1");
});

async function dropFiles(...files: string[]): Promise<void> {
  const client = await application.page.createCDPSession();
  const drag = { data: { dragOperationsMask: 1, files, items: [] }, x: 600, y: 400 };
  // The page sees a drop as it would a real one: the files enter, move over it and are let go, in
  // this order and at the same point.
  for (const type of ["dragEnter", "dragOver", "drop"] as const) {
    await client.send("Input.dispatchDragEvent", { ...drag, type });
  }
  await client.detach();
}

function readCards(): Promise<string[]> {
  return application.page.$$eval("main [role='button'][aria-label^='Play ']", (cards) =>
    cards.map((card) => card.getAttribute("aria-label")?.slice("Play ".length) ?? ""),
  );
}

function readNewArrivals(): Promise<string | undefined> {
  return application.page.$$eval("aside button", (buttons) =>
    buttons.map((button) => button.textContent).find((text) => text.startsWith("New Arrivals")),
  );
}
