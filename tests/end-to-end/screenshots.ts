import { mkdir } from "node:fs/promises";
import path from "node:path";
import type { Page } from "puppeteer-core";
import type { TestContext } from "vitest";

const folder = path.join(import.meta.dirname, "..", "..", "test-results");

/** After each test, while the window is still there: what it showed is kept when the test failed. */
export async function keepScreenshotOfFailure({ task }: TestContext, page: Page): Promise<void> {
  if (task.result?.state !== "fail") return;
  await mkdir(folder, { recursive: true });
  const file = path.basename(task.file.name, ".test.ts");
  const name = `${file}-${task.name.replace(/\W+/g, "-")}.png` as const;
  await page.screenshot({ path: path.join(folder, name) }).catch(() => {});
}
