import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import type { MenuActionId } from "@retrovane/shared/input";
import type { MenuInputOrigin, MenuInputState } from "../gameplay-input/input-state-reader.ts";
import type { ScreenshotLibrary } from "../media/screenshot-library.ts";
import type { Cheats } from "../session/cheats.ts";
import type { DiscControl } from "../session/disc-control.ts";
import type { EmulatorSession } from "../session/emulator-session.ts";
import type { PlaybackSpeed } from "../session/playback-speed.ts";
import type { SaveStates } from "../session/save-states.ts";
import { attempt } from "../toasts/attempt.ts";
import type { ShowToast } from "../toasts/toast-queue.ts";
import type { PanelKeys } from "./panels/panel-keys.ts";
import {
  isPauseMenuVisible,
  type PauseMenu,
  shouldResumeSessionAfterMenuClose,
} from "./pause-menu.ts";
import {
  filterPauseMenuItems,
  isPauseMenuItemBlocked,
  isPauseMenuPanelBlocked,
  type PauseMenuItem,
  type PauseMenuItemId,
  type PauseMenuPanelId,
  pauseMenuItems,
} from "./pause-menu-items.ts";
import {
  canCoordinatePause,
  createBlockedActionToast,
  isGameplayActive,
  type SharedRoom,
  shouldSuppressRunStatePauseMenu,
  syncingToast,
} from "./shared-room.ts";
import { UnreadContent } from "./unread-content.ts";

export interface PauseMenuActionDependencies {
  cheats: Cheats;
  discControl: DiscControl;
  getActiveSession(): RunnerActiveSession | undefined;
  /** What the open panel does with each key. */
  getPanelKeys(panelId: PauseMenuPanelId, session: RunnerActiveSession): PanelKeys;
  /** A dialog over the menu may ask for the very buttons that steer the menu. */
  isDialogOpen(): boolean;
  pauseMenu: PauseMenu;
  playbackSpeed: PlaybackSpeed;
  refreshControllerState(): Promise<void>;
  room: SharedRoom;
  saveStates: SaveStates;
  screenshots: ScreenshotLibrary;
  session: EmulatorSession;
  showToast: ShowToast;
}

/** Turns what is pressed in the pause menu, or clicked, into what happens to the running game. */
export class PauseMenuActions {
  readonly #dependencies: PauseMenuActionDependencies;
  readonly #unreadContent: UnreadContent;
  #lastRunStateChange: Promise<unknown> = Promise.resolve();

  constructor(dependencies: PauseMenuActionDependencies) {
    this.#dependencies = dependencies;
    this.#unreadContent = new UnreadContent(dependencies);
  }

