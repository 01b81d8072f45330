import { setTimeout as delay } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import type { BrowserProcess } from "../browser/browser-process.ts";
import type { WindowChange } from "../protocol/bridge-messages.ts";

export type WindowState = "normal" | "minimized" | "maximized" | "fullscreen";

const enterEvents = {
  normal: null,
  minimized: "minimize",
  maximized: "maximize",
  fullscreen: "enter-full-screen",
};
const leaveEvents = {
  normal: null,
  minimized: "restore",
  maximized: "unmaximize",
  fullscreen: "leave-full-screen",
};

const settlingMs = 200;
const mostSteps = 5;

/** Brings the window into the state that the back end wants, and follows what the user makes of it. */
export class WindowPlacement {
  state: WindowState = "normal";
  /** What the window goes back to from full screen. */
  restingState: "normal" | "maximized" = "normal";
  /** What it goes back to when it is no longer minimized. */
  shownState: WindowState = "normal";
  readonly #minimum: { width: number; height: number };
  readonly #emit: (event: string) => void;
  #browser: BrowserProcess | null = null;
  #isOpening = false;
  #settling: NodeJS.Timeout | undefined;
  #changes: Promise<void> = Promise.resolve();

  constructor(minimum: { width: number; height: number }, emit: (event: string) => void) {
    this.#minimum = minimum;
    this.#emit = emit;
  }

  /** Wishes from before the window opened are met now. */
  take(browser: BrowserProcess): void {
    this.#browser = browser;
    this.#isOpening = this.state !== "normal";
    if (this.#isOpening) this.#pursue(this.state);
  }

  change(state: WindowState): void {
    if (state === this.state) return;
    this.#note(state);
    this.#pursue(state);
  }

  /** The page sees a change before the window manager is done with it, so it is looked at twice. */
  async follow(change: WindowChange): Promise<void> {
    clearTimeout(this.#settling);
    this.#settling = setTimeout(() => this.#settle(change).catch(() => {}), settlingMs);
    await this.#readBounds();
  }

  #pursue(state: WindowState): void {
    this.#changes = this.#changes.then(() => this.#bringTo(state)).catch(() => {});
  }

  /** Step by step: the window manager takes its time, and may undo what comes too soon. */
  async #bringTo(state: WindowState): Promise<void> {
    for (let step = 0; step < mostSteps && state === this.state && this.#browser; step++) {
      const { windowState = "normal" } = (await this.#browser.readWindow()).bounds;
      if (windowState === state) return;
      // From these the browser goes to another state only by way of the normal one.
      const isDetour = windowState === "minimized" || windowState === "fullscreen";
      await this.#browser.placeWindow({ windowState: isDetour ? "normal" : state });
      await delay(settlingMs);
    }
  }

  async #readBounds(): Promise<Protocol.Browser.Bounds> {
    const changes = this.#changes;
    await changes;
    const { bounds } = (await this.#browser?.readWindow()) ?? {};
    // What was read in the middle of a change must not pass for the user's wish.
    if (changes !== this.#changes) return this.#readBounds();
    if (bounds?.windowState && !this.#isOpening) this.#noteSeen(bounds.windowState);
    return bounds ?? {};
  }

  async #settle({ availableWidth, availableHeight }: WindowChange): Promise<void> {
    // A window manager that is still placing a new window may undo the state in which it opened.
    if (this.#isOpening) this.#pursue(this.state);
    this.#isOpening = false;
    const { windowState, width = 0, height = 0 } = await this.#readBounds();
    const minimumWidth = Math.min(this.#minimum.width, availableWidth);
    const minimumHeight = Math.min(this.#minimum.height, availableHeight);
    if (windowState !== "normal" || (width >= minimumWidth && height >= minimumHeight)) return;
    await this.#browser?.placeWindow({
      width: Math.max(width, minimumWidth),
      height: Math.max(height, minimumHeight),
    });
  }

  #noteSeen(state: WindowState): void {
    // The browser had to take the window out of full screen to minimize it.
    const isShownAgain = this.state === "minimized" && state !== "minimized";
    if (isShownAgain && this.shownState === "fullscreen") this.change("fullscreen");
    else this.#note(state);
  }

  #note(state: WindowState): void {
    const previous = this.state;
    if (state === previous) return;
    this.state = state;
    if (state === "normal" || state === "maximized") this.restingState = state;
    if (state !== "minimized") this.shownState = state;
    const events = [
      state === "minimized" ? null : leaveEvents[previous],
      previous === "minimized" ? null : enterEvents[state],
    ];
    for (const event of events) if (event) this.#emit(event);
  }
}
