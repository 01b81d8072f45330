/*
 * Keeps which dialog the application has opened by itself and remembers in the page's storage that
 * the welcome was seen. queueInitialModal opens it at most once per instance, and each way out
 * goes through dismissFirstRunModal, which writes the mark and clears the store.
 */
import { createStore, type StoreApi } from "zustand/vanilla";
import type { PageStorage } from "../services/page-storage.ts";

/** A dialog of the application's own accord; one shows at a time. */
export type DesktopModalId = "firstRun";

interface DesktopModalsDependencies {
  addImportedSources(): Promise<void>;
  addWatchFolder(): Promise<void>;
  storage: PageStorage;
}

export const firstRunModalSeenStorageKey = "retrovane.desktop.firstRunModalSeen";

export class DesktopModals {
  readonly store: StoreApi<{ activeModalId: DesktopModalId | undefined }> = createStore(() => ({
    activeModalId: undefined,
  }));
  readonly #dependencies: DesktopModalsDependencies;
  #isInitialModalQueued = false;

  constructor(dependencies: DesktopModalsDependencies) {
    this.#dependencies = dependencies;
  }

  /** Welcomes who has never been here; counts once. */
  queueInitialModal(): void {
    if (this.#isInitialModalQueued) return;
    this.#isInitialModalQueued = true;
    // Only the exact text "true" counts as seen; a missing entry or another value shows the
    // welcome.
    const isSeen = this.#dependencies.storage.getItem(firstRunModalSeenStorageKey) === "true";
    if (!isSeen) this.store.setState({ activeModalId: "firstRun" });
  }

  dismissFirstRunModal = (): void => {
    this.#dependencies.storage.setItem(firstRunModalSeenStorageKey, "true");
    this.store.setState({ activeModalId: undefined });
  };

  firstRunAddGames = (): Promise<void> => {
    // Dismissed before the import starts, so the welcome is gone while the import is under way and
    // counts as seen even if the import fails.
    this.dismissFirstRunModal();
    return this.#dependencies.addImportedSources();
  };

  chooseFirstRunWatchFolder = (): Promise<void> => {
    this.dismissFirstRunModal();
    return this.#dependencies.addWatchFolder();
  };
}
