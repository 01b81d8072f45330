/*
 * Measures how smoothly the application shows a running game and what that costs. The application
 * is launched twice, one run after the other so that they don't compete for the machine: first
 * with a fake runner that sends 640x480 pictures, then with a real test game. Both runs count
 * frames and CPU time over the same minute, and the second also compares memory early and late in
 * five minutes of play.
 */
import { mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { type RunningApplication, removeFolder } from "../application.ts";
import { withFakeRunner } from "../end-to-end/playing.ts";
import { writeTestGame } from "../fixtures/games/build.ts";
import { type Benchmark, type Measurement, median, ratio } from "./benchmark.ts";
import { collectable, collectGarbage } from "./collect-garbage.ts";
import { countFrames, playForMeasurement } from "./played-game.ts";
import { prepareWindow } from "./prepare-window.ts";
import { readCpuSeconds, readMemoryMegabytes } from "./process-cost.ts";

const countedSeconds = 60;
const lastMinute = 5;

const benchmark: Benchmark = {
  title: "Play, in the real window",
  async run() {
    const tearDown = await prepareWindow();
    const folder = await mkdtemp(path.join(tmpdir(), "retrovane-play-bench-"));
    try {
      const filePath = await writeTestGame("game-boy.gb", folder);
      return [...(await measureLargePicture(filePath)), ...(await measureGame(filePath))];
    } finally {
      await removeFolder(folder);
      tearDown();
    }
  },
};

export default benchmark;

/** No game of ours has this size, so a runner without one streams it. */
function measureLargePicture(filePath: string): Promise<Measurement[]> {
  const environment = withFakeRunner("[size 640 480]");
  return playForMeasurement(filePath, { environment }, (application) =>
    measureFrames(application, "640x480"),
  );
}

function measureGame(filePath: string): Promise<Measurement[]> {
  return playForMeasurement(filePath, { environment: collectable }, async (application) => {
    const startedAt = performance.now();
    const frames = await measureFrames(application, "160x144");
    const memoryAtFirst = await readSteadyMemory(application);
    // Counting frames and sampling memory have already used part of the five minutes, so only the
    // rest is waited for. If they took 80 s, the delay is 300 - 80 = 220 s.
    await delay(startedAt + lastMinute * 60_000 - performance.now());
    const memoryAtLast = await readSteadyMemory(application);
    return [
      ...frames,
      {
        aim: "no growth",
        label: `Memory after ${lastMinute} minutes, ${memoryAtLast.toFixed(0)} MB; after 1, ${memoryAtFirst.toFixed(0)} MB`,
        value: ratio(memoryAtLast, memoryAtFirst),
      },
    ];
  });
}

async function measureFrames(
  application: RunningApplication,
  size: string,
): Promise<Measurement[]> {
  const { pid = 0 } = application.process;
  const cpuSecondsBefore = readCpuSeconds(pid);
  const frames = await countFrames(application.page, countedSeconds, size);
  // The user and system time of this one process, not of its children. 3 s of CPU time in 60 s
  // gives 0.05, shown as 5.0 %; where there is no figure, NaN goes through to the label.
  const cpuShare = (readCpuSeconds(pid) - cpuSecondsBefore) / countedSeconds;
  return [
    frames,
    {
      label: `${size}, CPU time of the back end`,
      value: `${(100 * cpuShare).toFixed(1)} % of one core`,
    },
  ];
}

/** A running game makes new garbage all the time. */
async function readSteadyMemory(application: RunningApplication): Promise<number> {
  const samples: number[] = [];
  for (let second = 0; second < 15; second += 1) {
    await collectGarbage(application);
    samples.push(readMemoryMegabytes(application.process.pid ?? 0));
    await delay(1000);
  }
  // The median keeps one sample taken at a bad moment from deciding the result.
  return median(samples);
}