  isMenuVisible = (): boolean => {
    const { getActiveSession, pauseMenu, room } = this.#dependencies;
    const activeSession = getActiveSession();
    if (!activeSession || this.#isGameClosing()) return false;
    return isPauseMenuVisible(
      pauseMenu.store.getState(),
      activeSession.runState,
      shouldSuppressRunStatePauseMenu(activeSession, room.store.getState()),
    );
  };

  listItems = (): readonly PauseMenuItem[] =>
    filterPauseMenuItems(pauseMenuItems, this.#isMultiplayerActive());

  /** Whether a press that was meant for something else would act on what has just appeared. */
  isTooSoon = (): boolean => this.#unreadContent.isThere;

  /** One sample has one effect at most. */
  dispatchPressedMenuActions = ({ actions }: MenuInputState): void => {
    const { getActiveSession, getPanelKeys, pauseMenu, saveStates, showToast } = this.#dependencies;
    const session = getActiveSession();
    if (!session) return;
    const pressed = actions.filter((action) => action.pressed);
    const isPressed = (id: MenuActionId) => pressed.some(({ actionId }) => actionId === id);
    if (this.#dependencies.session.store.getState().closeProblem?.kind === "refused") {
      // A pad takes back what it began; only a click or a key gives up what the game saved.
      if (isPressed("confirm") || isPressed("back")) this.keepPlaying();
      return;
    }
    if (this.#dependencies.isDialogOpen()) return;

    const isAsked = saveStates.store.getState().pendingOverwriteSlotId !== undefined;
    if (isPressed("toggleMenu")) {
      const toggle = pressed.find(({ actionId }) => actionId === "toggleMenu");
      const [origin] = [toggle, ...pressed].flatMap((action) => action?.origins ?? []);
      // Escape reaches only what lies on top.
      const isEscape = origin?.controllerId === "keyboard";
      if (isAsked && isEscape) saveStates.cancelOverwriteSaveStateSlot();
      else this.togglePauseMenu(origin);
      return;
    }
    if (!this.isMenuVisible()) return;
    const { activePanelId } = pauseMenu.store.getState();
    if (isPressed("back")) {
      if (isAsked) saveStates.cancelOverwriteSaveStateSlot();
      else if (activePanelId) this.closeGameplayToolsPanel();
      else this.#goOn(session);
    } else if (isPressed("confirm") && this.isTooSoon()) {
      return;
    } else if (isAsked) {
      if (isPressed("confirm")) saveStates.confirmOverwriteSaveStateSlot();
    } else if (this.#isMultiplayerActive() && isPauseMenuPanelBlocked(activePanelId)) {
      showToast(createBlockedActionToast());
      this.closeGameplayToolsPanel();
    } else if (activePanelId) {
      const keys = Object.entries(getPanelKeys(activePanelId, session));
      keys.find(([actionId]) => isPressed(actionId as MenuActionId))?.[1]();
    } else {
      const items = this.listItems();
      pauseMenu.clampSelectionIndex(items.length);
      const item = items[pauseMenu.store.getState().selectionIndex];
      if (isPressed("up")) pauseMenu.moveSelection(-1, items.length);
      else if (isPressed("down")) pauseMenu.moveSelection(1, items.length);
      else if (isPressed("confirm") && item) this.selectPauseMenuItem(item.id);
    }
  };

  /** With a game that couldn't be closed. */
  keepPlaying = (): void => {
    const { getActiveSession, session } = this.#dependencies;
    session.keepPlaying();
    const activeSession = getActiveSession();
    if (activeSession && this.isMenuVisible()) this.#goOn(activeSession);
  };

  /** For a shortcut. Its button, which is still held, means nothing in the menu that it opens. */
  openPauseMenu = (): void => {
    if (!this.isMenuVisible()) queueMicrotask(() => this.togglePauseMenu());
  };

  togglePauseMenu = (menuOwner?: MenuInputOrigin): void => {
    const { getActiveSession, pauseMenu, room, showToast } = this.#dependencies;
    const session = getActiveSession();
    if (!session || this.#isGameClosing()) return;
    const roomState = room.store.getState();
    const isCoordinated = canCoordinatePause(roomState);
    if (isCoordinated ? pauseMenu.store.getState().open : this.isMenuVisible()) {
      this.#goOn(session);
    } else if (!isCoordinated && isGameplayActive(session, roomState)) {
      const mayLastForever = roomState.phase === "waitingForGuest";
      if (mayLastForever) pauseMenu.openMenu({ menuOwner, ownsPause: false });
      else showToast(syncingToast);
    } else {
      pauseMenu.openMenu({ menuOwner, ownsPause: !isCoordinated });
      if (isCoordinated) room.requestSessionPauseForMenu();
      else {
        this.#changeRunState("The game didn't pause", () =>
          this.#dependencies.session.pauseSessionForMenu(session.sessionId),
        );
      }
    }
  };

  /**
   * For a panel whose content must be read first. Gives what opens it then, unless the user has gone
   * elsewhere. Over a game that runs, the menu opens with it, and pauses the game.
   */
  preparePanel = (panelId: PauseMenuPanelId): (() => void) => {
    const { pauseMenu } = this.#dependencies;
    const describePlace = () =>
      `${this.isMenuVisible()} ${pauseMenu.store.getState().activePanelId}`;
    const place = describePlace();
    return () => {
      if (describePlace() !== place) return;
      if (!this.isMenuVisible()) this.togglePauseMenu();
      if (this.isMenuVisible()) pauseMenu.openPanel(panelId);
    };
  };

  selectPauseMenuItem = (itemId: PauseMenuItemId): void => {
    const { getActiveSession, showToast } = this.#dependencies;
    const session = getActiveSession();
    if (!session) return;
    if (this.#isMultiplayerActive() && isPauseMenuItemBlocked(itemId)) {
      showToast(createBlockedActionToast());
    } else {
      this.#runItem[itemId](session);
    }
  };

  closeGameplayToolsPanel = (): void => {
    const { discControl, pauseMenu, saveStates } = this.#dependencies;
    pauseMenu.closePanel();
    saveStates.cancelOverwriteSaveStateSlot();
    discControl.clearDiscControlError();
  };

  readonly #runItem: Record<PauseMenuItemId, (session: RunnerActiveSession) => void> = {
    audio: () => this.#dependencies.pauseMenu.openPanel("audio"),
    cheats: () => this.#dependencies.cheats.openCheatsPanel(),
    close: (session) => this.#closeGame(session),
    controllers: () => {
      this.#dependencies.pauseMenu.openPanel("controllers");
      this.#dependencies.refreshControllerState();
    },
    disc: () => this.#dependencies.discControl.openDiscControlPanel(),
    "playback-speed": () => this.#dependencies.playbackSpeed.openPlaybackSpeedPanel(),
    resume: (session) => this.#goOn(session, true),
    "save-states": () => this.#dependencies.saveStates.openSaveStatesPanel(),
    screenshot: ({ sessionId }) => this.#dependencies.screenshots.captureScreenshot(sessionId),
    video: () => this.#dependencies.pauseMenu.openPanel("video"),
  };

  /**
   * Closes the menu. The game goes on where it stood still for it, or where that was asked for; that
   * of a room only with the room.
   */
  #goOn(session: RunnerActiveSession, isAskedFor = false): void {
    const { pauseMenu, room } = this.#dependencies;
    const roomState = room.store.getState();
    const resumes =
      isAskedFor || shouldResumeSessionAfterMenuClose(pauseMenu.store.getState(), session.runState);
    this.#closeMenu();
    if (canCoordinatePause(roomState)) room.requestSessionResumeForMenu();
    else if (resumes && !isGameplayActive(session, roomState)) {
      pauseMenu.setResuming(true);
      this.#changeRunState("The game didn't go on", () =>
        this.#dependencies.session.resumeSession(session.sessionId),
      );
    }
  }

