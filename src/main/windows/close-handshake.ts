import { DesktopIpcChannel } from "@retrovane/shared/ipc";
import type { BrowserWindow } from "electron";

/** After this long without an answer the page counts as hung, and the next attempt closes. */
const unansweredRequestLimitMs = 15_000;

const approvedWindows = new WeakSet<BrowserWindow>();
/** When each page was asked, as long as it hasn't answered. */
const unansweredSince = new WeakMap<BrowserWindow, number>();

export function approveDesktopWindowClose(window: BrowserWindow): void {
  approvedWindows.add(window);
}

export function isDesktopWindowCloseApproved(window: BrowserWindow): boolean {
  return approvedWindows.has(window);
}

/** The page is alive and at work: the next attempt asks it again. */
export function postponeDesktopWindowClose(window: BrowserWindow): void {
  unansweredSince.delete(window);
}

/** Asks the page before the window closes; the page answers by closing it itself. */
export function registerCloseHandshake(window: BrowserWindow): void {
  let pageIsLoaded = false;

  window.webContents.on("did-finish-load", () => {
    pageIsLoaded = true;
    unansweredSince.delete(window);
  });
  window.webContents.on("render-process-gone", () => {
    pageIsLoaded = false;
  });

  window.on("close", (event) => {
    if (isDesktopWindowCloseApproved(window) || !pageIsLoaded) return;
    const askedAt = unansweredSince.get(window);
    const pageHangs =
      askedAt !== undefined && performance.now() - askedAt >= unansweredRequestLimitMs;
    if (pageHangs) return;
    event.preventDefault();
    if (askedAt !== undefined) return;
    unansweredSince.set(window, performance.now());
    window.webContents.send(DesktopIpcChannel.windowCloseRequested);
  });
}
