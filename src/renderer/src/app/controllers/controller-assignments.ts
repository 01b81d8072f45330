import {
  assignBackupToPlayerSlot,
  assignControllerToPlayerSlot,
  type ControllerAdvancedInputSettings,
  type ControllerDeviceId,
  rememberControllers,
} from "@retrovane/shared/input";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { DesktopToast, ShowToast } from "../toasts/toast-queue.ts";
import type {
  ChangeControllerSettings,
  ControllerSettingsChange,
} from "./change-controller-settings.ts";
import type { ControllerDeviceDescriptor } from "./controller-descriptor.ts";

type AdvancedChanges = Partial<ControllerAdvancedInputSettings>;

export interface ControllerAssignmentsDependencies {
  changeControllerSettings: ChangeControllerSettings;
  getConnectedControllers(): readonly ControllerDeviceDescriptor[];
  showToast: ShowToast;
}

/** Who plays with what, and how the sticks feel: changed while a game runs, and kept. */
export class ControllerAssignments {
  /** How the sticks are to feel, as far as that isn't stored yet. */
  readonly store: StoreApi<{ advancedChanges: AdvancedChanges }> = createStore(() => ({
    advancedChanges: {},
  }));
  readonly #dependencies: ControllerAssignmentsDependencies;
  #runningAdvancedSave: Promise<void> | undefined;
  #nextAdvancedSave: Promise<void> | undefined;

  constructor(dependencies: ControllerAssignmentsDependencies) {
    this.#dependencies = dependencies;
  }

  assignPlayerController = (playerIndex: number, controllerId: ControllerDeviceId) =>
    this.#attempt("Controller update failed", "Controller assignment could not be saved.", {
      change: (settings) => {
        const remembered = rememberControllers(
          settings,
          this.#dependencies.getConnectedControllers(),
        );
        return assignControllerToPlayerSlot(remembered, controllerId, playerIndex);
      },
      toast: {
        message: `Player ${playerIndex + 1} input updated.`,
        title: "Controller updated",
        tone: "success",
      },
    });

  assignKeyboardBackup = (playerIndex: number, enabled: boolean) =>
    this.#attempt("Keyboard update failed", "Keyboard backup could not be saved.", {
      change: (settings) =>
        assignBackupToPlayerSlot(settings, "keyboard", enabled ? playerIndex : null),
      toast: {
        message: enabled
          ? `Keyboard backup moved to Player ${playerIndex + 1}.`
          : "Keyboard backup cleared.",
        title: "Keyboard backup updated",
        tone: "success",
      },
    });

  /** Changes made while another is stored are stored together after it. */
  setControllerAdvancedSettings = (changes: AdvancedChanges): Promise<void> => {
    this.store.setState(({ advancedChanges }) => ({
      advancedChanges: { ...advancedChanges, ...changes },
    }));
    this.#nextAdvancedSave ??= this.#saveAdvancedChanges();
    return this.#nextAdvancedSave;
  };

  async #saveAdvancedChanges(): Promise<void> {
    await this.#runningAdvancedSave;
    this.#nextAdvancedSave = undefined;
    const { advancedChanges } = this.store.getState();
    this.#runningAdvancedSave = this.#attempt(
      "Controller update failed",
      "Controller feel could not be saved.",
      {
        change: (settings) => ({
          ...settings,
          advanced: { ...settings.advanced, ...advancedChanges },
        }),
      },
    );
    await this.#runningAdvancedSave;
    if (!this.#nextAdvancedSave) this.store.setState({ advancedChanges: {} });
  }

  async #attempt(
    failureTitle: string,
    failureMessage: string,
    { change, toast }: { change: ControllerSettingsChange; toast?: DesktopToast },
  ): Promise<void> {
    const { changeControllerSettings, showToast } = this.#dependencies;
    try {
      await changeControllerSettings(change);
      if (toast) showToast(toast);
    } catch (error) {
      console.error(failureMessage, error);
      showToast({ message: failureMessage, title: failureTitle, tone: "danger" });
    }
  }
}
