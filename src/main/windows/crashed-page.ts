import type { BrowserWindow } from "electron";
import { loadOwnPage } from "./page-address.ts";

const shortestLifeMs = 10_000;

/** Shows a crashed page anew, over the game that runs on; not one that crashes again at once. */
export function reviveCrashedPage(window: BrowserWindow): void {
  let revivedAt = Number.NEGATIVE_INFINITY;

  window.webContents.on("render-process-gone", (_event, { reason }) => {
    const isTooSoon = performance.now() - revivedAt < shortestLifeMs;
    if (reason === "clean-exit" || isTooSoon || window.isDestroyed()) return;
    revivedAt = performance.now();
    loadOwnPage(window).catch((error) => {
      console.error("Failed to show the page again after it had crashed.", error);
    });
  });
}
