/*
 * Carries out what the pause menu's panels offer, and holds back certain actions while shared play
 * is active. Most methods first ask one common check, which also shows the toast, and then hand
 * over to the session service concerned. The graphics profile takes a longer path: the choice is
 * kept in a small store while it is being saved, and the video rows are built from that store
 * before the library is consulted.
 */
import type { RunnerActiveSession, SaveStateSlot } from "@retrovane/shared/emulation";
import type {
  LibraryGame,
  LibraryGameLaunchPreferences,
  LibraryGameLaunchPreferencesUpdatePayload,
} from "@retrovane/shared/library";
import type { DesktopCoreGraphicsProfile, DesktopGameSpeed } from "@retrovane/shared/settings";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { Cheats } from "../../session/cheats.ts";
import type { DiscControl } from "../../session/disc-control.ts";
import type { PlaybackSpeed } from "../../session/playback-speed.ts";
import type { SaveStates } from "../../session/save-states.ts";
import type { AudioVideo } from "../../settings/audio-video.ts";
import type { ShowToast } from "../../toasts/toast-queue.ts";
import type { CheatSetPanelActionId, SaveStatePanelActionId } from "../pause-menu-items.ts";
import { createBlockedActionToast, isGameplayActive, type SharedRoom } from "../shared-room.ts";
import type { CheatPanelRow } from "./cheat-rows.ts";
import { createVideoRows, type VideoRow } from "./video-rows.ts";

export interface PanelActionsDependencies {
  audioVideo: AudioVideo;
  cheats: Cheats;
  discControl: DiscControl;
  getActiveSession(): RunnerActiveSession | undefined;
  getLibraryGame(gameId: string): LibraryGame | undefined;
  playbackSpeed: PlaybackSpeed;
  room: SharedRoom;
  saveStates: SaveStates;
  showToast: ShowToast;
  updateLibraryGameLaunchPreferences(
    payload: LibraryGameLaunchPreferencesUpdatePayload,
  ): Promise<unknown>;
}

/** What the panels do, whether a key, a pad or the mouse asks for it. */
export class PanelActions {
  /** What the running game is to be launched with next, while that is being stored. */
  readonly store: StoreApi<{ launchPreferences: LibraryGameLaunchPreferences | undefined }> =
    createStore(() => ({ launchPreferences: undefined }));
  readonly #dependencies: PanelActionsDependencies;

  constructor(dependencies: PanelActionsDependencies) {
    this.#dependencies = dependencies;
  }

  /**
   * Public actions are arrow functions, so they keep their instance when passed around as bare
   * handlers.
   */
  runSaveStateAction = (actionId: SaveStatePanelActionId, slot: SaveStateSlot): void => {
    const { saveStates } = this.#dependencies;
    // Of the four actions only loading is held back during shared play. The check comes before the
    // one for availability, so a blocked load of an empty slot still explains itself with a toast.
    if (actionId === "load" && this.#isBlocked()) return;
    if (!isSaveStateActionAvailable(actionId, slot)) return;
    const run = {
      copy: saveStates.copyStateSlotToLibrary,
      delete: saveStates.deleteStateSlot,
      load: saveStates.loadStateSlot,
      save: saveStates.requestSaveStateSlot,
    };
    // The functions are called as members of this lookup object, so they must not rely on `this`
    // being saveStates.
    run[actionId](slot.slotId);
  };

  openCheats = (): void => {
    if (!this.#isBlocked()) this.#dependencies.cheats.openCheatsPanel();
  };

  saveManualCheat = (): void => {
    if (!this.#isBlocked()) this.#dependencies.cheats.saveManualCheat();
  };

  /**
   * The action id matters for cheat sets alone; a search or candidate row ignores it. Leaving it
   * out toggles the set, so an enabled one is asked to become disabled.
   */
  runCheatAction = (row: CheatPanelRow, actionId: CheatSetPanelActionId = "toggle"): void => {
    const { cheats } = this.#dependencies;
    if (this.#isBlocked()) return;
    if (row.kind === "search") cheats.searchCheats();
    else if (row.kind === "candidate") cheats.importCheatCandidate(row.candidate.gameId);
    else if (actionId === "delete") cheats.deleteCheatSet(row.cheatSet.id);
    else cheats.toggleCheatSet(row.cheatSet.id, !row.cheatSet.enabled);
  };

  selectDiscImage = (imageIndex: number): void => {
    if (!this.#isBlocked()) this.#dependencies.discControl.selectDiscImage(imageIndex);
  };

  selectPlaybackSpeed = (gameSpeed: DesktopGameSpeed): void => {
    if (!this.#isBlocked()) this.#dependencies.playbackSpeed.selectPlaybackSpeed(gameSpeed);
  };

  listVideoRows = (session: RunnerActiveSession): readonly VideoRow[] => {
    const { audioVideo, getLibraryGame } = this.#dependencies;
    // A choice still being stored wins over the library's value. The default applies only when the
    // whole object is undefined, so a pending profile of null stays null and doesn't bring back
    // the old library value.
    const { launchPreferences = getLibraryGame(session.gameId)?.launchPreferences } =
      this.store.getState();
    return createVideoRows({
      audioVideo,
      graphicsProfile: launchPreferences?.graphicsProfile ?? null,
      session,
      setCoreGraphicsProfile: this.#setCoreGraphicsProfile,
    });
  };

  /** Counts from the game's next launch on. */
  #setCoreGraphicsProfile = async (
    graphicsProfile: DesktopCoreGraphicsProfile | null,
  ): Promise<void> => {
    const { getActiveSession, showToast, updateLibraryGameLaunchPreferences } = this.#dependencies;
    // The game is looked up when the choice is made, and without an active session nothing is
    // stored.
    const libraryGameId = getActiveSession()?.gameId;
    if (!libraryGameId) return;
    // Each call makes a new object, which later serves to recognise this very request.
    const launchPreferences = { graphicsProfile };
    // Set before the await, so the rows can show the choice without waiting for the library.
    this.store.setState({ launchPreferences });
    try {
      await updateLibraryGameLaunchPreferences({ launchPreferences, libraryGameId });
    } catch {
      showToast({
        message: "This game does not have a writable library entry for launch preferences.",
        title: "Graphics profile not saved",
        tone: "warning",
      });
    }
    // Clears the pending value after success and failure alike, after which the library's value
    // counts again. If B is chosen while A is still being stored, A's end finds B's object here
    // and leaves it alone. Comparing the profile instead of the object would confuse two requests
    // for the same profile.
    if (this.store.getState().launchPreferences === launchPreferences) {
      this.store.setState({ launchPreferences: undefined });
    }
  };

  /** Tells the user why, if so. */
  #isBlocked(): boolean {
    const { getActiveSession, room, showToast } = this.#dependencies;
    const isBlocked = isGameplayActive(getActiveSession(), room.store.getState());
    if (isBlocked) showToast(createBlockedActionToast());
    return isBlocked;
  }
}

export function isSaveStateActionAvailable(
  actionId: SaveStatePanelActionId,
  { exists }: SaveStateSlot,
): boolean {
  // Saving works on an empty slot, whereas copy, delete and load need an existing state. The panel
  // uses the same rule to disable its buttons.
  return actionId === "save" || exists;
}
