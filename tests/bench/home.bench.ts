import { randomFillSync } from "node:crypto";
import { mkdir, mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import { encode } from "fast-png";
import type { Page } from "puppeteer-core";
import { createProfileRoot, RunningApplication, removeFolder } from "../application.ts";
import setUp from "../end-to-end/global-setup.ts";
import { type Benchmark, type Measurement, median, ratio } from "./benchmark.ts";

const gameCount = 5000;
const coverCount = 40;
const starts = 5;
const genreIds = ["action", "puzzle", "racing", "role-playing", "sports"];
const words = [
  "Amber",
  "Blue",
  "Coral",
  "Dust",
  "Ember",
  "Fable",
  "Glass",
  "Hollow",
  "Iron",
  "Jade",
];

const benchmark: Benchmark = {
  title: "Library of 5,000 games with covers, in the real window",
  async run() {
    const tearDown = await setUp();
    const folder = await mkdtemp(path.join(tmpdir(), "retrovane-home-bench-"));
    const profileRoot = await createProfileRoot();
    const emptyRoot = await createProfileRoot();
    try {
      await fillLibrary(profileRoot, folder);
      await timeFirstGames(emptyRoot);
      const full: number[] = [];
      const empty: number[] = [];
      for (let start = 0; start < starts; start++) {
        full.push(await timeFirstGames(profileRoot));
        empty.push(await timeFirstGames(emptyRoot));
      }
      const [games, nothing] = [median(full), median(empty)];
      return [
        {
          aim: "under 1.3 x",
          label: `First painted games, ${games.toFixed(0)} ms after the start; an empty library, ${nothing.toFixed(0)} ms`,
          value: ratio(games, nothing),
        },
        ...(await measureUse(profileRoot)),
      ];
    } finally {
      await Promise.all([folder, profileRoot, emptyRoot].map(removeFolder));
      tearDown();
    }
  },
};

export default benchmark;

async function fillLibrary(profileRoot: string, folder: string): Promise<void> {
  const games = path.join(folder, "games");
  await mkdir(games);
  for (let game = 0; game < gameCount; game++) {
    const name = `${words[game % 10]} ${words[Math.floor(game / 10) % 10]} ${Math.floor(game / 100)}`;
    await writeFile(path.join(games, `${name}.gb`), randomFillSync(Buffer.alloc(16_384)));
  }
  const answers = path.join(folder, "answers.json");
  await writeFile(answers, JSON.stringify([[games]]));
  const environment = { RETROVANE_DIALOG_ANSWERS: answers };
  const application = await RunningApplication.start({ environment, profileRoot });
  const readIds = () =>
    application.page.evaluate(async () => {
      const { libraryGames } = await window.retrovaneDesktop.getLibrarySnapshot();
      return libraryGames.map(({ id, title }) => ({ id, title }));
    });
  await application.page.evaluate(() => window.retrovaneDesktop.addWatchFolder());
  let ids = await readIds();
  while (ids.length < gameCount) {
    await delay(500);
    ids = await readIds();
  }
  await application.stop();

  const library = path.join(application.profileFolder, "user-data", "managed-library");
  for (let cover = 0; cover < coverCount; cover++) {
    await writeFile(path.join(library, "artwork", `${cover}.png`), drawCover(cover));
  }
  const metadata = ids.map(({ id, title }, index) => [
    id,
    {
      coverAssetUrl: `retrovane-artwork://managed/${index % coverCount}.png`,
      description: `${title} is a game about a long way home through ${index} rooms.`,
      genreTags: [genreIds[index % genreIds.length]],
      libraryGameId: id,
      remoteMetadata: null,
      remoteMetadataCache: null,
      title,
    },
  ]);
  await writeFile(
    path.join(library, "metadata", "library-game-metadata.json"),
    JSON.stringify({ libraryGameMetadataById: Object.fromEntries(metadata) }),
  );
}

function drawCover(cover: number): Uint8Array {
  const [width, height] = [450, 600];
  const data = new Uint8Array(width * height * 3);
  for (let i = 0; i < data.length; i++) data[i] = ((i % 3) * 40 + i / 1500 + cover * 29) & 255;
  return encode({ channels: 3, data, height, width });
}

/** The browser remembers when it painted what; a tool that is attached earlier would slow it. */
async function timeFirstGames(profileRoot: string): Promise<number> {
  const startedAt = Date.now();
  const application = await RunningApplication.start({ attachAfterMs: 4000, profileRoot });
  const paintedAt = await application.page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        new PerformanceObserver((list) => {
          const paints = list.getEntries() as (PerformanceEntry & { element: Element | null })[];
          const games = paints.find(({ element }) => element?.closest("main"));
          if (games) resolve(performance.timeOrigin + games.startTime);
        }).observe({ buffered: true, type: "largest-contentful-paint" });
      }),
  );
  await application.stop();
  return paintedAt - startedAt;
}

async function measureUse(profileRoot: string): Promise<Measurement[]> {
  const application = await RunningApplication.start({ profileRoot });
  try {
    const { page } = application;
    await delay(2000);
    const texts = ["a", "am", "amb", "amber", "amber c", "am", "a", "zz", "z", ""];
    const filters = ["Recently Played", "All Games", "Action", "Puzzle", "All", "Needs Art"];
    const keys: number[] = [];
    for (const text of texts) keys.push(await timeAnswer(page, "type", text));
    const choices: number[] = [];
    for (const name of [...filters, "All Games"]) {
      choices.push(await timeAnswer(page, "choose", name));
    }
    const games = await countFrames(page);
    await page.$eval("main", (main) => {
      const height = main.scrollHeight;
      main.replaceChildren();
      main.appendChild(document.createElement("div")).style.flex = `0 0 ${height}px`;
    });
    const nothing = await countFrames(page);
    const aim = "under 50 ms";
    return [
      { aim, label: "Slowest key press in the search box", value: milliseconds(Math.max(...keys)) },
      { aim, label: "Slowest change of a filter", value: milliseconds(Math.max(...choices)) },
      {
        aim: "at least 0.95 x",
        label: `Frames while the games scroll for 5 s, ${games}; an empty page, ${nothing}`,
        value: ratio(games, nothing),
      },
    ];
  } finally {
    await application.stop();
  }
}

/** Until all is drawn that follows from it. */
async function timeAnswer(page: Page, kind: "choose" | "type", text: string): Promise<number> {
  const time = await page.evaluate(
    async (isTyped, wanted) => {
      const field = document.querySelector<HTMLInputElement>("[type='search']");
      const button = [...document.querySelectorAll<HTMLButtonElement>("aside button, main button")]
        .filter(({ textContent }) => textContent.startsWith(wanted))
        .sort((one, other) => one.textContent.length - other.textContent.length)[0];
      const start = performance.now();
      if (isTyped && field) {
        field.focus();
        field.select();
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

/** Scrolls a little with every frame, at the pace of a brisk wheel. */
function countFrames(page: Page): Promise<number> {
  return page.$eval("main", async (main) => {
    main.scrollTop = 0;
    let frames = 0;
    const end = performance.now() + 5000;
    while (performance.now() < end) {
      await new Promise(requestAnimationFrame);
      main.scrollTop += 60;
      frames++;
    }
    return frames;
  });
}

function milliseconds(time: number): string {
  return `${time.toFixed(0)} ms`;
}
