import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import type axe from "axe-core";
import type { Page } from "puppeteer-core";

declare global {
  interface Window {
    axe: typeof axe;
  }
}

const axeSource = readFileSync(
  createRequire(import.meta.url).resolve("axe-core/axe.min.js"),
  "utf8",
);

/** What would keep people from using what the page shows, or a part of it. */
export async function findAccessibilityFaults(page: Page, part = "html"): Promise<string[]> {
  await page.evaluate(axeSource);
  return page.evaluate(async (selector) => {
    // What still fades in has less contrast than it will have. Spinners never end.
    const fades = document
      .getAnimations()
      .filter(
        ({ effect, playState }) =>
          playState === "running" && Number.isFinite(effect?.getComputedTiming().endTime),
      );
    await Promise.allSettled(fades.map(({ finished }) => finished));
    // A card is named by its game's title, without all that it shows beside it.
    const rules = { "label-content-name-mismatch": { enabled: false } };
    const { violations } = await window.axe.run(selector, { rules });
    return violations
      .filter(({ impact }) => impact === "serious" || impact === "critical")
      .map(({ id, nodes }) => `${id}: ${nodes.map(({ html }) => html).join("\n")}`);
  }, part);
}
