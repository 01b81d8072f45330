import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import type { EvaluateFunc, Page } from "puppeteer-core";
import { longestWaitMs } from "../longest-wait.ts";

/** The environment in which no game is played; the fake runner itself explains the switches. */
export function withFakeRunner(switches: string): Record<string, string> {
  return {
    FAKE_RUNNER_SWITCHES: switches,
    RETROVANE_RUNNER_BINARY_PATH: path.join(import.meta.dirname, "../fake-runner/fake-runner.ts"),
  };
}

/** As a user does it in the library; what comes next may be the game or a question. The title's case is its catalogue's. */
export async function chooseGame(page: Page, title: string): Promise<void> {
  await page.locator(`[aria-label="Play ${title}" i]`).click();
}

export async function waitForSession(page: Page): Promise<RunnerActiveSession> {
  await page.waitForSelector("canvas");
  const { activeSession } = await page.evaluate(() =>
    window.retrovaneDesktop.getRunnerStatusSnapshot(),
  );
  if (!activeSession) throw new Error("No game runs.");
  return activeSession;
}

/** In place of the tool's `waitForFunction`, which the page's policy keeps from making a script. */
export async function waitUntil<Args extends unknown[]>(
  page: Page,
  isSo: EvaluateFunc<Args>,
  ...args: Args
): Promise<void> {
  const giveUp = AbortSignal.timeout(longestWaitMs);
  while (!(await page.evaluate(isSo, ...args))) {
    if (giveUp.aborted) throw new Error(`This did not come true: ${isSo}`);
    await delay(20);
  }
}

/** After a pause: what is pressed before the game goes on must be let go before it counts. */
export async function waitUntilGameRuns(page: Page): Promise<void> {
  await waitUntil(page, async () => {
    const { activeSession } = await window.retrovaneDesktop.getRunnerStatusSnapshot();
    return activeSession?.runState === "running";
  });
}

/** From the first call on, this alone moves the clock by which the page measures durations. */
export async function passTime(page: Page, ms: number): Promise<void> {
  await page.evaluate((passed) => {
    const now = performance.now() + passed;
    performance.now = () => now;
  }, ms);
}

/** Presses a button by its text or its name. */
export async function pressButton(page: Page, name: string): Promise<void> {
  const button = `//button[starts-with(normalize-space(), "${name}") or @aria-label="${name}"]`;
  await page.locator(`::-p-xpath(${button})`).click();
}

/** Opens a list by its name, and chooses. */
export async function chooseOption(page: Page, list: string, option: string): Promise<void> {
  await page.locator(`[role="combobox"][aria-label="${list}"]`).click();
  await page.locator(`::-p-xpath(//*[@role="option"][normalize-space()="${option}"])`).click();
}

/** The buttons over a game show for a moment when the mouse moves, and while one has the focus. */
export async function pressOverGame(page: Page, name: string): Promise<void> {
  await page.mouse.move(300, 300);
  await page.mouse.move(320, 300);
  await page.focus(`[aria-label="${name}"]`);
  await page.waitForSelector("[data-visible='true']");
  await pressButton(page, name);
}

export async function closeGame(page: Page): Promise<void> {
  await pressOverGame(page, "Close game");
  await page.waitForSelector("canvas", { hidden: true });
}
