/*
 * Carries out what the user asks of the running game's save states, and keeps the slot list and a
 * pending overwrite question in a store. The user's saves, loads, deletions and copies run through
 * #attempt, which takes the active session, refuses cores without save states and reports failures
 * as toasts. Writes go through the coordinator, so that a load, deletion or copy can first wait
 * for a write of the same slot. A finished save or load also lifts the autosave protection that
 * canAutosave reads before the game is left.
 */
import {
  autosaveSaveStateSlotId,
  quickSaveStateSlotId,
  type RunnerActiveSession,
  type SaveDataMode,
  type SaveStateSlot,
  type SaveStateSlotId,
} from "@retrovane/shared/emulation";
import { type DesktopAppSettingsSnapshot, shouldAutosaveOnExit } from "@retrovane/shared/settings";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { DesktopServices } from "../services/desktop-services.ts";
import { attempt } from "../toasts/attempt.ts";
import type { ShowToast } from "../toasts/toast-queue.ts";
import {
  areSaveStatesAvailableForSession,
  resolveSaveStateAvailabilityForSession,
} from "./save-state-availability.ts";
import { SaveStateWriteCoordinator } from "./save-state-writes.ts";

export interface SaveStatesState {
  /**
   * As last read for the active session; empty after a session change until the slots are listed
   * again.
   */
  saveStateSlots: readonly SaveStateSlot[];
  /** The used slot that the user is asked about before it is written over. */
  pendingOverwriteSlotId: SaveStateSlotId | undefined;
}

export interface SaveStatesDependencies
  extends Pick<
    DesktopServices,
    | "copySaveStateSlotToLibrary"
    | "deleteSaveState"
    | "listSaveStates"
    | "loadEmulatorState"
    | "pauseEmulatorSession"
    | "saveEmulatorState"
  > {
  getActiveSession(): RunnerActiveSession | undefined;
  loadAppSettings(): Promise<DesktopAppSettingsSnapshot>;
  /** Gives what opens the panel, once its slots are read. */
  prepareSaveStatesPanel(): () => void;
  showToast: ShowToast;
}

/** Saves and loads the running game's states. */
export class SaveStates {
  /**
   * initialState is declared further down, which works because a field is set when an instance is
   * made, not when the class is read.
   */
  readonly store: StoreApi<SaveStatesState> = createStore(() => initialState);
  readonly #dependencies: SaveStatesDependencies;
  readonly #writes = new SaveStateWriteCoordinator();
  /** The game whose clean start must not take the place of the autosave from its last session. */
  #gameIdWithProtectedAutosave: string | undefined;

  constructor(dependencies: SaveStatesDependencies) {
    this.#dependencies = dependencies;
  }

  /** Forgets what belongs to the session before. */
  resetForSessionChange(): void {
    // Names both fields of the state, so the slot list and an open question go together. The
    // protected game id isn't part of the store and stays.
    this.store.setState(initialState);
  }

  /**
   * Undefined lifts the protection, as #write and #load do once they have succeeded.
   */
  protectAutosaveOf(gameId: string | undefined): void {
    this.#gameIdWithProtectedAutosave = gameId;
  }

  /**
   * Availability is judged by the active session, but the state is written for the id that was
   * passed in. The slot list isn't read anew here, unlike in #saveSlot.
   */
  saveState = (sessionId: string, slotId: SaveStateSlotId) =>
    this.#attempt("Save state failed", () => this.#write(sessionId, slotId));

  loadState = (sessionId: string, slotId: SaveStateSlotId) =>
    this.#attempt("Load state failed", () => this.#load(sessionId, slotId));

  requestSaveStateSlot = async (slotId: SaveStateSlotId): Promise<void> => {
    const { saveStateSlots } = this.store.getState();
    // Whether a slot is used is judged by the list in the store. A used one is only noted here,
    // and nothing is written until confirmOverwriteSaveStateSlot runs.
    if (saveStateSlots.some((slot) => slot.slotId === slotId && slot.exists)) {
      this.store.setState({ pendingOverwriteSlotId: slotId });
    } else {
      await this.#saveSlot(slotId);
    }
  };

