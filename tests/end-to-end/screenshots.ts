import { mkdir } from "node:fs/promises";
import path from "node:path";
import type { Page } from "puppeteer-core";
import { onTestFailed } from "vitest";

const folder = path.join(import.meta.dirname, "..", "..", "test-results");

/** Call it in each test, or before each: what the window showed is kept when the test fails. */
export function keepScreenshotOnFailure(getPage: () => Page): void {
  onTestFailed(async ({ task }) => {
    await mkdir(folder, { recursive: true });
    const name = `${task.name.replace(/\W+/g, "-")}.png` as const;
    await getPage().screenshot({ path: path.join(folder, name) });
  });
}
