/*
 * Keeps the chosen game, the save data mode and the slots that belong to both. Opening, choosing a
 * game and choosing a mode each write their choice into the store first and then refresh, which
 * reads it back from there. Requests are numbered, so that an answer which was overtaken by a
 * later choice changes nothing.
 */
import type { RunnerActiveSession, SaveDataMode, SaveStateSlot } from "@retrovane/shared/emulation";
import type { LibraryGame } from "@retrovane/shared/library";
import type { PlatformDescriptor } from "@retrovane/shared/platform";
import { createStore, type StoreApi } from "zustand/vanilla";
import { describeFailure } from "../../plain-failures.ts";
import type { DesktopServices } from "../services/desktop-services.ts";
import type { ShowToast } from "../toasts/toast-queue.ts";

interface SlotSourceState {
  errorMessage: string | null;
  gameId: string | null;
  loading: boolean;
  saveDataMode: SaveDataMode;
  slots: readonly SaveStateSlot[];
}

interface SlotSourceDependencies extends Pick<DesktopServices, "listSaveStates"> {
  getActiveSession(): RunnerActiveSession | undefined;
  getHome():
    | { libraryGames: readonly LibraryGame[]; platformFilters: readonly PlatformDescriptor[] }
    | undefined;
  showToast: ShowToast;
}

/** The slots of one game, from which states are copied into the library. */
export class SlotSource {
  readonly store: StoreApi<SlotSourceState> = createStore(() => ({
    errorMessage: null,
    gameId: null,
    loading: false,
    saveDataMode: "singlePlayer",
    slots: [],
  }));
  readonly #dependencies: SlotSourceDependencies;
  /**
   * Number of the latest refresh. It only grows, and a refresh whose own number differs from it
   * has been overtaken.
   */
  #newest = 0;

  constructor(dependencies: SlotSourceDependencies) {
    this.#dependencies = dependencies;
  }

  /** The game that was chosen last, else the running one, else the first. */
  open = (): Promise<void> => {
    const { getActiveSession, getHome } = this.#dependencies;
    const games = getHome()?.libraryGames ?? [];
    // In order of preference. Each is checked against the present library, so a game that was
    // chosen earlier but has since gone gives way to the next one. With an empty library the
    // result is null.
    const candidates = [this.store.getState().gameId, getActiveSession()?.gameId, games[0]?.id];
    const gameId = candidates.find((id) => games.some((game) => game.id === id)) ?? null;
    this.store.setState({ gameId });
    return this.refresh();
  };

  chooseGame = (gameId: string): Promise<void> => {
    this.store.setState({ gameId });
    return this.refresh();
  };

  chooseMode = (saveDataMode: SaveDataMode): Promise<void> => {
    this.store.setState({ saveDataMode });
    return this.refresh();
  };

  /** Only the newest request may say anything. */
  refresh = async (): Promise<void> => {
    const { gameId, saveDataMode } = this.store.getState();
    const { listSaveStates, showToast } = this.#dependencies;
    // If the mode changes while request 1 is under way, request 2 raises the counter; the answer
    // to 1 then finds 1 !== 2 and is dropped. The number is taken even without a game, which
    // silences older requests as well.
    const request = ++this.#newest;
    const show = (state: Partial<SlotSourceState>) => {
      // Loading ends with whatever is shown, unless the given state says otherwise, as the first
      // call below does.
      if (request === this.#newest) this.store.setState({ loading: false, ...state });
    };
    // Clears the old slots at once, so that those of another game or mode aren't on show while the
    // new ones load.
    show({ errorMessage: null, loading: gameId !== null, slots: [] });
    if (gameId === null) return;
    try {
      show({ slots: await listSaveStates(gameId, this.resolveCoreId(), saveDataMode) });
    } catch (error) {
      // `show` would drop an outdated failure by itself, but the toast below needs this check.
      if (request !== this.#newest) return;
      const errorMessage = describeFailure(error);
      show({ errorMessage });
      showToast({ message: errorMessage, title: "Save slots failed to load", tone: "danger" });
    }
  };

  /** The core that plays the game now, else the one that would. */
  resolveCoreId = (): string | null => {
    const { getActiveSession, getHome } = this.#dependencies;
    const { gameId } = this.store.getState();
    const session = getActiveSession();
    // A running session counts only if it plays the chosen game. Otherwise the game's system leads
    // to the default core of its platform, or to null if the game or the platform isn't found.
    if (session && session.gameId === gameId) return session.coreId;
    const home = getHome();
    const systemId = home?.libraryGames.find(({ id }) => id === gameId)?.systemId;
    return home?.platformFilters.find(({ id }) => id === systemId)?.defaultCoreId ?? null;
  };
}
