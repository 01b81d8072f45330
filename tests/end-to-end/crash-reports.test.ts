/*
 * Checks what the application reports when games, its back end or its page fail, by giving it the
 * address of a local receiver that collects the reports. Each test starts the application itself,
 * because the environment decides whether anything is sent. Module debugging is switched on at
 * every start, so that the output names the scripts that were loaded and a test can tell whether
 * the report client was among them.
 */
import { writeFile } from "node:fs/promises";
import { homedir, hostname } from "node:os";
import path from "node:path";
import type { LibraryGame } from "@retrovane/shared/library";
import type { Page } from "puppeteer-core";
import { beforeEach, expect, test } from "vitest";
import { ReportReceiver } from "../report-receiver.ts";
import { provideApplication } from "./tested-application.ts";

const application = provideApplication();

let receiver: ReportReceiver;

beforeEach(async () => {
  receiver = await ReportReceiver.start();
  // Vitest runs a function returned from beforeEach after the test, so the receiver is stopped
  // even if the test fails.
  return () => receiver.stop();
});

test("reports a damaged game three times a minute, and names neither places nor ids", async () => {
  await start({ RETROVANE_SENTRY_DSN: receiver.address });
  await launchDamagedGame(4);
  // Four launches fail, but the fourth within the minute is no longer reported.
  await expect.poll(() => receiver.reports.length).toBe(3);
  for (const { contexts, debug_meta, exception, release, tags } of receiver.reports) {
    const frames = exception.values[0]?.stacktrace.frames ?? [];
    // Frames run from the outermost call to the innermost, so the last one is where the error
    // arose.
    expect(frames.at(-1)).toMatchObject({ filename: "app:///main/index.cjs", in_app: true });
    expect(debug_meta.images).toMatchObject([{ code_file: "app:///main/index.cjs" }]);
    expect(release).toMatch(/^retrovane-desktop@[\d.]+\+[\da-f]{12}$/);
    expect(contexts.runner).toMatchObject({
      requestIdHash: expect.stringMatching(/^[\da-f]{16}$/),
    });
    expect(tags).toMatchObject({
      "retrovane.process": "main",
      "retrovane.runner.command": "loadRom",
    });
  }
  for (const secret of [application.folder, homedir(), hostname(), application.profileRoot]) {
    expect(receiver.texts.join("\n")).not.toContain(`${secret}/`);
  }
  // The counterpart of the next test: it proves that the name does show in the output once the
  // client is loaded, without which its absence there would mean nothing.
  expect(application.running.output()).toContain("report-client");
});

test("without an address loads no code for reports, let alone sends any", async () => {
  await start({});
  await launchDamagedGame(1);
  // The output covers the back end only, so the scripts of the page are gathered from its resource
  // timings.
  const scripts = await application.page.evaluate(() =>
    performance.getEntriesByType("resource").map(({ name }) => name),
  );
  expect(application.running.output()).toContain("index.cjs");
  expect([application.running.output(), ...scripts].join("\n")).not.toContain("report-client");
});

test("reports what ends the back end, which ends as it would have", async () => {
  // An error thrown in a signal handler is caught by nobody, so the test can end the back end at a
  // moment it chooses. The code travels in a data URL that Node.js imports before the application.
  const throwOnSignal = `process.on("SIGUSR2",()=>{throw(Error("Broken-back-end"))})`;
  await start({
    NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(throwOnSignal)}`,
    RETROVANE_SENTRY_DSN: receiver.address,
  });
  application.running.process.kill("SIGUSR2");
  await application.running.waitForExit();
  expect(application.running.process.exitCode).toBe(1);
  // The trace and the version line are what Node.js itself prints for an uncaught error. Reporting
  // must not swallow them or change the exit code.
  expect(application.running.output()).toMatch(/Error: Broken-back-end\n +at .*\n\nNode\.js v/s);
  await expect
    .poll(() => receiver.reports)
    .toMatchObject([{ exception: { values: [{ value: "Broken-back-end" }] }, level: "fatal" }]);
});

test.each([
  ["its button", (page: Page) => page.locator("::-p-text(Close)").click()],
  ["the system", (page: Page) => page.close({ runBeforeUnload: true })],
])(
  "a page that can't be drawn says so, is reported once, and closes by %s",
  async (_way, close) => {
    await start({ RETROVANE_SENTRY_DSN: receiver.address });
    const { page } = application;
    // Takes effect at the reload below, before the page's own scripts run. Only header elements
    // fail, so the message about the error can still be drawn. The original function is bound
    // because it needs the document as its this.
    await page.evaluateOnNewDocument(() => {
      const createElement = document.createElement.bind(document);
      document.createElement = ((name: string) => {
        if (name === "header") throw new Error("The title bar is missing.");
        return createElement(name);
      }) as typeof createElement;
    });
    await page.reload();
    await page.locator("::-p-text(The title bar is missing.)").wait();
    await expect.poll(() => receiver.reports).not.toEqual([]);
    close(page).catch(() => {}); // the page goes before it could answer
    await application.running.waitForExit();
    // An array has to match in length too, so a second report would fail here.
    expect(receiver.reports).toMatchObject([
      {
        exception: { values: [{ value: "The title bar is missing." }] },
        fingerprint: ["renderer", "react-error-boundary", "Error", "The title bar is missing."],
        tags: { "retrovane.area": "react", "retrovane.process": "renderer" },
      },
    ]);
    const frames = receiver.reports[0]?.exception.values[0]?.stacktrace.frames ?? [];
    expect(frames.some(({ filename }) => filename.includes("/assets/index-"))).toBe(true);
  },
);

async function start(environment: Record<string, string>): Promise<void> {
  await application.start({
    environment: { ...environment, NODE_DEBUG: "module" }, // names each script that is loaded
  });
}

async function launchDamagedGame(times: number): Promise<void> {
  const gamePath = path.join(application.folder, "Damaged.nes");
  await writeFile(gamePath, "damaged");
  await application.page.evaluate(
    async (importedSourcePath, launches) => {
      const desktop = window.retrovaneDesktop;
      const { libraryGames } = await desktop.addImportedSourcePaths({
        importedSourcePaths: [importedSourcePath],
      });
      const { id, source, systemId, title } = libraryGames[0] as LibraryGame;
      const game = { coreId: "fceumm", gameId: id, platformId: systemId, source, title } as const;
      // A failed launch is expected and must not keep the next one from being tried.
      for (let launch = 0; launch < launches; launch++) await desktop.loadRom(game).catch(() => {});
    },
    gamePath,
    times,
  );
}
