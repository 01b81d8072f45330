/*
 * Runs the choice of a folder as a save of the settings dialog, so that a failure is reported
 * there, and publishes whether a choice is under way.
 */
import { createStore, type StoreApi } from "zustand/vanilla";
import type { DesktopServices } from "../services/desktop-services.ts";
import type { SettingsDialog } from "./settings-dialog.ts";

interface WatchFoldersDependencies extends Pick<DesktopServices, "addWatchFolder"> {
  refreshDesktopHomeModel(): Promise<void>;
  save: SettingsDialog["save"];
}

/** Lets the user choose folders whose games join the library by themselves. */
export class WatchFolders {
  readonly store: StoreApi<{ isChoosing: boolean }> = createStore(() => ({ isChoosing: false }));
  readonly #dependencies: WatchFoldersDependencies;

  constructor(dependencies: WatchFoldersDependencies) {
    this.#dependencies = dependencies;
  }

  choose = async (): Promise<void> => {
    // A second call while the first is pending does nothing, so the service isn't asked twice at
    // once.
    if (this.store.getState().isChoosing) return;
    const { addWatchFolder, refreshDesktopHomeModel, save } = this.#dependencies;
    this.store.setState({ isChoosing: true });
    await save(
      async () => {
        await addWatchFolder();
        // Comes after the folder is added; a failure here is reported with the same message.
        await refreshDesktopHomeModel();
      },
      () => "Watch folder could not be selected.",
    );
    // Reached after a failure too, because `save` resolves to false instead of rejecting.
    this.store.setState({ isChoosing: false });
  };
}
