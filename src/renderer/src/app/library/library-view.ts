import type { LibraryGame } from "@retrovane/shared/library";
import { createStore, type StoreApi } from "zustand/vanilla";
import { resolveMacCompatibilityLaunchNotice } from "./launch-notices.ts";

export interface LibraryGameHoverTooltipState {
  /** The card or row that it stands beside. */
  anchor: HTMLElement;
  gameId: string;
  variant: "compact" | "detail";
}

export interface LibraryViewState {
  hoveredLibraryGameTooltip: LibraryGameHoverTooltipState | undefined;
  /** The game that waits behind the notice for Macs. */
  macCompatibilityLaunchGameId: string | undefined;
  openCardMenuGameId: string | undefined;
}

interface LibraryViewDependencies {
  findLibraryGame(gameId: string): LibraryGame | undefined;
  /** The system that this runs on. */
  platform: string;
  playLibraryGame(gameId: string): void;
}

const tooltipClearDelayMs = 90;

/** What the cards and rows of the library share. */
export class LibraryView {
  readonly store: StoreApi<LibraryViewState> = createStore(() => ({
    hoveredLibraryGameTooltip: undefined,
    macCompatibilityLaunchGameId: undefined,
    openCardMenuGameId: undefined,
  }));
  readonly #dependencies: LibraryViewDependencies;
  #clearTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(dependencies: LibraryViewDependencies) {
    this.#dependencies = dependencies;
  }

  playLibraryGame = (gameId: string): void => {
    const { findLibraryGame, platform, playLibraryGame } = this.#dependencies;
    this.clearAnyHoveredLibraryGameTooltip();
    this.store.setState({ openCardMenuGameId: undefined });
    const game = findLibraryGame(gameId);
    if (game && platform === "darwin" && resolveMacCompatibilityLaunchNotice(game)) {
      this.store.setState({ macCompatibilityLaunchGameId: gameId });
    } else {
      playLibraryGame(gameId);
    }
  };

  /** The answer to the notice for Macs. */
  continueMacLaunch = (): void => {
    const { macCompatibilityLaunchGameId: gameId } = this.store.getState();
    this.cancelMacLaunch();
    if (gameId) this.#dependencies.playLibraryGame(gameId);
  };

  cancelMacLaunch = (): void => this.store.setState({ macCompatibilityLaunchGameId: undefined });

  changeOpenCardMenu = (gameId: string, open: boolean): void => {
    this.clearAnyHoveredLibraryGameTooltip();
    const { openCardMenuGameId } = this.store.getState();
    if (open) this.store.setState({ openCardMenuGameId: gameId });
    else if (openCardMenuGameId === gameId) this.store.setState({ openCardMenuGameId: undefined });
  };

  /** Not over an open menu; rows lie so far apart that only their own is in the way. */
  setHoveredLibraryGameTooltip = (tooltip: LibraryGameHoverTooltipState): void => {
    this.clearAnyHoveredLibraryGameTooltip();
    const { openCardMenuGameId: openId } = this.store.getState();
    const isCovered = tooltip.variant === "detail" ? openId === tooltip.gameId : openId;
    if (!isCovered) this.store.setState({ hoveredLibraryGameTooltip: tooltip });
  };

  /** Later, so that the next game's tooltip takes its place without a gap. */
  clearHoveredLibraryGameTooltip = (gameId: string): void => {
    if (this.store.getState().hoveredLibraryGameTooltip?.gameId !== gameId) return;
    clearTimeout(this.#clearTimer);
    this.#clearTimer = setTimeout(this.clearAnyHoveredLibraryGameTooltip, tooltipClearDelayMs);
  };

  clearAnyHoveredLibraryGameTooltip = (): void => {
    clearTimeout(this.#clearTimer);
    if (this.store.getState().hoveredLibraryGameTooltip) {
      this.store.setState({ hoveredLibraryGameTooltip: undefined });
    }
  };
}
