/*
 * Measures a test game as a player meets it: the delay from a pad press to a changed pixel, the
 * cost of reading four pads, and the frames shown with and without a shader. The runner is timed
 * alone first, because its figure appears in the label of the delay in the window. The other
 * measurements play the same game file in the real application, the shader in a second start with
 * switches of its own. The folder with the game must therefore stay until all are done.
 */
import { mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { Page } from "puppeteer-core";
import { createLaunch, RunnerProcess } from "../../native/runner/test-support/runner-process.ts";
import { removeFolder } from "../application.ts";
import { ScriptedPads } from "../end-to-end/scripted-pads.ts";
import { writeTestGame } from "../fixtures/games/build.ts";
import { type Benchmark, type Measurement, median } from "./benchmark.ts";
import { countFrames, playForMeasurement } from "./played-game.ts";
import { prepareWindow } from "./prepare-window.ts";
import { timePresses } from "./press-times.ts";

const runnerPath = path.join(
  import.meta.dirname,
  "../../native/runner/build/release/retrovane_runner",
);

const presses = 200;
const countedSeconds = 20;

const benchmark: Benchmark = {
  title: "How a game feels and looks, in the real window",
  async run() {
    const tearDown = await prepareWindow();
    const folder = await mkdtemp(path.join(tmpdir(), "retrovane-feel-bench-"));
    try {
      const filePath = await writeTestGame("game-boy.gb", folder);
      // Has stopped its runner by the time it returns, so the two never compete for the processor.
      const runnerAloneMs = await timePressesOfRunner(folder, filePath);
      return [
        ...(await playForMeasurement(filePath, {}, async ({ page }) => [
          {
            aim: "within three frames, 50 ms",
            label: `Pad press to changed pixel; of this, ${runnerAloneMs.toFixed(0)} ms in the runner`,
            value: `${median(await timePresses(page, presses)).toFixed(0)} ms`,
          },
          {
            aim: "under 1 ms",
            label: "Input loop with four pads, each time it runs",
            value: `${(await measureInputLoop(page)).toFixed(2)} ms`,
          },
        ])),
        ...(await measureShader(filePath)),
      ];
    } finally {
      await removeFolder(folder);
      tearDown();
    }
  },
};

export default benchmark;

/** Pads are read 120 times a second, which nothing else in the page does. */
async function measureInputLoop(page: Page): Promise<number> {
  const pads = new ScriptedPads(page);
  // Sticks and buttons are held on every pad, so that the loop has input to work through and not
  // four pads at rest.
  for (const slot of [0, 1, 2, 3]) {
    await pads.plugIn(slot);
    await pads.hold(slot, ["south", "r"], [0.5, -0.5, 0.2, 0]);
  }
  return page.evaluate(async (milliseconds) => {
    // Keeps the real function, which the replacement below calls; through `window` it would call
    // itself without end.
    const { setInterval } = window;
    let [runs, spentMs] = [0, 0];
    // Every timer started from here on is wrapped. The wrapper has to be in place before the game
    // is paused and resumed, since timers that already run are not touched by it.
    window.setInterval = ((run: () => void, intervalMs: number) =>
      setInterval(() => {
        const start = performance.now();
        run();
        // At 120 times a second the interval is about 8.3 ms, below this limit. Slower timers
        // still do their work but are not counted.
        if (intervalMs > 10) return;
        spentMs += performance.now() - start;
        runs += 1;
      }, intervalMs)) as typeof setInterval;
    const desktop = window.retrovaneDesktop;
    const { activeSession } = await desktop.getRunnerStatusSnapshot();
    const request = { sessionId: activeSession?.sessionId ?? "" };
    await desktop.pause(request); // the loop starts anew when the game goes on
    await desktop.resume(request);
    await new Promise((resolve) => setTimeout(resolve, milliseconds));
    // The mean of one run: 240 ms spent in 2,400 runs, which is 20 seconds at 120 a second, gives
    // 0.1 ms.
    return spentMs / runs;
  }, countedSeconds * 1000);
}

function measureShader(filePath: string): Promise<Measurement[]> {
  // Machines without a graphics card draw in software.
  const switches = ["--enable-unsafe-swiftshader"];
  return playForMeasurement(filePath, { switches }, async ({ page }) => {
    // Has to come before the shader is saved, as both counts use the same page.
    const without = await countFrames(page, countedSeconds, "Without a shader");
    const renderer = await page.evaluate(async () => {
      const desktop = window.retrovaneDesktop;
      const { video } = await desktop.getAudioVideoSettings();
      await desktop.saveVideoSettings({ ...video, shaderPresetId: "crtGlow" });
      // A canvas of its own, used only to ask what draws WebGL here. Without the extension the
      // general name is taken, and without WebGL the label says "undefined".
      const gl = document.createElement("canvas").getContext("webgl");
      const names = gl?.getExtension("WEBGL_debug_renderer_info");
      return String(gl?.getParameter(names?.UNMASKED_RENDERER_WEBGL ?? gl.RENDERER));
    });
    await page.reload();
    // The label of the canvas tells that the shader is in use. The two seconds after it keep the
    // work of loading out of the count.
    await page.waitForSelector("canvas[aria-label$='with shader']");
    await delay(2000);
    return [without, await countFrames(page, countedSeconds, `With "CRT glow" by ${renderer}`)];
  });
}

/** From the command to the received frame, without back end and window. */
async function timePressesOfRunner(folder: string, filePath: string): Promise<number> {
  const runner = new RunnerProcess(runnerPath);
  await runner.load(createLaunch(folder, { coreId: "mgba", filePath, platformId: "gb" }));
  const times: number[] = [];
  for (let press = 0; press < presses; press += 1) {
    // Even rounds press and odd rounds let go, so 200 rounds are 100 of each. Every round waits
    // for the picture that shows its own state, which the next round then changes.
    const isPress = press % 2 === 0;
    const start = performance.now();
    runner.press(isPress ? ["a"] : []);
    const { frame } = await runner.waitForPicture(({ buttonHeld }) => buttonHeld === isPress);
    times.push(frame.receivedAt - start);
    // A random wait of 50 to 100 ms spreads the presses over the whole length of a frame. A fixed
    // one could hit the same point each time and make the delay look better or worse than it is.
    await delay(50 + Math.random() * 50);
  }
  await runner.stop();
  return median(times);
}
