/*
 * Holds the controller settings for the page: the last snapshot known to be stored plus a queue of
 * changes that aren't stored yet. The store shows the queue applied to that snapshot, so a change
 * is visible before it is saved. Saving runs one at a time, sends the whole queue, drops what was
 * sent and goes on until the queue is empty; a failure leaves the queue as it is and sets a timer.
 * A load has to succeed before changes are accepted.
 */
import {
  type DesktopControllerSettingsSnapshot,
  migrateDesktopControllerSettingsSnapshot,
  pairControllers,
  rememberControllers,
} from "@retrovane/shared/input";
import { createStore, type StoreApi } from "zustand/vanilla";
import type {
  ChangeControllerSettings,
  ControllerSettingsChange,
} from "../controllers/change-controller-settings.ts";
import type { ControllerDeviceDescriptor } from "../controllers/controller-descriptor.ts";

export type SaveStatus = "Saving" | "Saved" | "Save failed - retrying" | "Save failed";

interface ControllerSettingsState {
  /** What was wrong when the settings were to be read. */
  hasLoadFailed: boolean;
  saveStatus: SaveStatus | null;
  /** With the changes that aren't stored yet; null until they were read once. */
  settings: DesktopControllerSettingsSnapshot | null;
}

interface ControllerSettingsDependencies {
  changeControllerSettings: ChangeControllerSettings;
  getConnectedControllers(): readonly ControllerDeviceDescriptor[];
  loadControllerSettings(): Promise<DesktopControllerSettingsSnapshot | null>;
}

/**
 * Retries come on top of the first attempt, so a change is tried up to four times, with 1500 ms
 * after each failure that still has a retry left.
 */
const maximumControllerSettingsSaveRetries = 3;
const controllerSettingsSaveRetryDelayMs = 1500;

/**
 * What the controllers page changes. A change shows at once and is stored by itself, also when the
 * page was left meanwhile. One that can't be stored is kept, and goes with the next.
 */
export class ControllerSettings {
  readonly store: StoreApi<ControllerSettingsState> = createStore(() => ({
    hasLoadFailed: false,
    saveStatus: null,
    settings: null,
  }));
  readonly #dependencies: ControllerSettingsDependencies;
  /**
   * The settings as last read or stored, without the waiting changes. While this is null, changes
   * are ignored.
   */
  #stored: DesktopControllerSettingsSnapshot | null = null;
  /**
   * Oldest first. The array is replaced and never altered in place, which lets a running save hold
   * on to exactly what it sent.
   */
  #changes: readonly ControllerSettingsChange[] = [];
  #newestLoad = 0;
  #isSaving = false;
  #retryCount = 0;
  #retryTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(dependencies: ControllerSettingsDependencies) {
    this.#dependencies = dependencies;
  }

  load = async (): Promise<void> => {
    const load = ++this.#newestLoad;
    this.store.setState({ hasLoadFailed: false });
    try {
      const stored = await this.#dependencies.loadControllerSettings();
      // When loads overlap, only the one started last may set the state; an older answer that
      // comes in late is dropped.
      if (load !== this.#newestLoad) return;
      this.#stored = stored ?? migrateDesktopControllerSettingsSnapshot({});
      this.#show();
      // Changes left over from a failed save outlive a reload and are tried again on top of what
      // was just read.
      if (this.#changes.length > 0) this.#save();
      else this.store.setState({ saveStatus: null });
      this.rememberNewControllers();
    } catch (error) {
      console.error("The controller settings can't be read.", error);
      if (load === this.#newestLoad) this.store.setState({ hasLoadFailed: true });
    }
  };

  /** Pads that were never seen get their places stored, so that they are still known when they are away. */
  rememberNewControllers = (): void => {
    const connected = this.#dependencies.getConnectedControllers();
    const known = pairControllers(
      connected.map(({ id }) => id),
      this.#stored?.knownControllers ?? [],
      ({ id }) => id,
    );
    // Fewer pairs than pads means that some pad is unknown. A change that alters nothing is
    // enough, because every queued change first remembers the connected pads.
    if (known.size < connected.length) this.change((settings) => settings);
  };

  /**
   * The function passed in may run many times, for each display and each save attempt, so it must
   * return new settings without altering its argument or having side effects.
   */
  change = (change: ControllerSettingsChange): void => {
    if (!this.#stored) return;
    const connected = this.#dependencies.getConnectedControllers();
    this.#changes = [
      ...this.#changes,
      (settings) => change(rememberControllers(settings, connected)),
    ];
    this.#show();
    // A new change gets the full number of retries, even if those of an earlier one are used up.
    this.#retryCount = 0;
    this.#save();
  };

  async #save(): Promise<void> {
    clearTimeout(this.#retryTimer);
    // The running loop reads the queue again after each save, so it picks up what was added
    // meanwhile.
    if (this.#isSaving) return;
    this.#isSaving = true;
    this.store.setState({ saveStatus: "Saving" });
    try {
      while (this.#changes.length > 0) {
        const sent = this.#changes;
        this.#stored = await this.#dependencies.changeControllerSettings((settings) =>
          applyChanges(settings, sent),
        );
        // Cuts off only what was sent. With one change sent and two added during the wait, those
        // two remain for the next round.
        this.#changes = this.#changes.slice(sent.length);
        this.#retryCount = 0;
        this.#show();
      }
      this.store.setState({ saveStatus: "Saved" });
    } catch (error) {
      console.error("The controller settings can't be stored.", error);
      this.#retryLater();
    }
    this.#isSaving = false;
  }

  #retryLater(): void {
    const canRetry = this.#retryCount < maximumControllerSettingsSaveRetries;
    this.store.setState({ saveStatus: canRetry ? "Save failed - retrying" : "Save failed" });
    if (!canRetry) return;
    this.#retryCount++;
    this.#retryTimer = setTimeout(() => this.#save(), controllerSettingsSaveRetryDelayMs);
  }

  /**
   * Always computed afresh from the stored settings, so a change that has just been stored isn't
   * applied twice.
   */
  #show(): void {
    const settings = this.#stored && applyChanges(this.#stored, this.#changes);
    this.store.setState({ settings });
  }
}

/**
 * Each change gets the result of the one before, so of the deadzones 0.12, 0.18 and 0.25 the last
 * one stays. Display and saving share this order.
 */
function applyChanges(
  settings: DesktopControllerSettingsSnapshot,
  changes: readonly ControllerSettingsChange[],
): DesktopControllerSettingsSnapshot {
  return changes.reduce((changed, change) => change(changed), settings);
}