  confirmOverwriteSaveStateSlot = async (): Promise<void> => {
    const { pendingOverwriteSlotId } = this.store.getState();
    if (!pendingOverwriteSlotId) return;
    // The question is withdrawn before the save starts, so a second confirmation finds nothing
    // pending and doesn't write again.
    this.cancelOverwriteSaveStateSlot();
    await this.#saveSlot(pendingOverwriteSlotId);
  };

  cancelOverwriteSaveStateSlot = (): void => {
    this.store.setState({ pendingOverwriteSlotId: undefined });
  };

  loadStateSlot = (slotId: SaveStateSlotId) =>
    this.#attempt("Load state failed", (session) => this.#load(session.sessionId, slotId));

  deleteStateSlot = (slotId: SaveStateSlotId) =>
    this.#attempt("Delete state failed", async (session) => {
      const { coreId, gameId, sessionId } = session;
      // A write that is still running could bring the slot back after its deletion. If that write
      // fails, the wait throws and nothing is deleted.
      await this.#writes.waitFor(sessionId, slotId);
      const mode = saveDataModeOf(session);
      const slots = await this.#dependencies.deleteSaveState(gameId, slotId, coreId, mode);
      // The deletion answers with the slots that are left, so they needn't be listed again.
      this.#show(session, slots);
    });

  copyStateSlotToLibrary = (slotId: SaveStateSlotId) =>
    this.#attempt("Copy state failed", async (session) => {
      const saveDataMode = saveDataModeOf(session);
      const { copySaveStateSlotToLibrary, showToast } = this.#dependencies;
      await this.#writes.waitFor(session.sessionId, slotId);
      // In single player only the mode is passed, since spreading false adds nothing. In netplay
      // "slot-2" also gets the tag and the title "Multiplayer Slot 2".
      const { title } = await copySaveStateSlotToLibrary(session.gameId, slotId, session.coreId, {
        saveDataMode,
        ...(saveDataMode === "netplay" && {
          tags: ["netplay"],
          title: `Multiplayer ${describeSaveStateSlot(slotId)}`,
        }),
      });
      showToast({
        message: `${title} is now in the managed save state library.`,
        title: "Save state copied",
        tone: "success",
      });
    });

  openSaveStatesPanel = (): Promise<void> => {
    // Taken before the slots are read but called after, so the panel stays closed when there is no
    // session or the listing fails.
    const openPanel = this.#dependencies.prepareSaveStatesPanel();
    return this.#attempt("Save states unavailable", async (session) => {
      this.#show(session, await this.#list(session));
      openPanel();
    });
  };

  saveQuickStateForActiveSession = () =>
    this.#attempt(
      "Shortcut failed",
      async ({ sessionId }) => {
        await this.#write(sessionId, quickSaveStateSlotId);
        this.#dependencies.showToast({
          message: "Quick Save was updated.",
          title: "Quick Save complete",
          tone: "success",
        });
      },
      "Shortcut unavailable",
    );

  loadQuickStateForActiveSession = () =>
    this.#attempt(
      "Shortcut failed",
      async (session) => {
        // The first Quick Save may still be on its way; a list read before it is finished could
        // lack it.
        await this.#writes.waitFor(session.sessionId, quickSaveStateSlotId);
        const slots = await this.#list(session);
        // The error thrown here ends in #attempt, which shows it under "Shortcut failed"; nothing
        // is loaded then.
        if (!slots.some(({ exists, slotId }) => exists && slotId === quickSaveStateSlotId)) {
          throw new Error("No Quick Save exists yet.");
        }
        await this.#load(session.sessionId, quickSaveStateSlotId);
        this.#dependencies.showToast({
          message: "Quick Save was loaded.",
          title: "Quick Load complete",
          tone: "violet",
        });
      },
      "Shortcut unavailable",
    );

  /** Whether the game has something to keep that its autosave doesn't hold already. */
  canAutosave(session: RunnerActiveSession): boolean {
    // Only the single-player autosave is protected: a netplay session of the same game may still
    // write its own.
    const isProtected =
      session.gameId === this.#gameIdWithProtectedAutosave &&
      saveDataModeOf(session) === "singlePlayer";
    return areSaveStatesAvailableForSession(session) && !isProtected;
  }

  /**
   * Goes past #write on purpose of its effects: the protection isn't lifted, and a failure reaches
   * the caller instead of becoming a toast.
   */
  writeAutosave = (sessionId: string): Promise<void> =>
    this.#writes.runExclusive(sessionId, autosaveSaveStateSlotId, () =>
      this.#dependencies.saveEmulatorState(sessionId, autosaveSaveStateSlotId),
    );

  /** The game stands still from then on: what it saved later would be missing in the autosave. */
  saveExitAutosaveIfNeeded = async (): Promise<void> => {
    // These are called without their object, so the dependencies mustn't rely on "this".
    const { getActiveSession, loadAppSettings, pauseEmulatorSession } = this.#dependencies;
    const session = getActiveSession();
    if (!session || !this.canAutosave(session)) return;
    const { gameplay } = await loadAppSettings();
    // The last condition stands before the pause, so a game that gets no autosave isn't stopped.
    if (!shouldAutosaveOnExit(gameplay)) return;
    await pauseEmulatorSession(session.sessionId);
    await this.writeAutosave(session.sessionId);
  };

  async #saveSlot(slotId: SaveStateSlotId): Promise<void> {
    await this.#attempt("Save state failed", async (session) => {
      await this.#write(session.sessionId, slotId);
      // Read after the write, so that the store knows the slot as used and the next request for it
      // asks first.
      this.#show(session, await this.#list(session));
    });
  }

  async #write(sessionId: string, slotId: SaveStateSlotId): Promise<void> {
    await this.#writes.runExclusive(sessionId, slotId, () =>
      this.#dependencies.saveEmulatorState(sessionId, slotId),
    );
    // Reached only after a successful write; a failed save leaves the autosave protected.
    this.protectAutosaveOf(undefined);
  }

  async #load(sessionId: string, slotId: SaveStateSlotId): Promise<void> {
    // Otherwise a load right after a save could fetch what the slot held before.
    await this.#writes.waitFor(sessionId, slotId);
    await this.#dependencies.loadEmulatorState(sessionId, slotId);
    this.protectAutosaveOf(undefined);
  }

  #list(session: RunnerActiveSession): Promise<SaveStateSlot[]> {
    const { coreId, gameId } = session;
    return this.#dependencies.listSaveStates(gameId, coreId, saveDataModeOf(session));
  }

  #show(session: RunnerActiveSession, saveStateSlots: readonly SaveStateSlot[]): void {
    // The game may have changed while its slots were being read. An answer that comes late for an
    // earlier session is dropped, so it can't fill the list of the present one.
    const isCurrent = session.sessionId === this.#dependencies.getActiveSession()?.sessionId;
    if (isCurrent) this.store.setState({ saveStateSlots });
  }

  /** Runs an action on the running game, if its states can be used, and says how it failed. */
  async #attempt(
    failureTitle: string,
    action: (session: RunnerActiveSession) => Promise<void>,
    refusalTitle = "Save states unavailable",
  ): Promise<void> {
    const { getActiveSession, showToast } = this.#dependencies;
    const session = getActiveSession();
    // Without a running game nothing happens, and no toast is shown.
    if (!session) return;
    const { available, message = "" } = resolveSaveStateAvailabilityForSession(session);
    if (!available) {
      showToast({ message, title: refusalTitle, tone: "warning" });
      return;
    }
    // Only errors thrown inside the action are reported under failureTitle; a refused core has
    // left above with a warning under refusalTitle.
    await attempt(showToast, failureTitle, () => action(session));
  }
}

const initialState: SaveStatesState = { pendingOverwriteSlotId: undefined, saveStateSlots: [] };

export function describeSaveStateSlot(slotId: SaveStateSlotId): string {
  if (slotId === quickSaveStateSlotId) return "Quick Save";
  if (slotId === autosaveSaveStateSlotId) return "Autosave";
  // "slot-3" becomes "Slot 3"; an id without "slot-" is shown as it is.
  return slotId.replace("slot-", "Slot ");
}

/**
 * A session without a mode counts as single player. Listing, deleting, copying and the autosave
 * check all ask here, so they agree on which saves are meant.
 */
function saveDataModeOf({ saveDataMode = "singlePlayer" }: RunnerActiveSession): SaveDataMode {
  return saveDataMode;
}
