/*
 * Keeps the cheats shown for the running game in step with the back end. Reading and searching go
 * straight through one request method; changes first line up in a queue and then take the same
 * way. An answer reaches the store only if the session that asked is still the active one. The
 * lists come from the back end, apart from a switched cheat, which is shown before its answer is
 * there.
 */
import {
  type CheatCandidate,
  type CheatSet,
  getSupportedCheatTypes,
} from "@retrovane/shared/cheats";
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { DesktopServices } from "../services/desktop-services.ts";
import { attempt } from "../toasts/attempt.ts";
import type { ShowToast } from "../toasts/toast-queue.ts";

export interface CheatsState {
  cheatCandidates: readonly CheatCandidate[];
  cheatSets: readonly CheatSet[];
  manualCheatInput: string;
  manualCheatName: string;
}

export interface CheatsDependencies
  extends Pick<
    DesktopServices,
    | "deleteCheatSet"
    | "importCheatCandidate"
    | "listCheatSets"
    | "saveManualCheatSet"
    | "searchCheats"
    | "updateCheatSet"
  > {
  getActiveSession(): RunnerActiveSession | undefined;
  /** Gives what opens the panel, once the cheats are read. */
  prepareCheatsPanel(): () => void;
  showToast: ShowToast;
}

const initialState: CheatsState = {
  cheatCandidates: [],
  cheatSets: [],
  manualCheatInput: "",
  manualCheatName: "",
};

/** The cheats of the running game. The back end hands each change to the runner. */
export class Cheats {
  readonly store: StoreApi<CheatsState> = createStore(() => initialState);
  readonly #dependencies: CheatsDependencies;
  /**
   * The end of the queue: each change is chained to this promise and then takes its place.
   */
  #lastChange: Promise<void> = Promise.resolve();
  /**
   * Counts the running change as well, so 1 means that no other waits behind it.
   */
  #waitingChanges = 0;
  #isSavingManualCheat = false;

  constructor(dependencies: CheatsDependencies) {
    this.#dependencies = dependencies;
  }

  /**
   * Clears the typed text as well as the lists, so nothing typed for one game is offered to the
   * next.
   */
  resetForSessionChange(): void {
    this.store.setState(initialState);
  }

  setManualCheatInput = (manualCheatInput: string): void =>
    this.store.setState({ manualCheatInput });
  setManualCheatName = (manualCheatName: string): void => this.store.setState({ manualCheatName });

