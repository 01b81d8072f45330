import {
  autosaveSaveStateSlotId,
  type EmulatorInputState,
  type RunnerActiveSession,
  type RunnerStatusSnapshot,
  unwrittenStateProblem,
  uselessStateAdvice,
} from "@retrovane/shared/emulation";
import type { LibraryGame } from "@retrovane/shared/library";
import type { PlatformDescriptor } from "@retrovane/shared/platform";
import type { DesktopAppSettingsSnapshot, DesktopGameSpeed } from "@retrovane/shared/settings";
import { createStore, type StoreApi } from "zustand/vanilla";
import { describeFailure } from "../../plain-failures.ts";
import type { DesktopServices } from "../services/desktop-services.ts";
import { launchToastKey, type ShowToast } from "../toasts/toast-queue.ts";
import { createLaunchErrorMessage, isBiosLaunchErrorMessage } from "./launch-error.ts";
import { withTimeout } from "./with-timeout.ts";

const closeAutosaveTimeoutMs = 8000;
const slowCloseMs = 3000;
const gameCubeAutosaveResumeDelayMs = 2000;

/** An autosave that the user may go on from. */
export interface PendingAutosaveResume {
  /** Going on from the autosave takes back what the game has saved by itself since then. */
  isOlderThanGameSave: boolean;
  libraryGameId: string;
  previewImageUrl: string | null;
  title: string;
  updatedAt: string | null;
}

/** A game that doesn't close: the disk refuses what it has to keep, or it still writes its files. */
export type CloseProblem = CloseRefusal | SlowClose;

interface CloseRefusal {
  closesWindow: boolean;
  isWritingClip: boolean;
  kind: "refused";
  message: string;
  sessionId: string;
  /** The place in the game, as its autosave has it, or what the game saves by itself. */
  unwritten: "place" | "saves";
}

interface SlowClose {
  isWritingClip: boolean;
  kind: "slow";
  sessionId: string;
}

export interface EmulatorSessionState {
  closeProblem: CloseProblem | undefined;
  isClosing: boolean;
  launchErrorMessage: string | undefined;
  pendingAutosaveResume: PendingAutosaveResume | undefined;
  /** From the request until the game runs, the launch fails or the user gives it up. */
  pendingLaunchGameId: string | undefined;
}

/** The games that can be launched, once the page has them. */
export interface PlayableLibrary {
  libraryGames: readonly LibraryGame[];
  platformFilters: readonly PlatformDescriptor[];
}

export interface EmulatorSessionDependencies
  extends Pick<
    DesktopServices,
    | "closeEmulatorSession"
    | "closeWindow"
    | "forceStopEmulatorSession"
    | "launchLibraryGame"
    | "listSaveStates"
    | "loadEmulatorState"
    | "pauseEmulatorSession"
    | "resumeEmulatorSession"
    | "setEmulatorInputState"
  > {
  createNeutralInputState(): EmulatorInputState;
  getActiveSession(): RunnerActiveSession | undefined;
  getLibrary(): PlayableLibrary | undefined;
  isWritingClip(): boolean;
  loadAppSettings(): Promise<DesktopAppSettingsSnapshot>;
  protectAutosaveOf(gameId: string | undefined): void;
  refreshRunnerStatusSnapshot(): Promise<RunnerStatusSnapshot>;
  runtimePlatform: string;
  saveExitAutosaveIfNeeded(): Promise<void>;
  showToast: ShowToast;
  updatePlaybackSpeed(gameSpeed: DesktopGameSpeed): void;
}

interface Launch {
  gameId: string;
  isStopped: boolean;
}

interface LaunchChoice {
  /** The autosave stays as it is until the user saves or loads. */
  keepsAutosave?: boolean;
  resume: boolean;
}

/** Starts and ends play. */
export class EmulatorSession {
  readonly store: StoreApi<EmulatorSessionState> = createStore(() => ({
    closeProblem: undefined,
    isClosing: false,
    launchErrorMessage: undefined,
    pendingAutosaveResume: undefined,
    pendingLaunchGameId: undefined,
  }));
  readonly #dependencies: EmulatorSessionDependencies;
  #launch: Launch | undefined;
  #opening: Promise<void> = Promise.resolve();
  #closing: Promise<void> | undefined;

