/*
 * Holds how the viewer shows a screenshot, in large or not and in which layout, while the
 * selection itself stays in the media browser. Stepping works on the list that the caller passes
 * in and hands the neighbour to that browser.
 */
import type { ScreenshotLibraryEntry } from "@retrovane/shared/emulation";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { MediaBrowser } from "./media-browser.ts";
import type { ScreenshotCreatorLayout } from "./screenshot-creator/creator-layout.ts";

interface ScreenshotViewerState {
  isLarge: boolean;
  layout: ScreenshotCreatorLayout;
}

/** Shows one screenshot after the other, also in large. */
export class ScreenshotViewer {
  readonly store: StoreApi<ScreenshotViewerState> = createStore(() => ({
    isLarge: false,
    layout: "image",
  }));
  readonly #browser: MediaBrowser<ScreenshotLibraryEntry>;

  constructor(browser: MediaBrowser<ScreenshotLibraryEntry>) {
    this.#browser = browser;
  }

  setLarge = (isLarge: boolean): void => this.store.setState({ isLarge });

  setLayout = (layout: ScreenshotCreatorLayout): void => this.store.setState({ layout });

  /** After the last one comes the first. */
  step(
    visible: readonly ScreenshotLibraryEntry[],
    selected: ScreenshotLibraryEntry | undefined,
    direction: -1 | 1,
  ): void {
    // Of three entries, forward from the last gives 3 % 3 = 0, the first; back from the first
    // gives -1 % 3 = -1, which `at` reads as the last. An empty list gives NaN, for which `at`
    // finds nothing, so the selection stays.
    const index = selected ? visible.indexOf(selected) : 0;
    const next = visible.at((index + direction) % visible.length);
    if (next) this.#browser.select(next);
  }
}
