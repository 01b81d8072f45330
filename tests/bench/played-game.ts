import { setTimeout as delay } from "node:timers/promises";
import type { Page } from "puppeteer-core";
import {
  type ApplicationOptions,
  createProfileRoot,
  RunningApplication,
  removeFolder,
} from "../application.ts";
import type { Measurement } from "./benchmark.ts";

/** Measures the application while it plays the game, by default in a profile that goes with it. */
export async function playForMeasurement(
  filePath: string,
  options: Partial<ApplicationOptions>,
  measure: (application: RunningApplication) => Promise<Measurement[]>,
): Promise<Measurement[]> {
  const profileRoot = options.profileRoot ?? (await createProfileRoot());
  const application = await RunningApplication.start({ ...options, profileRoot });
  try {
    await application.page.evaluate(
      (path) =>
        window.retrovaneDesktop.loadRom({
          coreId: "mgba",
          gameId: "a".repeat(40),
          platformId: "gb",
          source: { filePath: path, kind: "file" },
          title: "Benchmark",
        }),
      filePath,
    );
    await application.page.waitForSelector("canvas");
    // The first moments belong to the launch.
    await delay(2000);
    return await measure(application);
  } finally {
    await application.stop();
    if (!options.profileRoot) await removeFolder(profileRoot);
  }
}

/**
 * Of the frames that the runner produced, those that were drawn, by whichever means. What is lost
 * before the page is the back end's; the rest falls to a browser that draws its window too seldom.
 */
export async function countFrames(page: Page, seconds: number, what: string): Promise<Measurement> {
  const { arrived, drawn, produced, screens } = await page.evaluate(async (milliseconds) => {
    let drawn = 0;
    const drawers: [Record<string, unknown>, string][] = [
      [CanvasRenderingContext2D.prototype as never, "putImageData"],
      [WebGLRenderingContext.prototype as never, "drawArrays"],
    ];
    const originals = drawers.map(([context, name]) => context[name] as () => unknown);
    for (const [index, [context, name]] of drawers.entries()) {
      context[name] = function (this: unknown, ...args: unknown[]) {
        drawn += 1;
        return Reflect.apply(originals[index] ?? Object, this, args);
      };
    }
    let [arrived, first, last, screens] = [0, 0, 0, 0];
    const unsubscribe = window.retrovaneDesktop.onRawEmulatorFrameReady(({ frameIndex }) => {
      arrived += 1;
      first ||= frameIndex;
      last = frameIndex;
    });
    const end = performance.now() + milliseconds;
    for (; performance.now() < end; screens += 1) await new Promise(requestAnimationFrame);
    unsubscribe();
    for (const [index, [context, name]] of drawers.entries()) context[name] = originals[index];
    return { arrived, drawn, produced: last - first + 1, screens };
  }, seconds * 1000);
  return {
    aim: "at least 59 of 60",
    label: `${what}, ${drawn} frames drawn of ${produced} produced; ${arrived} reached the page, which the browser drew ${screens} times`,
    value: `${((60 * drawn) / produced).toFixed(1)} of 60`,
  };
}
