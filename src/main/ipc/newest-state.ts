import {
  DesktopIpcChannel,
  type DesktopIpcEventArguments,
  type DesktopIpcEventKey,
} from "@retrovane/shared/ipc";
import { BrowserWindow } from "electron";

const shortestIntervalMs = 16;

/** Only the Chromium shell tells how many bytes the page hasn't taken yet. */
type Page = BrowserWindow["webContents"] & { bufferedAmount?: number };

/** Tells every window of a state that may change faster than a page takes it: only the newest waits. */
export class NewestState<Key extends DesktopIpcEventKey> {
  private newest?: DesktopIpcEventArguments<Key>;
  private readonly restingWindows = new Set<BrowserWindow>();

  constructor(
    private readonly event: Key,
    /** What later states no longer say doesn't wait. */
    private readonly hasNews: (
      state: DesktopIpcEventArguments<Key>,
      before: DesktopIpcEventArguments<Key> | undefined,
    ) => boolean,
  ) {}

  tell(...state: DesktopIpcEventArguments<Key>): void {
    const hasNews = this.hasNews(state, this.newest);
    this.newest = state;
    for (const window of BrowserWindow.getAllWindows()) {
      if (hasNews) window.webContents.send(DesktopIpcChannel[this.event], ...state);
      else if (!this.restingWindows.has(window)) this.send(window, state);
    }
  }

  private send(window: BrowserWindow, state: DesktopIpcEventArguments<Key>): void {
    const page: Page = window.webContents;
    const isBehind = (page.bufferedAmount ?? 0) > 0;
    if (!isBehind) page.send(DesktopIpcChannel[this.event], ...state);
    this.restingWindows.add(window);
    setTimeout(() => {
      this.restingWindows.delete(window);
      const { newest } = this;
      if (newest && (isBehind || newest !== state) && !window.isDestroyed()) {
        this.send(window, newest);
      }
    }, shortestIntervalMs).unref();
  }
}
