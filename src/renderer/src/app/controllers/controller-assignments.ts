import {
  assignControllerToPlayerSlot,
  assignKeyboardBackupToPlayerSlot,
  type ControllerAdvancedInputSettings,
  type ControllerDeviceId,
  type DesktopControllerSettingsSnapshot,
} from "@retrovane/shared/input";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { DesktopServices } from "../services/desktop-services.ts";
import type { DesktopToast, ShowToast } from "../toasts/toast-queue.ts";
import type { ControllerDeviceDescriptor } from "./controller-descriptor.ts";
import { createFallbackControllerSettingsSnapshot } from "./controller-input-profile.ts";
import { assignPadsInPlay } from "./pads-in-play.ts";

type ControllerSettings = DesktopControllerSettingsSnapshot;
type AdvancedChanges = Partial<ControllerAdvancedInputSettings>;

export interface ControllerAssignmentsDependencies
  extends Pick<DesktopServices, "loadControllerSettings" | "saveControllerSettings"> {
  getConnectedControllers(): readonly ControllerDeviceDescriptor[];
  refreshControllerState(): Promise<void>;
  refreshInputMappingProfile(): Promise<void>;
  showToast: ShowToast;
}

/** Who plays with what, and how the sticks feel: changed while a game runs, and kept. */
export class ControllerAssignments {
  /** How the sticks are to feel, as far as that isn't stored yet. */
  readonly store: StoreApi<{ advancedChanges: AdvancedChanges }> = createStore(() => ({
    advancedChanges: {},
  }));
  readonly #dependencies: ControllerAssignmentsDependencies;
  #lastChange: Promise<unknown> = Promise.resolve();
  #nextAdvancedSave: Promise<void> | undefined;

  constructor(dependencies: ControllerAssignmentsDependencies) {
    this.#dependencies = dependencies;
  }

  assignPlayerController = (playerIndex: number, controllerId: ControllerDeviceId) =>
    this.#attempt("Controller update failed", "Controller assignment could not be saved.", {
      change: (settings) => {
        const inPlay = assignPadsInPlay(settings, this.#dependencies.getConnectedControllers());
        return assignControllerToPlayerSlot(inPlay, controllerId, playerIndex);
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
        assignKeyboardBackupToPlayerSlot(settings, enabled ? playerIndex : null),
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
    await this.#lastChange;
    this.#nextAdvancedSave = undefined;
    const { advancedChanges } = this.store.getState();
    await this.#attempt("Controller update failed", "Controller feel could not be saved.", {
      change: (settings) => ({
        ...settings,
        advanced: { ...settings.advanced, ...advancedChanges },
      }),
    });
    if (!this.#nextAdvancedSave) this.store.setState({ advancedChanges: {} });
  }

  async #attempt(
    failureTitle: string,
    failureMessage: string,
    {
      change,
      toast,
    }: { change: (settings: ControllerSettings) => ControllerSettings; toast?: DesktopToast },
  ): Promise<void> {
    const { showToast } = this.#dependencies;
    try {
      await this.#changeInTurn(change);
      if (toast) showToast(toast);
    } catch (error) {
      console.error(failureMessage, error);
      showToast({ message: failureMessage, title: failureTitle, tone: "danger" });
    }
  }

  /** The record is stored whole: each change starts from what the one before has left. */
  #changeInTurn(change: (settings: ControllerSettings) => ControllerSettings): Promise<void> {
    const {
      loadControllerSettings,
      refreshControllerState,
      refreshInputMappingProfile,
      saveControllerSettings,
    } = this.#dependencies;
    const changing = this.#lastChange.then(async () => {
      const settings = await loadControllerSettings();
      await saveControllerSettings(change(settings ?? createFallbackControllerSettingsSnapshot()));
      await refreshInputMappingProfile();
      await refreshControllerState();
    });
    this.#lastChange = changing.catch(() => {});
    return changing;
  }
}