  /**
   * The panel is prepared at the press, before the list is asked for, but opened only after the
   * list is in the store. If reading fails or the session changes, it stays closed.
   */
  openCheatsPanel = () =>
    this.#request(
      "Cheats unavailable",
      async ({ gameId }) => ({
        cheatCandidates: [],
        cheatSets: await this.#dependencies.listCheatSets(gameId),
      }),
      this.#dependencies.prepareCheatsPanel(),
    );

  searchCheats = () =>
    this.#request("Cheat search failed", async ({ gameId }) => {
      const { candidates } = await this.#dependencies.searchCheats(gameId);
      return { cheatCandidates: candidates };
    });

  /**
   * The candidates are dropped once one is imported, whether or not this change's list is the one
   * that counts.
   */
  importCheatCandidate = (candidateId: string) =>
    this.#change("Cheat import failed", async ({ gameId }) => ({
      cheatCandidates: [],
      cheatSets: await this.#dependencies.importCheatCandidate(gameId, candidateId),
    }));

  /** Shown at once, so that the next press means the opposite. */
  toggleCheatSet = (cheatSetId: string, enabled: boolean): Promise<void> => {
    this.store.setState(({ cheatSets }) => ({
      cheatSets: cheatSets.map((it) => (it.id === cheatSetId ? { ...it, enabled } : it)),
    }));
    return this.#change("Cheat update failed", async ({ gameId }) => ({
      cheatSets: await this.#dependencies.updateCheatSet(gameId, cheatSetId, enabled),
    }));
  };

  deleteCheatSet = (cheatSetId: string) =>
    this.#change("Cheat delete failed", async ({ gameId }) => ({
      cheatSets: await this.#dependencies.deleteCheatSet(gameId, cheatSetId),
    }));

  /** A set typed by hand is stored as it was typed, and switched off. */
  saveManualCheat = async (): Promise<void> => {
    // The flag is set before the first await, so a second click in the same moment already finds
    // it.
    if (this.#isSavingManualCheat) return;
    this.#isSavingManualCheat = true;
    await this.#change("Cheat save failed", async ({ gameId, platformId }) => {
      // Read when the change's turn comes, not at the click, so text typed while it waits in the
      // queue is what gets saved.
      const { manualCheatInput, manualCheatName } = this.store.getState();
      const cheatSets = await this.#dependencies.saveManualCheatSet({
        enabled: false,
        gameId,
        input: manualCheatInput,
        name: manualCheatName,
        platformId,
        type: getSupportedCheatTypes(platformId)[0],
      });
      return { cheatSets, manualCheatInput: "", manualCheatName: "" };
    });
    this.#isSavingManualCheat = false;
  };

  /**
   * One after another; the last one's list counts. A change that the running game refused is stored
   * all the same: the list tells what is.
   */
  #change(
    failureTitle: string,
    change: (session: RunnerActiveSession) => Promise<Partial<CheatsState>>,
  ): Promise<void> {
    // Counted at the press and not when it runs, so that changes already under way know of it.
    this.#waitingChanges += 1;
    const run = () =>
      this.#request(failureTitle, async (session) => {
        try {
          const { cheatSets, ...others } = await change(session);
          // With three quick presses the count is 3, 2 and 1 as the answers come in, so only the
          // third list is shown. The first two would set the switch back to an older state for a
          // moment. Other fields, such as emptied inputs, are taken over regardless.
          return this.#waitingChanges > 1 || !cheatSets ? others : { ...others, cheatSets };
        } catch (error) {
          // Reads before it throws on, so the list is right again by the time the failure is
          // reported; a switch shown too early goes back here.
          await this.#readAgain(session);
          throw error;
        }
      });
    // The count goes down within the chain, so the next change starts with the right number.
    this.#lastChange = this.#lastChange.then(run).finally(() => {
      this.#waitingChanges -= 1;
    });
    return this.#lastChange;
  }

  async #readAgain({ gameId, sessionId }: RunnerActiveSession): Promise<void> {
    const { getActiveSession, listCheatSets } = this.#dependencies;
    // A failure here is dropped, because the caller still throws the error that matters.
    const cheatSets = await listCheatSets(gameId).catch(() => undefined);
    if (!cheatSets || getActiveSession()?.sessionId !== sessionId) return;
    const { cheatSets: before } = this.store.getState();
    // A manual set that wasn't shown before means the typed cheat was stored in spite of the
    // error. The inputs are then emptied, or a second try would add it twice.
    const isSaved = cheatSets.some(
      ({ id, source }) => source === "manual" && !before.some((it) => it.id === id),
    );
    this.store.setState({
      cheatSets,
      ...(isSaved && { manualCheatInput: "", manualCheatName: "" }),
    });
  }

  async #request(
    failureTitle: string,
    ask: (session: RunnerActiveSession) => Promise<Partial<CheatsState>>,
    whenDone?: () => void,
  ): Promise<void> {
    const { getActiveSession, showToast } = this.#dependencies;
    const session = getActiveSession();
    if (!session) return;
    await attempt(showToast, failureTitle, async () => {
      const changes = await ask(session);
      // The game may have been closed or replaced during the wait; its cheats would then show up
      // under another game.
      if (getActiveSession()?.sessionId !== session.sessionId) return;
      this.store.setState(changes);
      whenDone?.();
    });
  }
}
