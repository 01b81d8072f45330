/*
 * Measures what everything else in the application rests on: its start, its calls from the page to
 * the back end, and its saving of settings. Each has a bare counterpart on the same machine: a
 * browser with an empty page, a WebSocket echo, and plain file writes. The two sides take turns in
 * every round, and the medians are compared. The starts come first, each with an application of
 * its own; calls and saves then share one that keeps running. All of them use one profile folder,
 * which is removed at the end.
 */
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { mkdtemp, open, readFile, rename } from "node:fs/promises";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import path from "node:path";
import { findBrowser } from "@retrovane/chromium-shell/find-browser";
import puppeteer, { type Page } from "puppeteer-core";
import { WebSocketServer } from "ws";
import { createProfileRoot, RunningApplication, removeFolder } from "../application.ts";
import { type Benchmark, type Measurement, median, ratio } from "./benchmark.ts";
import { findPaintTime } from "./in-page.ts";
import { prepareWindow } from "./prepare-window.ts";

const startRounds = 11;
const callRounds = 25;
const callsPerRound = 200;
const saveRounds = 5;
const savesPerRound = 100;

const benchmark: Benchmark = {
  title: "Ground, in the real window",
  async run() {
    const tearDown = await prepareWindow();
    const profileRoot = await createProfileRoot();
    try {
      const starts = await measureStart(profileRoot);
      const application = await RunningApplication.start({ profileRoot });
      const calls = await measureCalls(application.page);
      const saves = await measureSaves(application);
      // The application has to end before its profile folder is removed, or it could still write
      // there.
      await application.stop();
      return [...starts, ...calls, saves];
    } finally {
      await removeFolder(profileRoot);
      tearDown();
    }
  },
};

export default benchmark;

/** Each has been started before, as on any day but the first. */
async function measureStart(profileRoot: string): Promise<Measurement[]> {
  const browserProfile = await mkdtemp(path.join(tmpdir(), "retrovane-bare-browser-"));
  const times = { bare: [] as number[], complete: [] as number[], painted: [] as number[] };
  // Runs twelve rounds for eleven results: round 0 only fills the profiles and caches, and is
  // dropped below.
  for (let round = 0; round <= startRounds; round += 1) {
    const bare = await timeBareBrowser(browserProfile);
    const { complete, painted } = await timeApplication(profileRoot);
    if (round === 0) continue;
    times.bare.push(bare);
    times.complete.push(complete);
    times.painted.push(painted);
  }
  await removeFolder(browserProfile);
  const bare = median(times.bare);
  const complete = median(times.complete);
  const painted = median(times.painted);
  return [
    {
      aim: "under 1.5 x",
      label: `Start to painted window, ${painted.toFixed(0)} ms; bare browser, ${bare.toFixed(0)} ms`,
      value: ratio(painted, bare),
    },
    { label: `Start to complete page, ${complete.toFixed(0)} ms`, value: ratio(complete, bare) },
  ];
}

async function timeApplication(profileRoot: string) {
  // Time since the epoch and not since the start of this process, so that it can be compared with
  // a time from the page, which has another origin.
  const startedAt = performance.timeOrigin + performance.now();
  // The tool attaches four seconds late to leave the loading alone. The paint times are asked for
  // afterwards, so this wait is not part of them.
  const application = await RunningApplication.start({ attachAfterMs: 4000, profileRoot });
  const paintedAt = await findPaintTime(application.page, "paint");
  const completeAt = await findPaintTime(application.page, "largest-contentful-paint");
  await application.stop();
  return { complete: completeAt - startedAt, painted: paintedAt - startedAt };
}

/**
 * The least that a window can cost: the same kind of browser with one black page from a `data:`
 * address and nothing to fetch.
 */
async function timeBareBrowser(profile: string): Promise<number> {
  const startedAt = performance.timeOrigin + performance.now();
  const browser = await puppeteer.launch({
    args: [
      "--app=data:text/html,<body bgcolor=black>",
      "--no-first-run",
      "--remote-debugging-port=0",
      "--window-size=1480,920",
      `--user-data-dir=${profile}`,
      // The second spares the window a warning about the first.
      ...(process.getuid?.() === 0 ? ["--no-sandbox", "--test-type"] : []),
    ],
    defaultViewport: null,
    executablePath: findBrowser() ?? undefined,
    ignoreDefaultArgs: true,
  });
  const [page] = await browser.pages();
  if (!page) throw new Error("The browser opened no window.");
  const paintedAt = await findPaintTime(page, "paint");
  await browser.close();
  return paintedAt - startedAt;
}

