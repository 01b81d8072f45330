import { DesktopIpcChannel } from "@retrovane/shared/ipc";
import type { BrowserWindow } from "electron";

/** After this long without an answer the page counts as hung, and the next attempt closes. */
const unansweredRequestLimitMs = 15_000;

const approvedWindows = new WeakSet<BrowserWindow>();

export function approveDesktopWindowClose(window: BrowserWindow): void {
  approvedWindows.add(window);
}

export function isDesktopWindowCloseApproved(window: BrowserWindow): boolean {
  return approvedWindows.has(window);
}

/** Asks the page before the window closes; the page answers by closing it itself. */
export function registerCloseHandshake(window: BrowserWindow): void {
  let pageIsLoaded = false;
  let requestedAt: number | null = null;

  window.webContents.on("did-finish-load", () => {
    pageIsLoaded = true;
    requestedAt = null;
  });
  window.webContents.on("render-process-gone", () => {
    pageIsLoaded = false;
  });

  window.on("close", (event) => {
    if (isDesktopWindowCloseApproved(window) || !pageIsLoaded) return;
    const pageHangs =
      requestedAt !== null && performance.now() - requestedAt >= unansweredRequestLimitMs;
    if (pageHangs) return;
    event.preventDefault();
    if (requestedAt !== null) return;
    requestedAt = performance.now();
    window.webContents.send(DesktopIpcChannel.windowCloseRequested);
  });
}
