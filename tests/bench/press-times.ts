import { setTimeout as delay } from "node:timers/promises";
import type { Page } from "puppeteer-core";
import { ScriptedPads } from "../end-to-end/scripted-pads.ts";

/** For each press and release of the first pad, the milliseconds until the picture changes. */
export async function timePresses(page: Page, presses: number): Promise<number[]> {
  const pads = new ScriptedPads(page);
  await pads.plugIn(0);
  const times: number[] = [];
  for (let press = 0; press < presses; press += 1) {
    times.push(await timeChange(page, press % 2 === 0));
    // Not in step with the frames.
    await delay(50 + Math.random() * 50);
  }
  return times;
}

/** The test game's background changes whenever a button goes down or up. */
function timeChange(page: Page, isPressed: boolean): Promise<number> {
  return page.evaluate(
    (pressed) =>
      new Promise<number>((resolve) => {
        const context = CanvasRenderingContext2D.prototype;
        const { putImageData } = context;
        let shadeBefore: number | undefined;
        const start = performance.now();
        context.putImageData = function (image: ImageData, ...place: unknown[]) {
          shadeBefore ??= this.getImageData(image.width - 1, 100, 1, 1).data[0];
          Reflect.apply(putImageData, this, [image, ...place]);
          const shade = image.data[(100 * image.width + image.width - 1) * 4];
          if (shade === shadeBefore) return;
          context.putImageData = putImageData;
          resolve(performance.now() - start);
        };
        Object.assign(navigator.getGamepads()[0]?.buttons[0] ?? {}, { pressed });
      }),
    isPressed,
  );
}