  constructor(dependencies: EmulatorSessionDependencies) {
    this.#dependencies = dependencies;
  }

  /** Counts for nothing while another launch, or its question, is pending. */
  playLibraryGame = (libraryGameId: string): Promise<void> =>
    this.#start(libraryGameId, async (launch) => {
      const { platform } = this.#findGame(libraryGameId);
      const { gameplay } = await this.#dependencies.loadAppSettings();
      const hasResume = gameplay.autosaveEnabled && gameplay.resumeFromAutosave;
      const autosave = hasResume && (await this.#findAutosave(libraryGameId, platform));
      if (!autosave) return { resume: false };
      const { isOlderThanGameSave } = autosave;
      if (gameplay.resumeBehavior !== "askFirst" && !isOlderThanGameSave) return { resume: true };
      if (launch.isStopped) return undefined;
      this.store.setState({
        pendingAutosaveResume: {
          isOlderThanGameSave,
          libraryGameId,
          previewImageUrl: autosave.previewImageUrl,
          title: this.#findGame(libraryGameId).game.title,
          updatedAt: autosave.updatedAt,
        },
      });
      return undefined;
    });

  resumeAutosaveLaunch = (libraryGameId: string) => this.#answerResume(libraryGameId, true);
  startFreshLaunch = (libraryGameId: string) => this.#answerResume(libraryGameId, false);

  /**
   * Starts the game from which a room is made. What was played alone before goes on from its
   * autosave, so this session doesn't touch that.
   */
  startRoomLaunch = (libraryGameId: string): Promise<void> =>
    this.#start(libraryGameId, async () => ({ keepsAutosave: true, resume: false }));

  dismissAutosaveResume = (): void => {
    this.#endLaunch();
    this.store.setState({ pendingAutosaveResume: undefined });
  };

  /** Gives up a launch under way: its game closes as soon as it has opened. Done once that is over. */
  stopPendingLaunch = async (): Promise<void> => {
    if (this.#launch) this.#launch.isStopped = true;
    this.dismissAutosaveResume();
    await this.#opening.catch(() => {});
  };

  closeSession = (sessionId: string): Promise<void> => {
    this.stopPendingLaunch(); // the game may still wait for its autosave
    return this.#closeOnce(async () => {
      if (await this.#keepPlace(sessionId, false)) await this.#close(sessionId, false);
    });
  };

  /** Gives up what the game couldn't write: its last place, or with the runner all the rest. */
  closeAnyway = async (): Promise<void> => {
    const { closeWindow, forceStopEmulatorSession, refreshRunnerStatusSnapshot, showToast } =
      this.#dependencies;
    const { closeProblem } = this.store.getState();
    this.store.setState({ closeProblem: undefined });
    if (closeProblem?.kind === "refused" && closeProblem.unwritten === "place") {
      const { closesWindow, sessionId } = closeProblem;
      return this.#closeOnce(() => this.#close(sessionId, closesWindow));
    }
    this.store.setState({ isClosing: true });
    try {
      await forceStopEmulatorSession();
      if (closeProblem?.kind === "refused" && closeProblem.closesWindow) return await closeWindow();
      showToast({
        message: "The stuck emulator core was stopped.",
        title: "Core stopped",
        tone: "violet",
      });
      await refreshRunnerStatusSnapshot();
    } finally {
      this.store.setState({ isClosing: false });
    }
  };

  keepPlaying = (): void => this.store.setState({ closeProblem: undefined });

  /** Gives whether the window may go: not while the game can't keep what it saved. */
  beforeWindowClose = async (): Promise<boolean> => {
    const session = this.#dependencies.getActiveSession();
    if (!session) return true;
    const { sessionId } = session;
    const patience = new Promise<void>((resolve) => setTimeout(resolve, closeAutosaveTimeoutMs));
    this.store.setState({ isClosing: true });
    try {
      if (!(await this.#keepPlace(sessionId, true))) return false;
      // A game that takes longer goes on to write its files while the application ends.
      await Promise.race([this.#dependencies.closeEmulatorSession(sessionId), patience]);
      return true;
    } catch (error) {
      const closeProblem = this.#explainRefusal(error, "saves", sessionId, true);
      this.store.setState({ closeProblem });
      return false;
    } finally {
      this.store.setState({ isClosing: false });
    }
  };

  forgetLaunchError = (): void => this.store.setState({ launchErrorMessage: undefined });

  pauseSessionForMenu = async (sessionId: string): Promise<void> => {
    const { createNeutralInputState, pauseEmulatorSession, setEmulatorInputState } =
      this.#dependencies;
    await setEmulatorInputState({ inputState: createNeutralInputState(), sessionId });
    await pauseEmulatorSession(sessionId);
  };

  resumeSession = (sessionId: string): Promise<void> =>
    this.#dependencies.resumeEmulatorSession(sessionId);

  async #answerResume(libraryGameId: string, resume: boolean): Promise<void> {
    if (this.store.getState().pendingAutosaveResume) this.dismissAutosaveResume();
    await this.#start(libraryGameId, async () => ({ resume }));
  }

  /** One launch at a time: decides how to begin, then begins, and reports how it failed. */
  async #start(
    gameId: string,
    decide: (launch: Launch) => Promise<LaunchChoice | undefined>,
  ): Promise<void> {
    if (this.#launch) return;
    const launch: Launch = { gameId, isStopped: false };
    this.#launch = launch;
    this.store.setState({
      launchErrorMessage: undefined,
      pendingAutosaveResume: undefined,
      pendingLaunchGameId: gameId,
    });
    try {
      const choice = await decide(launch);
      if (!choice || launch.isStopped) return; // the answer to the question begins anew
      await this.#opening.catch(() => {}); // one that was stopped still closes its game
      this.#opening = this.#open(launch, choice);
      await this.#opening;
      this.#endLaunch(launch);
    } catch (error) {
      if (!launch.isStopped) this.#reportLaunchError(error);
      this.#endLaunch(launch);
    }
  }

  async #open(launch: Launch, { keepsAutosave, resume }: LaunchChoice): Promise<void> {
    const dependencies = this.#dependencies;
    const { gameplay } = await dependencies.loadAppSettings();
    const { game, platform } = this.#findGame(launch.gameId);
    if (launch.isStopped) return;
    dependencies.protectAutosaveOf(resume || keepsAutosave ? game.id : undefined);
    const sessionId = await dependencies.launchLibraryGame(game, platform);
    const status = await dependencies.refreshRunnerStatusSnapshot();
    if (launch.isStopped) {
      if (!sessionId || status.activeSession?.sessionId !== sessionId) return;
      await dependencies.closeEmulatorSession(sessionId);
      await dependencies.refreshRunnerStatusSnapshot();
      return;
    }
    // The game runs at this speed already, whatever becomes of its autosave.
    dependencies.updatePlaybackSpeed(gameplay.defaultGameSpeed);
    if (resume) await this.#loadAutosave(game.id, status);
  }

  async #loadAutosave(gameId: string, status: RunnerStatusSnapshot): Promise<void> {
    const { loadEmulatorState, protectAutosaveOf, refreshRunnerStatusSnapshot } =
      this.#dependencies;
    const delayMs = resolveAutosaveResumeDelayMs(status.activeSession);
    if (delayMs > 0) await new Promise((resolve) => setTimeout(resolve, delayMs));
    const { activeSession } = delayMs > 0 ? await refreshRunnerStatusSnapshot() : status;
    if (activeSession?.gameId !== gameId) {
      throw new Error("Game session was not ready for autosave resume.");
    }
    try {
      await loadEmulatorState(activeSession.sessionId, autosaveSaveStateSlotId);
      protectAutosaveOf(undefined);
    } catch (error) {
      const message = describeFailure(error);
      if (!message.endsWith(uselessStateAdvice)) throw new ProtectedAutosaveError(message);
      protectAutosaveOf(undefined);
      throw error;
    }
    await refreshRunnerStatusSnapshot();
  }

  #closeOnce(close: () => Promise<void>): Promise<void> {
    this.store.setState({ isClosing: true });
    this.#closing ??= close().finally(() => {
      this.#closing = undefined;
      this.store.setState({ isClosing: false });
    });
    return this.#closing;
  }

  /** Gives whether the game may close: first the user is asked if the disk refuses its autosave. */
  async #keepPlace(sessionId: string, closesWindow: boolean): Promise<boolean> {
    const { saveExitAutosaveIfNeeded, showToast } = this.#dependencies;
    try {
      await withTimeout(
        saveExitAutosaveIfNeeded(),
        closeAutosaveTimeoutMs,
        "Autosave did not finish before the close timeout.",
      );
    } catch (error) {
      const message = describeFailure(error);
      if (message.startsWith(unwrittenStateProblem)) {
        const closeProblem = this.#explainRefusal(error, "place", sessionId, closesWindow);
        this.store.setState({ closeProblem });
        return false;
      }
      if (!closesWindow) showToast({ message, title: "Autosave failed", tone: "danger" });
    }
    return true;
  }

  #explainRefusal(
    error: unknown,
    unwritten: CloseRefusal["unwritten"],
    sessionId: string,
    closesWindow: boolean,
  ): CloseRefusal {
    const isWritingClip = this.#dependencies.isWritingClip();
    const message = describeFailure(error);
    return { closesWindow, isWritingClip, kind: "refused", message, sessionId, unwritten };
  }

  async #close(sessionId: string, closesWindow: boolean): Promise<void> {
    const { closeEmulatorSession, closeWindow, isWritingClip, refreshRunnerStatusSnapshot } =
      this.#dependencies;
    const slowTimer = setTimeout(() => {
      this.store.setState({
        closeProblem: { isWritingClip: isWritingClip(), kind: "slow", sessionId },
      });
    }, slowCloseMs);
    let refusal: CloseProblem | undefined;
    try {
      await closeEmulatorSession(sessionId);
    } catch (error) {
      refusal = this.#explainRefusal(error, "saves", sessionId, closesWindow);
    } finally {
      clearTimeout(slowTimer);
    }
    const { activeSession } = await refreshRunnerStatusSnapshot();
    const closeProblem = activeSession?.sessionId === sessionId ? refusal : undefined;
    this.store.setState({ closeProblem });
    if (closesWindow && !closeProblem) await closeWindow();
  }

  async #findAutosave(gameId: string, { defaultCoreId }: PlatformDescriptor) {
    const slots = await this.#dependencies.listSaveStates(gameId, defaultCoreId);
    return slots.find(({ exists, slotId }) => exists && slotId === autosaveSaveStateSlotId);
  }

  #findGame(gameId: string): { game: LibraryGame; platform: PlatformDescriptor } {
    const library = this.#dependencies.getLibrary();
    const game = library?.libraryGames.find(({ id }) => id === gameId);
    if (!game) throw new UnavailableGameError(`Library game not found: ${gameId}`);
    const platform = library?.platformFilters.find(({ id }) => id === game.systemId);
    if (!platform) {
      throw new UnavailableGameError(
        `This system is not available in the current desktop build: ${game.systemId}.`,
      );
    }
    return { game, platform };
  }

  #reportLaunchError(error: unknown): void {
    const { getActiveSession, getLibrary, runtimePlatform, showToast } = this.#dependencies;
    const platforms = getLibrary()?.platformFilters ?? [];
    let message = createLaunchErrorMessage(error, platforms, runtimePlatform);
    if (error instanceof ProtectedAutosaveError && getActiveSession()) {
      message += " Meanwhile your place in the game isn't kept.";
    }
    this.store.setState({ launchErrorMessage: message });
    let title = getActiveSession() ? "Your place couldn't be loaded" : "The game didn't start";
    if (error instanceof UnavailableGameError) title = "Game unavailable";
    if (isBiosLaunchErrorMessage(message)) title = "BIOS required";
    showToast({ dedupeKey: launchToastKey, message, title, tone: "danger" });
  }

  #endLaunch(launch = this.#launch): void {
    if (launch !== this.#launch) return;
    this.#launch = undefined;
    this.store.setState({ pendingLaunchGameId: undefined });
  }
}

class UnavailableGameError extends Error {}

/** The autosave didn't load now, but may do so later: until then no other takes its place. */
class ProtectedAutosaveError extends Error {}

/** This console's core takes a state only once it has run for a moment. */
function resolveAutosaveResumeDelayMs(session: RunnerStatusSnapshot["activeSession"]): number {
  const isGameCube = session?.coreId === "dolphin" || session?.platformId === "gamecube";
  return isGameCube ? gameCubeAutosaveResumeDelayMs : 0;
}
