import { mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { EmulatorInputState } from "@retrovane/shared/emulation";
import type { Page } from "puppeteer-core";
import {
  createLaunch,
  holdButtons,
  RunnerProcess,
} from "../../native/runner/test-support/runner-process.ts";
import { createProfileRoot, RunningApplication, removeFolder } from "../application.ts";
import setUp from "../end-to-end/global-setup.ts";
import { writeTestGame } from "../fixtures/games/build.ts";
import { type Benchmark, type Measurement, median, ratio } from "./benchmark.ts";
import { readCpuSeconds, readMemoryMegabytes } from "./process-cost.ts";

const runnerPath = path.join(
  import.meta.dirname,
  "../../native/runner/build/release/retrovane_runner",
);
const fakeRunnerPath = path.join(import.meta.dirname, "../fake-runner/fake-runner.ts");

const countedSeconds = 60;
const presses = 200;
const lastMinute = 5;

const benchmark: Benchmark = {
  title: "Play, in the real window",
  async run() {
    const tearDown = await setUp();
    const folder = await mkdtemp(path.join(tmpdir(), "retrovane-play-bench-"));
    try {
      const filePath = await writeTestGame("game-boy.gb", folder);
      return [
        ...(await measureLargePicture(filePath)),
        ...(await measureGame(filePath, await timePressesOfRunner(folder, filePath))),
      ];
    } finally {
      await removeFolder(folder);
      tearDown();
    }
  },
};

export default benchmark;

/** No game of ours has this size, so a runner without one streams it. */
function measureLargePicture(filePath: string): Promise<Measurement[]> {
  const environment = {
    FAKE_RUNNER_SWITCHES: "[size 640 480]",
    RETROVANE_RUNNER_BINARY_PATH: fakeRunnerPath,
  };
  return play(filePath, environment, (application) => countFrames(application, "640x480"));
}

function measureGame(filePath: string, runnerAloneMs: number): Promise<Measurement[]> {
  return play(filePath, {}, async (application) => {
    const startedAt = performance.now();
    const frames = await countFrames(application, "160x144");
    const memoryAtFirst = await readSteadyMemory(application);
    const delayMs = median(await timePresses(application.page));
    await delay(startedAt + lastMinute * 60_000 - performance.now());
    const memoryAtLast = await readSteadyMemory(application);
    return [
      ...frames,
      {
        aim: "under 50 ms",
        label: `Input call to changed pixel; of this, ${runnerAloneMs.toFixed(0)} ms in the runner`,
        value: `${delayMs.toFixed(0)} ms`,
      },
      {
        aim: "no growth",
        label: `Memory after ${lastMinute} minutes, ${memoryAtLast.toFixed(0)} MB; after 1, ${memoryAtFirst.toFixed(0)} MB`,
        value: ratio(memoryAtLast, memoryAtFirst),
      },
    ];
  });
}

async function play(
  filePath: string,
  environment: Record<string, string>,
  measure: (application: RunningApplication) => Promise<Measurement[]>,
): Promise<Measurement[]> {
  const profileRoot = await createProfileRoot();
  const application = await RunningApplication.start({ environment, profileRoot });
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

async function countFrames(
  { page, process: { pid = 0 } }: RunningApplication,
  size: string,
): Promise<Measurement[]> {
  const cpuSecondsBefore = readCpuSeconds(pid);
  const { drawn, produced } = await page.evaluate(async (milliseconds) => {
    const context = CanvasRenderingContext2D.prototype;
    const { putImageData } = context;
    let drawn = 0;
    context.putImageData = function (...args: unknown[]) {
      drawn += 1;
      Reflect.apply(putImageData, this, args);
    };
    let [first, last] = [0, 0];
    const unsubscribe = window.retrovaneDesktop.onRawEmulatorFrameReady(({ frameIndex }) => {
      first ||= frameIndex;
      last = frameIndex;
    });
    await new Promise((resolve) => setTimeout(resolve, milliseconds));
    unsubscribe();
    context.putImageData = putImageData;
    return { drawn, produced: last - first + 1 };
  }, countedSeconds * 1000);
  const cpuShare = (readCpuSeconds(pid) - cpuSecondsBefore) / countedSeconds;
  return [
    {
      aim: "at least 59 of 60",
      label: `${size}, ${drawn} frames drawn of ${produced} produced`,
      value: `${((60 * drawn) / produced).toFixed(1)} of 60`,
    },
    {
      label: `${size}, CPU time of the back end`,
      value: `${(100 * cpuShare).toFixed(1)} % of one core`,
    },
  ];
}

async function timePresses(page: Page): Promise<number[]> {
  const times: number[] = [];
  for (let press = 0; press < presses; press += 1) {
    times.push(await timeChange(page, holdButtons(press % 2 === 0 ? ["a"] : [])));
    // Not in step with the frames.
    await delay(50 + Math.random() * 50);
  }
  return times;
}

/** The test game's background changes whenever a button goes down or up. */
function timeChange(page: Page, inputState: EmulatorInputState): Promise<number> {
  return page.evaluate(
    (state) =>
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
        void window.retrovaneDesktop.setInputState({ inputState: state, sessionId: null });
      }),
    inputState,
  );
}

/** From the command to the received frame, without back end and window. */
async function timePressesOfRunner(folder: string, filePath: string): Promise<number> {
  const runner = new RunnerProcess(runnerPath);
  await runner.load(createLaunch(folder, { coreId: "mgba", filePath, platformId: "gb" }));
  const times: number[] = [];
  for (let press = 0; press < presses; press += 1) {
    const isPress = press % 2 === 0;
    const start = performance.now();
    runner.press(isPress ? ["a"] : []);
    const { frame } = await runner.waitForPicture(({ buttonHeld }) => buttonHeld === isPress);
    times.push(frame.receivedAt - start);
    await delay(50 + Math.random() * 50);
  }
  await runner.stop();
  return median(times);
}

/** Garbage comes and goes within seconds. */
async function readSteadyMemory({ process: { pid = 0 } }: RunningApplication): Promise<number> {
  const samples: number[] = [];
  for (let second = 0; second < 15; second += 1) {
    samples.push(readMemoryMegabytes(pid));
    await delay(1000);
  }
  return median(samples);
}