/** Beside a plain socket between the same two ends. */
async function measureCalls(page: Page): Promise<Measurement[]> {
  // Port 0 lets the system choose a free one, which is known only after "listening".
  const echo = new WebSocketServer({ host: "127.0.0.1", port: 0 });
  // Text arrives here as a buffer too. Without the flag it would go back as a binary message,
  // unlike what was sent.
  echo.on("connection", (socket) =>
    socket.on("message", (message, isBinary) => socket.send(message, { binary: isBinary })),
  );
  await once(echo, "listening");
  const address = `ws://127.0.0.1:${(echo.address() as AddressInfo).port}`;
  const times = { call: [] as number[], callAmongMany: [] as number[], echo: [] as number[] };
  for (let round = 0; round < callRounds; round += 1) {
    // All three run in every round, so that a slow moment of the machine does not fall on one of
    // them alone.
    times.call.push(await timeCalls(page));
    times.callAmongMany.push(await timeCallsAtOnce(page));
    times.echo.push(await timeEchoes(page, address));
  }
  for (const socket of echo.clients) socket.terminate();
  echo.close();
  const [call, socket] = [median(times.call), median(times.echo)];
  return [
    {
      label: `Bridge call, ${call.toFixed(2)} ms; plain socket, ${socket.toFixed(2)} ms`,
      value: ratio(call, socket),
    },
    {
      label: "Bridge calls a second, many at once",
      value: (1000 / median(times.callAmongMany)).toFixed(0),
    },
  ];
}

/**
 * One call at a time, each waiting for the answer to the last, so the result is the full way there
 * and back.
 */
function timeCalls(page: Page): Promise<number> {
  return page.evaluate(async (count) => {
    const start = performance.now();
    for (let call = 0; call < count; call += 1) await window.retrovaneDesktop.getWindowState();
    return (performance.now() - start) / count;
  }, callsPerRound);
}

function timeCallsAtOnce(page: Page): Promise<number> {
  // All 200 calls are under way together. The time is divided by their number, which gives the
  // share of each and not how long one waits: 200 calls in 10 ms count as 0.05 ms.
  return page.evaluate(async (count) => {
    const start = performance.now();
    await Promise.all(
      Array.from({ length: count }, () => window.retrovaneDesktop.getWindowState()),
    );
    return (performance.now() - start) / count;
  }, callsPerRound);
}

function timeEchoes(page: Page, address: string): Promise<number> {
  return page.evaluate(
    async (to, count) => {
      const socket = new WebSocket(to);
      await new Promise((resolve) => socket.addEventListener("open", resolve));
      // Starts after the socket is open, as the bridge is also connected before its calls are
      // timed.
      const start = performance.now();
      for (let call = 0; call < count; call += 1) {
        socket.send("call");
        // Listening only after sending misses nothing, because the answer is delivered as an event
        // after this code has given up control. `once` keeps old listeners from piling up over the
        // 200 calls.
        await new Promise((resolve) => socket.addEventListener("message", resolve, { once: true }));
      }
      const elapsed = performance.now() - start;
      socket.close();
      return elapsed / count;
    },
    address,
    callsPerRound,
  );
}

async function measureSaves({ page, profileFolder }: RunningApplication): Promise<Measurement> {
  const filePath = path.join(profileFolder, "user-data", "retrovane-desktop-settings.json");
  const times = { plain: [] as number[], settings: [] as number[] };
  for (let round = 0; round < saveRounds; round += 1) {
    // Goes before the plain writes, which take the settings file as their content and so need it
    // to exist.
    times.settings.push(await timeSettingsSaves(page));
    times.plain.push(await timePlainSaves(filePath));
  }
  const [settings, plain] = [median(times.settings), median(times.plain)];
  return {
    label: `${savesPerRound} settings saves, ${settings.toFixed(0)} ms; plain writes, ${plain.toFixed(0)} ms`,
    value: ratio(settings, plain),
  };
}

function timeSettingsSaves(page: Page): Promise<number> {
  return page.evaluate(async (count) => {
    const { gameplay } = await window.retrovaneDesktop.getAppSettings();
    const start = performance.now();
    for (let save = 0; save < count; save += 1) {
      // Alternates, so that each save changes something against the one before. An even number of
      // saves ends with `false`, and the next round begins with a change as well.
      const autosaveEnabled = save % 2 === 0;
      // The other gameplay settings are sent along as they were read. The flag is not put back, as
      // the whole profile is thrown away.
      await window.retrovaneDesktop.saveGameplaySettings({ ...gameplay, autosaveEnabled });
    }
    return performance.now() - start;
  }, savesPerRound);
}

/** The same bytes, safely on the same disk, with nothing else about them. */
async function timePlainSaves(settingsFilePath: string): Promise<number> {
  const content = await readFile(settingsFilePath);
  // A file beside the settings, on the same disk, so that the settings of the running application
  // stay untouched.
  const target = `${settingsFilePath}.plain`;
  const start = performance.now();
  for (let save = 0; save < savesPerRound; save += 1) {
    const temporaryPath = `${target}.${randomUUID()}`;
    const file = await open(temporaryPath, "w");
    await file.writeFile(content);
    // Waits until the content is on the disk. Without this the plain side would only time writes
    // to memory, and the new name could outlive a power failure without its content.
    await file.sync();
    await file.close();
    // Replaces the target in one step, so that a reader finds either the old content or the new.
    // The temporary file lies in the same folder because a rename cannot cross file systems.
    await rename(temporaryPath, target);
  }
  return performance.now() - start;
}
