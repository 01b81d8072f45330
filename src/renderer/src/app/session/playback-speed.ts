/*
 * Holds the chosen speed in a store and passes a new choice on to the running game. The store
 * changes before the game has answered, and goes back if the game refuses. Cycling takes the same
 * path as choosing, whereas syncPlaybackSpeed changes the store alone.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import { type DesktopGameSpeed, desktopGameSpeeds } from "@retrovane/shared/settings";
import { createStore, type StoreApi } from "zustand/vanilla";
import { describeFailure } from "../../plain-failures.ts";
import type { DesktopServices } from "../services/desktop-services.ts";
import type { ShowToast } from "../toasts/toast-queue.ts";

export interface PlaybackSpeedDependencies extends Pick<DesktopServices, "setPlaybackSpeed"> {
  getActiveSession(): RunnerActiveSession | undefined;
  openPlaybackSpeedPanel(activePlaybackSpeed: DesktopGameSpeed): void;
  showToast: ShowToast;
}

/** How fast the running game runs. */
export class PlaybackSpeed {
  readonly store: StoreApi<{ activePlaybackSpeed: DesktopGameSpeed }> = createStore(() => ({
    activePlaybackSpeed: "1x",
  }));
  readonly #dependencies: PlaybackSpeedDependencies;

  constructor(dependencies: PlaybackSpeedDependencies) {
    this.#dependencies = dependencies;
  }

  /** Notes the speed that a game was started with. */
  syncPlaybackSpeed = (activePlaybackSpeed: DesktopGameSpeed): void => {
    this.store.setState({ activePlaybackSpeed });
  };

  selectPlaybackSpeed = async (gameSpeed: DesktopGameSpeed): Promise<void> => {
    const { getActiveSession, setPlaybackSpeed, showToast } = this.#dependencies;
    const session = getActiveSession();
    // Without a game the store stays as it was, so cycling has no effect either.
    if (!session) return;
    // Read before the store is overwritten, as a failure goes back to it. If a second choice is
    // made while the first is pending, the first one's failure finds another speed in the store
    // and leaves it.
    const { activePlaybackSpeed } = this.store.getState();
    this.syncPlaybackSpeed(gameSpeed);
    try {
      await setPlaybackSpeed(session.sessionId, gameSpeed);
      showToast({
        message: `Playback speed is now ${gameSpeed}.`,
        title: "Speed updated",
        tone: "violet",
      });
    } catch (error) {
      // A later choice stands.
      if (this.store.getState().activePlaybackSpeed === gameSpeed) {
        this.syncPlaybackSpeed(activePlaybackSpeed);
      }
      const message = describeFailure(error);
      showToast({ message, title: "Speed change failed", tone: "danger" });
    }
  };

  cyclePlaybackSpeed = (): Promise<void> => {
    const index = desktopGameSpeeds.indexOf(this.store.getState().activePlaybackSpeed);
    // The remainder leads from the last speed back to the first: with four speeds, index 3 gives 4
    // % 4 = 0. A speed that isn't in the list has index -1 and so also leads to the first.
    const next = desktopGameSpeeds[(index + 1) % desktopGameSpeeds.length];
    return this.selectPlaybackSpeed(next ?? "1x");
  };

  openPlaybackSpeedPanel = (): void =>
    this.#dependencies.openPlaybackSpeedPanel(this.store.getState().activePlaybackSpeed);
}
