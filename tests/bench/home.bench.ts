import { setTimeout as delay } from "node:timers/promises";
import type { Page } from "puppeteer-core";
import { createProfileRoot, RunningApplication, removeFolder } from "../application.ts";
import { createFilledProfile } from "../end-to-end/filled-library.ts";
import { type Benchmark, type Measurement, median, ratio } from "./benchmark.ts";
import { countScrolledFrames, emptyScrolledPage } from "./in-page.ts";
import { prepareWindow } from "./prepare-window.ts";

const gameCount = 5_000;
const startRounds = 7;
const scrollRounds = 3;

const benchmark: Benchmark = {
  title: "Home with 5,000 games and their covers, in the real window",
  async run() {
    const tearDown = await prepareWindow();
    const emptyProfile = await createProfileRoot();
    const fullProfile = await createFilledProfile(gameCount);
    try {
      return [
        await measureStart(fullProfile, emptyProfile),
        ...(await measureAnswers(fullProfile)),
        await measureScrolling(fullProfile),
      ];
    } finally {
      await Promise.all([emptyProfile, fullProfile].map(removeFolder));
      tearDown();
    }
  },
};

export default benchmark;

/** Each has been started before, as on any day but the first. */
async function measureStart(fullProfile: string, emptyProfile: string): Promise<Measurement> {
  const times = { empty: [] as number[], full: [] as number[] };
  for (let round = 0; round <= startRounds; round += 1) {
    const empty = await timeStart(emptyProfile);
    const full = await timeStart(fullProfile);
    if (round === 0) continue;
    times.empty.push(empty);
    times.full.push(full);
  }
  const [empty, full] = [median(times.empty), median(times.full)];
  return {
    aim: "under 1.3 x",
    label: `Start to the first painted cover, ${full.toFixed(0)} ms; empty library, ${empty.toFixed(0)} ms`,
    value: ratio(full, empty),
  };
}

/** Until the first cover shows or, where there is none, the page's first words. */
async function timeStart(profileRoot: string): Promise<number> {
  const startedAt = performance.timeOrigin + performance.now();
  const application = await RunningApplication.start({ attachAfterMs: 2500, profileRoot });
  const paintedAt = await application.page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        new PerformanceObserver((list) => {
          const paints = list.getEntries() as (PerformanceEntry & { element: Element | null })[];
          const inLibrary = paints.filter(({ element }) => element?.closest("main"));
          const cover = inLibrary.find(({ element }) => element instanceof HTMLImageElement);
          const { startTime = Number.NaN } = cover ?? inLibrary[0] ?? {};
          resolve(performance.timeOrigin + startTime);
        }).observe({ buffered: true, type: "largest-contentful-paint" });
      }),
  );
  await application.stop();
  return paintedAt - startedAt;
}

async function measureAnswers(profileRoot: string): Promise<Measurement[]> {
  const application = await RunningApplication.start({ profileRoot });
  const { page } = application;
  const typing: number[] = [];
  for (const text of ["s", "st", "star", "star c", "st", "zz", "z", ""]) {
    typing.push(await timeAnswer(page, "type", text));
  }
  const choosing: number[] = [];
  for (const filter of ["Recently Played", "All Games", "Racing", "Needs Art", "All Games"]) {
    choosing.push(await timeAnswer(page, "choose", filter));
  }
  await application.stop();
  return [
    { label: "Slowest key press in the search box", times: typing },
    { label: "Slowest change of a filter", times: choosing },
  ].map(({ label, times }) => ({
    aim: "under 50 ms",
    label,
    value: `${Math.max(...times).toFixed(0)} ms`,
  }));
}

/** Until all is drawn that follows from it. */
async function timeAnswer(page: Page, kind: "choose" | "type", text: string): Promise<number> {
  const time = await page.evaluate(
    async (isTyped, wanted) => {
      const field = document.querySelector<HTMLInputElement>("[aria-label='Search library']");
      const button = [...document.querySelectorAll("button")].find(({ textContent }) =>
        textContent.startsWith(wanted),
      );
      const start = performance.now();
      if (isTyped) {
        field?.focus();
        field?.select();
        document.execCommand(wanted ? "insertText" : "delete", false, wanted);
      } else {
        button?.click();
      }
      await new Promise(requestAnimationFrame);
      await new Promise((resolve) => requestIdleCallback(resolve));
      return performance.now() - start;
    },
    kind === "type",
    text,
  );
  await delay(300);
  return time;
}

async function measureScrolling(profileRoot: string): Promise<Measurement> {
  const application = await RunningApplication.start({ profileRoot });
  const { page } = application;
  const full: number[] = [];
  const empty: number[] = [];
  for (let round = 0; round < scrollRounds; round += 1) {
    await page.reload();
    await page.waitForSelector("main [aria-label^='Play ']");
    full.push(await countScrolledFrames(page));
    await emptyScrolledPage(page);
    empty.push(await countScrolledFrames(page));
  }
  await application.stop();
  const [cards, nothing] = [median(full), median(empty)];
  return {
    aim: "at least 0.95 x",
    label: "Frames while the cards scroll for 5 s, to an empty page",
    value: `${ratio(cards, nothing)} (${cards} to ${nothing})`,
  };
}