  #closeGame({ sessionId }: RunnerActiveSession): void {
    const { room, session, showToast } = this.#dependencies;
    const isMultiplayer = this.#isMultiplayerActive();
    this.#closeMenu();
    if (isMultiplayer) room.leaveRoom("gameClosed");
    else attempt(showToast, "The game didn't close", () => session.closeSession(sessionId));
  }

  #closeMenu(): void {
    this.#dependencies.saveStates.cancelOverwriteSaveStateSlot();
    this.#dependencies.pauseMenu.closeMenu();
  }

  /** In the order of the presses: a slow pause must not come after the end of its menu. */
  #changeRunState(failureTitle: string, change: () => Promise<void>): void {
    const { pauseMenu, showToast } = this.#dependencies;
    const changing = this.#lastRunStateChange.then(() => attempt(showToast, failureTitle, change));
    this.#lastRunStateChange = changing;
    changing.then(() => {
      if (changing === this.#lastRunStateChange) pauseMenu.setResuming(false);
    });
  }

  /** Or doesn't, which the user is asked about: the question would lie below the menu. */
  #isGameClosing(): boolean {
    const { closeProblem, isClosing } = this.#dependencies.session.store.getState();
    return isClosing || closeProblem !== undefined;
  }

  #isMultiplayerActive(): boolean {
    const { getActiveSession, room } = this.#dependencies;
    return isGameplayActive(getActiveSession(), room.store.getState());
  }
}
