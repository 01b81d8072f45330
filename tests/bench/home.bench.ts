/*
 * Measures the running application with 5,000 games in four ways: its start, its answers to typing
 * and filters, its scrolling, and a game played while titles are edited. The run prepares the
 * window, creates one filled and one empty profile, and awaits one measurement after another, so
 * that none loads the machine while another is timed. The edits come last because they change
 * titles in the profile that the other three read. Times from the command and from the page meet
 * on one clock, the milliseconds since the epoch.
 */
import { mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { Page } from "puppeteer-core";
import { createProfileRoot, RunningApplication, removeFolder } from "../application.ts";
import { createFilledProfile } from "../end-to-end/filled-library.ts";
import { writeTestGame } from "../fixtures/games/build.ts";
import { type Benchmark, type Measurement, median, ratio } from "./benchmark.ts";
import { countScrolledFrames, emptyScrolledPage } from "./in-page.ts";
import { countFrames, playForMeasurement } from "./played-game.ts";
import { prepareWindow } from "./prepare-window.ts";

/**
 * The benchmark's title spells this number out, so the two have to change together.
 */
const gameCount = 5_000;
/**
 * Rounds that count. One more is run before them, so each profile is started eight times.
 */
const startRounds = 7;
/** Long after everything that is measured: the tool slows the page that it attaches to. */
const attachAfterMs = 6_000;
/**
 * How long frames are counted. The edits number five fewer, 15, and each is followed by a second's
 * wait, which leaves about 5 s for the edits themselves before the counting ends.
 */
const editedSeconds = 20;
/**
 * Each round scrolls twice for 5 s, once with cards and once without.
 */
const scrollRounds = 3;

const benchmark: Benchmark = {
  title: "Home with 5,000 games and their covers, in the real window",
  async run() {
    const tearDown = await prepareWindow();
    const emptyProfile = await createProfileRoot();
    const fullProfile = await createFilledProfile(gameCount);
    try {
      return [
        ...(await measureStart(fullProfile, emptyProfile)),
        ...(await measureAnswers(fullProfile)),
        await measureScrolling(fullProfile),
        ...(await measureEditsDuringPlay(fullProfile)),
      ];
    } finally {
      // This also runs when a measurement throws, so a failed run leaves no library of thousands
      // of covers behind.
      await Promise.all([emptyProfile, fullProfile].map(removeFolder));
      tearDown();
    }
  },
};

export default benchmark;

/** Each has been started before, as on any day but the first. */
async function measureStart(fullProfile: string, emptyProfile: string): Promise<Measurement[]> {
  const times = { empty: [] as Start[], full: [] as Start[] };
  for (let round = 0; round <= startRounds; round += 1) {
    // The two profiles take turns, so a machine that grows slower or faster during the run affects
    // both sides of the ratio alike.
    const empty = await timeStart(emptyProfile);
    const full = await timeStart(fullProfile);
    // Round 0 only gets the work of a first start out of the way; its times are dropped.
    if (round === 0) continue;
    times.empty.push(empty);
    times.full.push(full);
  }
  // The median is taken for each moment by itself, so the three moments may stem from different
  // starts.
  const typical = (starts: Start[], moment: keyof Start) =>
    median(starts.map((start) => start[moment]));
  // Turns moments into the durations between them: medians of 400, 900 and 1000 ms become "400 +
  // 500 + 100 ms". The steps add up to the painted moment, apart from rounding.
  const describeSteps = (starts: Start[]) => {
    const pageBegins = typical(starts, "pageBeginsMs");
    const showsList = typical(starts, "showsListMs");
    const steps = [pageBegins, showsList - pageBegins, typical(starts, "paintedMs") - showsList];
    return `${steps.map((step) => step.toFixed(0)).join(" + ")} ms`;
  };
  const full = typical(times.full, "paintedMs");
  const empty = typical(times.empty, "paintedMs");
  return [
    {
      aim: "under 1.25 x",
      label: `Start to the first painted cover, ${full.toFixed(0)} ms; empty library, ${empty.toFixed(0)} ms`,
      value: ratio(full, empty),
    },
    {
      label: `Of this, the start of the browser, the page with its list of games, and the cover; empty library, ${describeSteps(times.empty)}`,
      value: describeSteps(times.full),
    },
  ];
}

/** Moments since the command. */
interface Start {
  pageBeginsMs: number;
  paintedMs: number;
  /**
   * The first reported paint inside the main element. Without a cover, the painted moment is this
   * same one, and the last step comes out as 0.
   */
  showsListMs: number;
}

/** Until the first cover shows or, where there is none, the page's first words. */
async function timeStart(profileRoot: string): Promise<Start> {
  // The page runs in another process with a time origin of its own, so only origin plus elapsed
  // time can be compared between the two. Taken before the launch, it makes the start of the
  // browser part of the result.
  const startedAt = performance.timeOrigin + performance.now();
  const application = await RunningApplication.start({ attachAfterMs, profileRoot });
  const { page } = application;
  const moments = await page.evaluate(
    () =>
      new Promise<Record<"pageBegins" | "painted" | "showsList", number>>((resolve) => {
        // By the time this runs the paints are long past; the buffered option hands them over all
        // the same. The first delivery settles the promise, and later ones change nothing.
        new PerformanceObserver((list) => {
          const paints = list.getEntries() as Paint[];
          // The element is null once it has left the document, and such paints drop out here along
          // with those outside the library.
          const inLibrary = paints.filter(({ element }) => element?.closest("main"));
          const cover = inLibrary.find(({ element }) => element instanceof HTMLImageElement);
          // Takes the cover, else the first paint in the library. With neither, the result is NaN,
          // which cannot pass for a fast start as 0 would.
          const { startTime = Number.NaN } = cover ?? inLibrary[0] ?? {};
          const pageBegins = performance.timeOrigin;
          resolve({
            pageBegins,
            painted: pageBegins + startTime,
            showsList: pageBegins + (inLibrary[0]?.startTime ?? Number.NaN),
          });
        }).observe({ buffered: true, type: "largest-contentful-paint" });
      }),
  );
  await application.stop();
  // If the command came at 1,000,000, the page began at 1,000,400 and the cover was painted 600 ms
  // later, the page begins at 400 and is painted at 1000.
  return {
    pageBeginsMs: moments.pageBegins - startedAt,
    paintedMs: moments.painted - startedAt,
    showsListMs: moments.showsList - startedAt,
  };
}

/**
 * The general entry type lacks the element, which entries for the largest contentful paint do
 * carry.
 */
type Paint = PerformanceEntry & { element: Element | null };

async function measureAnswers(profileRoot: string): Promise<Measurement[]> {
  const application = await RunningApplication.start({ profileRoot });
  const { page } = application;
  const typing: Answer[] = [];
  // All texts go to one page, each in place of the last. Going from "star c" back to "st" times a
  // list that widens again, and the empty text clears the search before the filters are timed.
  for (const text of ["s", "st", "star", "star c", "st", "zz", "z", ""]) {
    typing.push(await timeAnswer(page, "type", text));
  }
  const choosing: Answer[] = [];
  for (const filter of ["Recently Played", "All Games", "Racing", "Needs Art", "All Games"]) {
    choosing.push(await timeAnswer(page, "choose", filter));
  }
  await application.stop();
  return [
    { aim: "under 60 ms", answers: typing, what: "Slowest key press in the search box" },
    { aim: "under 50 ms", answers: choosing, what: "Slowest change of a filter" },
  ].map(({ aim, answers, what }) => {
    // The worst answer is reported, not the median. The share of the page's own work comes from
    // that same answer, so the two figures belong together.
    const slowest = answers.reduce((a, b) => (b.timeMs > a.timeMs ? b : a));
    return {
      aim,
      label: `${what}; of this, ${slowest.pageMs.toFixed(0)} ms in the page's scripts, styles and layout, the rest in the browser's drawing`,
      value: `${slowest.timeMs.toFixed(0)} ms`,
    };
  });
}

interface Answer {
  pageMs: number;
  timeMs: number;
}

/** Until all is drawn that follows from it. */
async function timeAnswer(page: Page, kind: "choose" | "type", text: string): Promise<Answer> {
  const pageMsBefore = await readPageMs(page);
  const timeMs = await page.evaluate(
    async (isTyped, wanted) => {
      // Field and button are looked up before the clock starts, so searching the document is not
      // counted.
      const field = document.querySelector<HTMLInputElement>("[aria-label='Search library']");
      const button = [...document.querySelectorAll("button")].find(({ textContent }) =>
        textContent.startsWith(wanted),
      );
      const start = performance.now();
      if (isTyped) {
        field?.focus();
        // With the old text selected, the new one replaces it in a single edit that fires the
        // input events of real typing. Nothing can be inserted for an empty text, so the selection
        // is deleted instead.
        field?.select();
        document.execCommand(wanted ? "insertText" : "delete", false, wanted);
      } else {
        button?.click();
      }
      // A frame callback runs before its frame is drawn. The idle callback after it waits until
      // the browser has nothing more urgent to do, which brings the drawing into the time.
      await new Promise(requestAnimationFrame);
      await new Promise((resolve) => requestIdleCallback(resolve));
      return performance.now() - start;
    },
    kind === "type",
    text,
  );
  const pageMs = (await readPageMs(page)) - pageMsBefore;
  // This pause is in neither figure. It gives late work time to end before the next answer's
  // counters are read.
  await delay(300);
  return { pageMs, timeMs };
}

async function readPageMs(page: Page): Promise<number> {
  // These counters are in seconds and keep growing, so a caller needs the difference of two
  // readings. A growth of 0.012, 0.004 and 0.009 s makes 25 ms.
  const { LayoutDuration = 0, RecalcStyleDuration = 0, ScriptDuration = 0 } = await page.metrics();
  return 1000 * (LayoutDuration + RecalcStyleDuration + ScriptDuration);
}

async function measureScrolling(profileRoot: string): Promise<Measurement> {
  const application = await RunningApplication.start({ profileRoot });
  const { page } = application;
  const full: number[] = [];
  const empty: number[] = [];
  for (let round = 0; round < scrollRounds; round += 1) {
    // The round before has emptied the page, and only a reload brings the cards back. Scrolling
    // must then wait for the first of them.
    await page.reload();
    await page.waitForSelector("main [aria-label^='Play ']");
    full.push(await countScrolledFrames(page));
    // The blank page keeps its height, so both counts scroll the same way and differ only by what
    // the cards cost. With 285 frames against 300, the ratio is 0.95.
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

/** Each edit goes through the whole library. */
async function measureEditsDuringPlay(profileRoot: string): Promise<Measurement[]> {
  const folder = await mkdtemp(path.join(tmpdir(), "retrovane-home-bench-"));
  const filePath = await writeTestGame("game-boy.gb", folder);
  const measurements = await playForMeasurement(filePath, { profileRoot }, async ({ page }) => {
    // Counting and editing run side by side. Only the frames are kept, but a failed edit still
    // fails the whole measurement.
    const [frames] = await Promise.all([
      countFrames(
        page,
        editedSeconds,
        "A game while a title is edited every second, which goes through the whole library but hands the page only that game",
      ),
      page.evaluate(async (edits) => {
        const desktop = window.retrovaneDesktop;
        const { libraryGames } = await desktop.getLibrarySnapshot();
        for (const game of libraryGames.slice(0, edits)) {
          const title = `${game.title}, edited`;
          // The whole game is sent along with the new title, so its other fields keep their
          // values. Each of the 15 edits takes a different game.
          await desktop.updateLibraryGameMetadata({ ...game, libraryGameId: game.id, title });
          await new Promise((resolve) => setTimeout(resolve, 1000));
        }
      }, editedSeconds - 5),
    ]);
    return [frames];
  });
  await removeFolder(folder);
  return measurements;
}
