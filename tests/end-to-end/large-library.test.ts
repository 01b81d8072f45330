/*
 * Checks that a library of 1000 games stays usable: covers in view load first after a quick
 * scroll, and a card keeps its focus and menu while others push in before it. The filled profile
 * is put in place once, before the single start, and both tests use that running application. The
 * second therefore begins where the first left the page and adds to the same library.
 */
import { readdir, writeFile } from "node:fs/promises";
import path from "node:path";
import type { Page } from "puppeteer-core";
import { beforeAll, expect, test } from "vitest";
import { removeFolder } from "../application.ts";
import { createFilledProfile } from "./filled-library.ts";
import { waitUntil } from "./playing.ts";
import { provideApplication } from "./tested-application.ts";

const application = provideApplication("all");

beforeAll(async () => {
  // The profile is exchanged before the start, because the application reads its library from
  // there. The folder it had before is removed first, as nothing points to it afterwards.
  await removeFolder(application.profileRoot);
  application.profileRoot = await createFilledProfile(1000);
  await application.start({ awaits: "main [aria-label^='Play ']" });
});

/** Waits for the covers of all cards in view. */
const waitForCovers = (page: Page) =>
  waitUntil(page, () => {
    const images = [...document.querySelectorAll<HTMLImageElement>("main img")];
    const inView = images.filter((image) => {
      const { bottom, top } = image.getBoundingClientRect();
      return bottom > 0 && top < window.innerHeight;
    });
    // `every` is true for an empty list, so at least one image must be in view. A broken image
    // also counts as complete, and its width of 0 tells it apart.
    return inView.length > 0 && inView.every((image) => image.complete && image.naturalWidth > 0);
  });

test("after a quick scroll the covers in view come before those that were passed", async () => {
  const { page, profileFolder } = application;
  const artworkFolder = path.join(profileFolder, "user-data", "managed-library", "artwork");
  // Counts the small copies made so far, which shows how much work has been done and not just what
  // is on the screen.
  const countCopies = async () =>
    (await readdir(artworkFolder)).filter((name) => name.endsWith(".200.webp")).length;
  await waitForCovers(page);
  // 50 steps of 600 pixels pass up to 30,000 pixels. The wait for a frame after each step lets the
  // page draw, and so ask for, the cards it passes.
  await page.$eval("main", async (main) => {
    for (let step = 0; step < 50; step += 1) {
      main.scrollTop += 600;
      await new Promise(requestAnimationFrame);
    }
  });
  const copiesOfPassed = await countCopies();
  await waitForCovers(page);
  // Covers served strictly in the order of asking would make the copies of the passed cards first,
  // and the count would grow by far more before those in view were ready.
  expect((await countCopies()) - copiesOfPassed).toBeLessThan(200);
});

test("a card keeps the focus and its open menu when many games arrive before it", async () => {
  const { page, profileFolder } = application;
  const watchFolder = path.join(profileFolder, "user-data", "watch-folder");
  // `count` is the library's total afterwards and not the number added: 1000 and 60 make 1060, and
  // 60 more make 1120. Each file's content holds its own name, so no two are alike.
  const addGames = async (name: string, count: number) => {
    for (let game = 0; game < 60; game += 1) {
      const file = path.join(watchFolder, `${name} ${game}.gb`);
      await writeFile(file, `${name} ${game}`.padEnd(4096));
    }
    await page.waitForSelector(`::-p-text(${count} titles)`);
  };
  // The first test left the page far down, where this card may not exist.
  await page.$eval("main", (main) => main.scrollTo(0, 0));
  const card = await page.waitForSelector("main [aria-label='Play Amber Arena']");
  await card?.focus();
  // "Aaa" sorts before "Amber Arena", so the new cards push the focused one along. "Aab" does the
  // same below while the menu is open.
  await addGames("Aaa", 1060);
  expect(await page.evaluate(() => document.activeElement?.ariaLabel)).toBe("Play Amber Arena");

  const menuButton = "[aria-label='Open ROM actions for Amber Arena']";
  await page.locator(menuButton).click();
  await page.waitForSelector("[role='dialog']");
  await addGames("Aab", 1120);
  expect(await page.$(`${menuButton}[aria-expanded='true']`)).not.toBeNull();
  expect(await page.$("[role='dialog']")).not.toBeNull();
});
