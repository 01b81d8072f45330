/*
 * Shows changes to players' controllers and to the sticks at once, while they are still being
 * stored. A change first goes into the store and then to changeControllerSettings, and
 * readSettings lays everything pending over the settings read last. Assignments are saved one by
 * one, whereas stick changes are merged and share a save. A pending change is dropped when its
 * save has ended, also after a failure, so by then getControllerSettings must already give what
 * was stored.
 */
import {
  assignBackupToPlayerSlot,
  assignControllerToPlayerSlot,
  type ControllerAdvancedInputSettings,
  type ControllerDeviceId,
  type DesktopControllerSettingsSnapshot,
  rememberControllers,
} from "@retrovane/shared/input";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { DesktopToast, ShowToast } from "../toasts/toast-queue.ts";
import type {
  ChangeControllerSettings,
  ControllerSettingsChange,
} from "./change-controller-settings.ts";
import type { ControllerDeviceDescriptor } from "./controller-descriptor.ts";
import { createFallbackControllerSettingsSnapshot } from "./controller-input-profile.ts";

type AdvancedChanges = Partial<ControllerAdvancedInputSettings>;
type Texts = Pick<DesktopToast, "message" | "title">;

/** Everything that isn't stored yet. */
interface ControllerAssignmentsState {
  /**
   * Merged field by field: the last value set for a field counts.
   */
  advancedChanges: AdvancedChanges;
  /**
   * Kept as functions, in the order of the calls, so that they can be applied to whatever settings
   * were read last.
   */
  assignments: readonly ControllerSettingsChange[];
}

export interface ControllerAssignmentsDependencies {
  changeControllerSettings: ChangeControllerSettings;
  getConnectedControllers(): readonly ControllerDeviceDescriptor[];
  /** As they were read last. */
  getControllerSettings(): DesktopControllerSettingsSnapshot | null;
  showToast: ShowToast;
}

/** Who plays with what, and how the sticks feel: changed while a game runs, and kept. */
export class ControllerAssignments {
  readonly store: StoreApi<ControllerAssignmentsState> = createStore(() => ({
    advancedChanges: {},
    assignments: [],
  }));
  readonly #dependencies: ControllerAssignmentsDependencies;
  /**
   * The save under way, or the last one that ended; awaiting that one costs no time.
   */
  #runningAdvancedSave: Promise<unknown> | undefined;
  /**
   * The save that hasn't read its changes yet. While it is set, further changes join it.
   */
  #nextAdvancedSave: Promise<void> | undefined;

  constructor(dependencies: ControllerAssignmentsDependencies) {
    this.#dependencies = dependencies;
  }

  /** The settings as they are with all changes. */
  readSettings(): DesktopControllerSettingsSnapshot {
    const { advancedChanges, assignments } = this.store.getState();
    const stored =
      this.#dependencies.getControllerSettings() ?? createFallbackControllerSettingsSnapshot();
    // For a moment the settings read last may already hold a change that is still in this list, so
    // a change has to bear being applied twice.
    const settings = assignments.reduce((changed, change) => change(changed), stored);
    return { ...settings, advanced: { ...settings.advanced, ...advancedChanges } };
  }

  /** A player who has the controller already keeps it for good, and is told nothing. */
  assignPlayerController = (playerIndex: number, controllerId: ControllerDeviceId) => {
    // Used for the check below as well as for the change, so both start from the same slots. The
    // pads are asked for at each call, so a save that waited its turn counts those connected by
    // then.
    const remember = (settings: DesktopControllerSettingsSnapshot) =>
      rememberControllers(settings, this.#dependencies.getConnectedControllers());
    // This has to be asked before #assign adds the change: afterwards readSettings would show the
    // controller as the player's own, and no assignment would count as new.
    const isNew = !remember(this.readSettings()).playerAssignments.some(
      (slot) => slot.playerIndex === playerIndex && slot.primaryControllerId === controllerId,
    );
    return this.#assign(
      (settings) => assignControllerToPlayerSlot(remember(settings), controllerId, playerIndex),
      isNew && { message: `Player ${playerIndex + 1} input updated.`, title: "Controller updated" },
      {
        message: "Controller assignment could not be saved.",
        title: "Controller update failed",
      },
    );
  };

  /**
   * When disabled, null is passed in place of a player, so playerIndex has no effect then.
   */
  assignKeyboardBackup = (playerIndex: number, enabled: boolean) =>
    this.#assign(
      (settings) => assignBackupToPlayerSlot(settings, "keyboard", enabled ? playerIndex : null),
      {
        message: enabled
          ? `Keyboard backup moved to Player ${playerIndex + 1}.`
          : "Keyboard backup cleared.",
        title: "Keyboard backup updated",
      },
      { message: "Keyboard backup could not be saved.", title: "Keyboard update failed" },
    );

  /** Changes made while another is stored are stored together after it. */
  setControllerAdvancedSettings = (changes: AdvancedChanges): Promise<void> => {
    // Comes before the save is asked for, so that the sticks' new feel is shown at once and the
    // waiting save finds it.
    this.store.setState(({ advancedChanges }) => ({
      advancedChanges: { ...advancedChanges, ...changes },
    }));
    // Callers that come while a save waits get its promise, which resolves once their changes were
    // tried too.
    this.#nextAdvancedSave ??= this.#saveAdvancedChanges();
    return this.#nextAdvancedSave;
  };

  async #saveAdvancedChanges(): Promise<void> {
    // Even with no save running, this await puts the rest off until the current turn's code is
    // done. Values of 0.9 and 0.7 set in one turn thus end up as a single save of 0.7.
    await this.#runningAdvancedSave;
    // Cleared in the same step in which the changes are read: a change made from now on isn't in
    // this save and has to start another.
    this.#nextAdvancedSave = undefined;
    const { advancedChanges } = this.store.getState();
    this.#runningAdvancedSave = this.#change(
      (settings) => ({ ...settings, advanced: { ...settings.advanced, ...advancedChanges } }),
      { message: "Controller feel could not be saved.", title: "Controller update failed" },
    );
    await this.#runningAdvancedSave;
    // If another save waits, it still needs the changes, as it reads them all from the store.
    // Values whose save has just failed are then tried again with it.
    if (!this.#nextAdvancedSave) this.store.setState({ advancedChanges: {} });
  }

  async #assign(
    change: ControllerSettingsChange,
    success: Texts | false,
    failure: Texts,
  ): Promise<void> {
    this.store.setState(({ assignments }) => ({ assignments: [...assignments, change] }));
    const isDone = await this.#change(change, failure);
    // Filters the list as it is now, since others may have joined during the save, and finds the
    // change by its identity. This happens after a failure too, which takes the change back.
    this.store.setState(({ assignments }) => ({
      assignments: assignments.filter((other) => other !== change),
    }));
    if (isDone && success) this.#dependencies.showToast({ ...success, tone: "success" });
  }

  /**
   * Never rejects because of a failed save: the user is told here and the result is false. That
   * lets #saveAdvancedChanges await an earlier save without catching its error.
   */
  async #change(change: ControllerSettingsChange, failure: Texts): Promise<boolean> {
    try {
      await this.#dependencies.changeControllerSettings(change);
      return true;
    } catch (error) {
      console.error(failure.message, error);
      this.#dependencies.showToast({ ...failure, tone: "danger" });
      return false;
    }
  }
}
