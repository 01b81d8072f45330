import { setTimeout as delay } from "node:timers/promises";
import type { Page } from "puppeteer-core";
import { ScriptedPads } from "../end-to-end/scripted-pads.ts";

/**
 * For each press and release of the first pad, the milliseconds until the picture changes. Another
 * player of the same game may be watched in place of the one who presses.
 */
export async function timePresses(
  page: Page,
  presses: number,
  watchedPage = page,
): Promise<number[]> {
  const pads = new ScriptedPads(page);
  await pads.plugIn(0);
  const times: number[] = [];
  for (let press = 0; press < presses; press += 1) {
    await watchForChange(watchedPage);
    const pressedAt = await page.evaluate(
      (pressed) => {
        Object.assign(navigator.getGamepads()[0]?.buttons[0] ?? {}, { pressed });
        return Date.now();
      },
      press % 2 === 0,
    );
    const changedAt = await watchedPage.evaluate(() => window.pictureChangedAt);
    times.push((changedAt ?? 0) - pressedAt);
    // Not in step with the frames.
    await delay(50 + Math.random() * 50);
  }
  return times;
}

declare global {
  interface Window {
    pictureChangedAt?: Promise<number>;
  }
}

/** The test game's background changes whenever a button goes down or up. */
function watchForChange(page: Page): Promise<void> {
  return page.evaluate(() => {
    const context = CanvasRenderingContext2D.prototype;
    const { putImageData } = context;
    let shadeBefore: number | undefined;
    window.pictureChangedAt = new Promise((resolve) => {
      context.putImageData = function (image: ImageData, ...place: unknown[]) {
        shadeBefore ??= this.getImageData(image.width - 1, 100, 1, 1).data[0];
        Reflect.apply(putImageData, this, [image, ...place]);
        const shade = image.data[(100 * image.width + image.width - 1) * 4];
        if (shade === shadeBefore) return;
        context.putImageData = putImageData;
        resolve(Date.now());
      };
    });
  });
}
