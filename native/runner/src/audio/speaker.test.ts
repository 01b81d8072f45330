/*
 * Runs `Speaker` against a shell script that takes the place of `gst-launch-1.0`, to see when it
 * starts its pipeline again. The processes are real while the pauses are on a fake clock, so the
 * tests wait until a process has ended or warned and then jump to the next timer.
 */
import { readFileSync, rmSync, writeFileSync } from "node:fs";
import { mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { systemGStreamer } from "../gstreamer/pipeline.ts";
import { automaticSink, Speaker } from "./speaker.ts";

let folder: string;
let speaker: Speaker;

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), "speaker-"));
  // `setImmediate` stays real, since `waitForNextTry` needs it to let news of the child process
  // in.
  vi.useFakeTimers({ toFake: ["clearTimeout", "performance", "setTimeout"] });
});
afterEach(() => {
  speaker.stop();
  vi.useRealTimers();
  rmSync(folder, { recursive: true });
});

/** Does as the script says, and notes its start. */
function startSound(script: string): void {
  const launchExecutablePath = path.join(folder, "gst-launch-1.0");
  const program = `#!/bin/sh\necho start >> "${folder}/starts"\n${script}\n`;
  writeFileSync(launchExecutablePath, program, { mode: 0o755 });
  speaker = new Speaker({ ...systemGStreamer, launchExecutablePath }, automaticSink, null);
  speaker.setSampleRate(48_000);
}

async function waitForNextTry(): Promise<void> {
  while (vi.getTimerCount() === 0) await new Promise((resolve) => setImmediate(resolve));
}

const countStarts = () => readFileSync(path.join(folder, "starts"), "utf8").split("\n").length - 1;

test.each([
  ["the sound system has ended", "exit 1"],
  [
    "there is nothing to play on",
    "echo 'WARNING: from element /GstPipeline:pipeline0/GstAutoAudioSink:speaker: No'; exec cat",
  ],
])("when %s it tries every second for ten seconds, then every ten", async (_case, script) => {
  startSound(script);
  const pauses: number[] = [];
  for (let tries = 1; tries <= 13; tries++) {
    await waitForNextTry();
    const before = performance.now();
    vi.advanceTimersToNextTimer();
    pauses.push(performance.now() - before);
  }
  // No time passes on the fake clock while a process runs, so the silence has lasted 0 to 9000 ms
  // before the first ten pauses, under the limit of 10,000, and 10,000 ms before the eleventh.
  expect(pauses).toEqual([...Array(10).fill(1000), 10_000, 10_000, 10_000]);
  // The first start and 13 tries.
  await expect.poll(countStarts).toBe(14);
});

test("a game that has ended tries no more", async () => {
  startSound("exit 1");
  await waitForNextTry();
  speaker.stop();
  expect(vi.getTimerCount()).toBe(0);
});
