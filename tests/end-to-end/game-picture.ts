import { setTimeout as delay } from "node:timers/promises";
import type { Page } from "puppeteer-core";
import { readTestGamePicture, type TestGamePicture } from "../fixtures/games/build.ts";
import { longestWaitMs } from "../longest-wait.ts";
import { waitUntilGameRuns } from "./playing.ts";

/** Waits until the running test game shows what is wanted. */
export async function waitForPicture(
  page: Page,
  isWanted: (picture: TestGamePicture) => boolean = () => true,
): Promise<TestGamePicture> {
  const giveUpAt = Date.now() + longestWaitMs;
  while (true) {
    const picture = await readPicture(page);
    if (picture && isWanted(picture)) return picture;
    if (Date.now() > giveUpAt) throw new Error(`Unexpected picture: ${JSON.stringify(picture)}`);
    await delay(20); // leaves the processor to the game
  }
}

/** For as long as the game needs to see it. */
export async function pressA(page: Page): Promise<void> {
  await waitUntilGameRuns(page);
  await page.keyboard.down("KeyX");
  await waitForPicture(page, ({ buttonHeld }) => buttonHeld);
  await page.keyboard.up("KeyX");
  await waitForPicture(page, ({ buttonHeld }) => !buttonHeld);
}

/** Until the game's square has crossed the picture so often, which takes more than two seconds each. */
export async function playOn(page: Page, crossings: number): Promise<void> {
  for (let returns = 0; returns <= crossings; returns++) {
    let lastX = 0;
    await waitForPicture(page, ({ squareX }) => {
      const isBack = squareX !== null && squareX < lastX;
      lastX = squareX ?? lastX;
      return isBack;
    });
  }
}

async function readPicture(page: Page): Promise<TestGamePicture | null> {
  // The same one is read as was found: another game may take its place at any moment.
  const found = await page.waitForSelector("canvas");
  const image = await found?.evaluate((canvas) => {
    const { height, width } = canvas;
    const data = canvas.getContext("2d")?.getImageData(0, 0, width, height).data ?? [];
    return { redValues: [...data].filter((_value, index) => index % 4 === 0), width };
  });
  if (!image?.redValues.length) return null;
  const pixels = Uint8Array.from(image.redValues.flatMap((red) => [red, red, red, 255]));
  return readTestGamePicture(pixels, image.width);
}
