/*
 * Keeps the last firmware snapshot from the back end in a store and sends the requests that may
 * change it. Importing, activating, revealing and removing share one private runner, which drops a
 * request while busyActionId is set and stores the snapshot that comes back, if one does. Failures
 * go to the settings dialog, together with the text to show for them. The BIOS page reads the
 * store to draw its list and to disable its buttons.
 */
import type { DesktopBiosManagerSnapshot } from "@retrovane/shared/bios";
import { createStore, type StoreApi } from "zustand/vanilla";
import { describeFailure } from "../../plain-failures.ts";
import type { DesktopServices } from "../services/desktop-services.ts";
import type { SettingsDialog } from "./settings-dialog.ts";

interface BiosFilesState {
  /** Names the one request that runs, such as "import:" and the requirement's id. */
  busyActionId: string | null;
  /**
   * Null until a request has first returned a snapshot. A failed request leaves the previous one
   * in place.
   */
  snapshot: DesktopBiosManagerSnapshot | null;
}

interface BiosFilesDependencies
  extends Pick<
    DesktopServices,
    | "getBiosManagerSnapshot"
    | "importBiosFile"
    | "removeBiosFile"
    | "revealBiosFile"
    | "setActiveBiosFile"
  > {
  dialog: Pick<SettingsDialog, "load" | "save">;
}

/** The firmware files that consoles need, as the back end keeps them. */
export class BiosFiles {
  readonly store: StoreApi<BiosFilesState> = createStore(() => ({
    busyActionId: null,
    snapshot: null,
  }));
  readonly #dependencies: BiosFilesDependencies;

  constructor(dependencies: BiosFilesDependencies) {
    this.#dependencies = dependencies;
  }

  load = async (): Promise<void> => {
    const { dialog, getBiosManagerSnapshot } = this.#dependencies;
    this.store.setState({ busyActionId: "load" });
    await dialog.load(
      async () => this.store.setState({ snapshot: await getBiosManagerSnapshot() }),
      "BIOS settings could not be loaded.",
    );
    // Reached after a failure too, as long as dialog.load settles without rejecting. If it
    // rejected, the buttons would stay disabled.
    this.store.setState({ busyActionId: null });
  };

  importFile = (requirementId: string): Promise<void> =>
    this.#run(
      `import:${requirementId}`,
      () => this.#dependencies.importBiosFile(requirementId),
      (error) => `BIOS file could not be imported. ${describeFailure(error)}`,
    );

  activate = (recordId: string): Promise<void> =>
    this.#run(
      `active:${recordId}`,
      () => this.#dependencies.setActiveBiosFile(recordId),
      () => "Active BIOS could not be changed.",
    );

  reveal = (recordId: string): Promise<void> =>
    this.#run(
      `reveal:${recordId}`,
      () => this.#dependencies.revealBiosFile(recordId),
      () => "BIOS file could not be revealed.",
    );

  remove = (recordId: string): Promise<void> =>
    this.#run(
      `remove:${recordId}`,
      () => this.#dependencies.removeBiosFile(recordId),
      () => "BIOS file could not be removed.",
    );

  /**
   * The requests share one busy id, so a second one is dropped, not queued: while "import:a" runs,
   * remove("b") returns at once and sends nothing.
   */
  async #run(
    busyActionId: string,
    request: () => Promise<DesktopBiosManagerSnapshot | undefined> | Promise<void>,
    describe: (error: unknown) => string,
  ): Promise<void> {
    // No await stands between this check and the next line, so two clicks in a row can't both
    // pass.
    if (this.store.getState().busyActionId) return;
    this.store.setState({ busyActionId });
    await this.#dependencies.dialog.save(async () => {
      const snapshot = await request();
      // Revealing a file may answer with nothing, and then the list on screen has to stay as it
      // is.
      if (snapshot) this.store.setState({ snapshot });
    }, describe);
    this.store.setState({ busyActionId: null });
  }
}
