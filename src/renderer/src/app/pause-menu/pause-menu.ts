import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { MenuInputOrigin } from "../gameplay-input/input-state-reader.ts";
import type { PauseMenuPanelId } from "./pause-menu-items.ts";

export interface PauseMenuState {
  /** The list of items shows while there is none. */
  activePanelId: PauseMenuPanelId | undefined;
  /** The game is about to go on: that it still counts as paused doesn't bring the menu back. */
  isResuming: boolean;
  /** Who opened the menu, where that is known. */
  menuOwner: MenuInputOrigin | undefined;
  open: boolean;
  /** The menu has paused the game, so the game goes on when it closes. */
  ownsPause: boolean;
  panelActionIndex: number;
  panelSelectionIndex: number;
  selectionIndex: number;
}

const initialState: PauseMenuState = {
  activePanelId: undefined,
  isResuming: false,
  menuOwner: undefined,
  open: false,
  ownsPause: false,
  panelActionIndex: 0,
  panelSelectionIndex: 0,
  selectionIndex: 0,
};

/**
 * What the pause menu shows and highlights. An index may lie beyond the end of its list, which can
 * shrink at any time: who uses one looks whether there is something there.
 */
export class PauseMenu {
  readonly store: StoreApi<PauseMenuState> = createStore(() => initialState);

  openMenu = ({ menuOwner, ownsPause }: { menuOwner?: MenuInputOrigin; ownsPause: boolean }) =>
    this.store.setState({ ...initialState, menuOwner, open: true, ownsPause });

  /** The next opening starts on the first item again. */
  closeMenu = (): void =>
    this.store.setState(({ selectionIndex }) => ({ ...initialState, selectionIndex }));

  setResuming = (isResuming: boolean): void => this.store.setState({ isResuming });

  resetForSessionChange = (): void => this.store.setState(initialState);

  openPanel = (activePanelId: PauseMenuPanelId, panelSelectionIndex = 0): void =>
    this.store.setState({
      activePanelId,
      panelActionIndex: 0,
      panelSelectionIndex: Math.max(0, panelSelectionIndex),
    });

  closePanel = (): void =>
    this.store.setState({ activePanelId: undefined, panelActionIndex: 0, panelSelectionIndex: 0 });

  setSelectionIndex = (selectionIndex: number): void => this.store.setState({ selectionIndex });

  clampSelectionIndex = (itemCount: number): void =>
    this.store.setState(({ selectionIndex }) => ({
      selectionIndex: Math.max(0, Math.min(selectionIndex, itemCount - 1)),
    }));

  moveSelection = (step: 1 | -1, itemCount: number): void =>
    this.store.setState(({ selectionIndex }) => ({
      selectionIndex: moveIndex(selectionIndex, step, itemCount),
    }));

  movePanelSelection = (step: 1 | -1, itemCount: number): void =>
    this.store.setState(({ panelActionIndex, panelSelectionIndex }) => ({
      panelActionIndex: itemCount > 0 ? 0 : panelActionIndex,
      panelSelectionIndex: moveIndex(panelSelectionIndex, step, itemCount),
    }));

  movePanelAction = (step: 1 | -1, itemCount: number): void =>
    this.store.setState(({ panelActionIndex }) => ({
      panelActionIndex: moveIndex(panelActionIndex, step, itemCount),
    }));

  setPanelSelectionIndex = (index: number, panelActionIndex = 0): void =>
    this.store.setState({
      panelActionIndex: Math.max(0, panelActionIndex),
      panelSelectionIndex: Math.max(0, index),
    });
}

/** A session that something else paused shows the menu, too. */
export function isPauseMenuVisible(
  { isResuming, open }: Pick<PauseMenuState, "isResuming" | "open">,
  runState: RunnerActiveSession["runState"] | undefined,
  suppressRunStatePauseMenu = false,
): boolean {
  return open || (runState === "paused" && !suppressRunStatePauseMenu && !isResuming);
}

/** To be asked before the menu closes. */
export function shouldResumeSessionAfterMenuClose(
  { ownsPause }: Pick<PauseMenuState, "ownsPause">,
  runState: RunnerActiveSession["runState"],
): boolean {
  return ownsPause || runState === "paused";
}

/** From a place beyond the end it goes on as if the list reached there. */
function moveIndex(index: number, step: 1 | -1, itemCount: number): number {
  if (itemCount <= 0) return index;
  if (step === 1) return (index + 1) % itemCount;
  return index === 0 ? itemCount - 1 : index - 1;
}
