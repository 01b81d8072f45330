/*
 * Carries out the player's actions on screenshots through the desktop services and reports how
 * each went as a toast. The actions go through one private helper that hands the toast function, a
 * failure title and the action to `attempt`; the action's return value is the success message. The
 * listing is a separate object with its own store, and is refreshed here after a capture or a
 * deletion. The store of this class holds just the flag that blocks a second capture.
 */
import type { ScreenshotExportVariant, ScreenshotLibraryEntry } from "@retrovane/shared/emulation";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { DesktopServices } from "../services/desktop-services.ts";
import { attempt } from "../toasts/attempt.ts";
import type { ShowToast } from "../toasts/toast-queue.ts";
import { LibraryListing } from "./library-listing.ts";

export interface ScreenshotLibraryDependencies
  extends Pick<
    DesktopServices,
    | "captureEmulatorScreenshot"
    | "deleteScreenshot"
    | "exportScreenshot"
    | "listScreenshots"
    | "openScreenshotsFolder"
    | "revealScreenshotInFolder"
  > {
  showToast: ShowToast;
}

/** The shortest time from one capture to the next. */
const screenshotCaptureCooldownMs = 1200;

/** Takes pictures of the running game, and keeps the library of those that there are. */
export class ScreenshotLibrary {
  readonly listing: LibraryListing<ScreenshotLibraryEntry>;
  readonly store: StoreApi<{ capturePending: boolean }> = createStore(() => ({
    capturePending: false,
  }));
  readonly #dependencies: ScreenshotLibraryDependencies;

  constructor(dependencies: ScreenshotLibraryDependencies) {
    this.#dependencies = dependencies;
    this.listing = new LibraryListing(
      () => dependencies.listScreenshots(null),
      "Screenshots failed to load",
      dependencies.showToast,
    );
  }

  /**
   * The flag falls when both the capture and the cooldown are over, whichever takes longer. A
   * capture of 300 ms blocks the next one for 1200 ms, one of 2000 ms for 2000 ms. Calls in
   * between return without a message.
   */
  captureScreenshot = async (sessionId: string): Promise<void> => {
    if (this.store.getState().capturePending) return;
    this.store.setState({ capturePending: true });
    // Started before the capture, so that the time the capture takes counts towards the cooldown.
    const cooldown = new Promise((resolve) => setTimeout(resolve, screenshotCaptureCooldownMs));
    await this.#attempt("Screenshot failed", async () => {
      await this.#dependencies.captureEmulatorScreenshot(sessionId);
      // A listing that isn't open is left alone, which spares a reload that nobody would see.
      if (this.listing.store.getState().open) await this.listing.refreshLibrary();
      return {
        message: "The current frame was saved to the managed screenshots folder.",
        title: "Screenshot captured",
      };
    });
    // Not awaited: the caller gets control back after the capture, while the flag may still be set
    // for the rest of the cooldown.
    cooldown.then(() => this.store.setState({ capturePending: false }));
  };

  /**
   * Goes past the listing and the toasts: the caller gets the entries themselves and has to deal
   * with a rejection.
   */
  listGameScreenshots = (gameId: string): Promise<ScreenshotLibraryEntry[]> =>
    this.#dependencies.listScreenshots({ gameId });

  deleteScreenshot = ({ gameId, id }: ScreenshotLibraryEntry) =>
    this.#attempt("Delete screenshot failed", async () => {
      await this.#dependencies.deleteScreenshot(gameId, id);
      await this.listing.refreshLibrary();
      return {
        message: "The screenshot was removed from the managed library.",
        title: "Screenshot deleted",
      };
    });

  revealScreenshot = ({ gameId, id }: ScreenshotLibraryEntry) =>
    this.#attempt("Could not show screenshot", () =>
      this.#dependencies.revealScreenshotInFolder(gameId, id),
    );

  /**
   * With the defaults the stored picture is exported. Another variant is passed on together with
   * the PNG bytes that the caller has rendered for it.
   */
  exportScreenshot = (
    { gameId, id }: ScreenshotLibraryEntry,
    gameTitle: string | null,
    exportVariant: ScreenshotExportVariant = "original",
    renderedPngBytes: Uint8Array | null = null,
  ) =>
    this.#attempt("Export screenshot failed", async () => {
      const { filePath } = await this.#dependencies.exportScreenshot({
        exportVariant,
        gameId,
        gameTitle,
        renderedPngBytes,
        screenshotId: id,
      });
      // No path means that no file was written, so there is no success to announce.
      if (filePath === null) return;
      return exportVariant === "original"
        ? {
            message: "The screenshot was copied to the selected location.",
            title: "Screenshot exported",
          }
        : {
            message: "The creator-ready screenshot was saved to the selected location.",
            title: "Creator image exported",
          };
    });

  openStorageFolder = () =>
    this.#attempt("Could not open screenshots folder", this.#dependencies.openScreenshotsFolder);

  #attempt(failureTitle: string, action: Parameters<typeof attempt>[2]): Promise<boolean> {
    return attempt(this.#dependencies.showToast, failureTitle, action);
  }
}
