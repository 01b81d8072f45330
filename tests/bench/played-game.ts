import { setTimeout as delay } from "node:timers/promises";
import type { Page } from "puppeteer-core";
import { createProfileRoot, RunningApplication, removeFolder } from "../application.ts";
import type { Measurement } from "./benchmark.ts";

/** Measures the application while it plays the game, in a profile that goes with it. */
export async function playForMeasurement(
  filePath: string,
  options: Omit<Parameters<typeof RunningApplication.start>[0], "profileRoot">,
  measure: (application: RunningApplication) => Promise<Measurement[]>,
): Promise<Measurement[]> {
  const profileRoot = await createProfileRoot();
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
    await removeFolder(profileRoot);
  }
}

/** Of the frames that the runner produced, those that were drawn, by whichever means. */
export async function countFrames(page: Page, seconds: number, what: string): Promise<Measurement> {
  const { drawn, produced } = await page.evaluate(async (milliseconds) => {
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
    let [first, last] = [0, 0];
    const unsubscribe = window.retrovaneDesktop.onRawEmulatorFrameReady(({ frameIndex }) => {
      first ||= frameIndex;
      last = frameIndex;
    });
    await new Promise((resolve) => setTimeout(resolve, milliseconds));
    unsubscribe();
    for (const [index, [context, name]] of drawers.entries()) context[name] = originals[index];
    return { drawn, produced: last - first + 1 };
  }, seconds * 1000);
  return {
    aim: "at least 59 of 60",
    label: `${what}, ${drawn} frames drawn of ${produced} produced`,
    value: `${((60 * drawn) / produced).toFixed(1)} of 60`,
  };
}
