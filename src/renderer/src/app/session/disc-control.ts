/*
 * Reads which discs the running game has, changes the one in the drive and keeps the outcome for
 * the panel. Opening the panel and choosing a disc share one request method, which sets the
 * loading flag, stores the snapshot or the error, and drops answers for a session that is no
 * longer active. A result of undefined means that there is nothing to report.
 */
import type {
  DiscControlSnapshot,
  DiscImage,
  RunnerActiveSession,
} from "@retrovane/shared/emulation";
import { createStore, type StoreApi } from "zustand/vanilla";
import { describeFailure } from "../../plain-failures.ts";
import type { DesktopServices } from "../services/desktop-services.ts";
import type { ShowToast } from "../toasts/toast-queue.ts";

export interface DiscControlState {
  discControlErrorMessage: string | undefined;
  discControlLoading: boolean;
  discControlSnapshot: DiscControlSnapshot | undefined;
}

export interface DiscControlDependencies
  extends Pick<DesktopServices, "getDiscControlSnapshot" | "setDiscImage"> {
  getActiveSession(): RunnerActiveSession | undefined;
  openDiscControlPanel(): void;
  showToast: ShowToast;
}

const initialState: DiscControlState = {
  discControlErrorMessage: undefined,
  discControlLoading: false,
  discControlSnapshot: undefined,
};

/** The discs of the running game, and which one is in the drive. */
export class DiscControl {
  readonly store: StoreApi<DiscControlState> = createStore(() => initialState);
  readonly #dependencies: DiscControlDependencies;

  constructor(dependencies: DiscControlDependencies) {
    this.#dependencies = dependencies;
  }

  /**
   * Also ends a loading state whose request belonged to the old session, since that request no
   * longer touches the store.
   */
  resetForSessionChange(): void {
    this.store.setState(initialState);
  }

  /** The panel opens at once and shows that it reads. */
  openDiscControlPanel = async (): Promise<void> => {
    if (!this.#dependencies.getActiveSession()) return;
    this.#dependencies.openDiscControlPanel();
    // If reading fails, an older snapshot is removed, so the panel doesn't show discs that
    // couldn't be confirmed. The function is handed over without its object and must not need it
    // as this.
    await this.#request("Disc control failed", this.#dependencies.getDiscControlSnapshot, {
      discControlSnapshot: undefined,
    });
  };

  selectDiscImage = async (imageIndex: number): Promise<void> => {
    // One request at a time: a choice made during a read or another change is ignored, not queued.
    if (this.store.getState().discControlLoading) return;
    const { setDiscImage, showToast } = this.#dependencies;
    // Without changes for the failure case, a failed disc change leaves the last known snapshot in
    // place.
    const snapshot = await this.#request("Disc change failed", (sessionId) =>
      setDiscImage(sessionId, imageIndex),
    );
    if (!snapshot) return;
    // The drive may report another disc than the one asked for.
    const disc = snapshot.images.find((it) => it.imageIndex === snapshot.currentImageIndex);
    // If the reported index matches no image, the requested one is named, counted from one: index
    // 1 becomes "Disc 2".
    const label = disc ? createDiscImageLabel(disc) : `Disc ${imageIndex + 1}`;
    showToast({ message: `${label} is inserted.`, title: "Disc changed", tone: "success" });
  };

  clearDiscControlError = (): void => {
    this.store.setState({ discControlErrorMessage: undefined });
  };

  async #request(
    failureTitle: string,
    ask: (sessionId: string) => Promise<DiscControlSnapshot>,
    changesOnFailure: Partial<DiscControlState> = {},
  ): Promise<DiscControlSnapshot | undefined> {
    const sessionId = this.#dependencies.getActiveSession()?.sessionId;
    if (!sessionId) return undefined;
    // Compares ids rather than objects, as the session object may be replaced while the same game
    // runs on.
    const isCurrent = () => this.#dependencies.getActiveSession()?.sessionId === sessionId;
    // An earlier error disappears as soon as a new request starts, not only when it succeeds.
    this.store.setState({ discControlErrorMessage: undefined, discControlLoading: true });
    try {
      const discControlSnapshot = await ask(sessionId);
      if (!isCurrent()) return undefined;
      this.store.setState({ discControlLoading: false, discControlSnapshot });
      return discControlSnapshot;
    } catch (error) {
      // An error from a session that has ended is neither stored nor shown as a toast.
      if (!isCurrent()) return undefined;
      const message = describeFailure(error);
      this.store.setState({
        ...changesOnFailure,
        discControlErrorMessage: message,
        discControlLoading: false,
      });
      this.#dependencies.showToast({ message, title: failureTitle, tone: "danger" });
      return undefined;
    }
  }
}

/**
 * A label of blanks counts as none; any other is returned as it is, with its spaces.
 */
export function createDiscImageLabel({ imageIndex, label, path }: DiscImage): string {
  if (label?.trim()) return label;
  // Takes the part after the last slash of either kind: "/games/b.chd" gives "b.chd". A path that
  // ends in a slash gives an empty name and falls through to the disc number.
  return (path?.trim() && path.split(/[\\/]/).at(-1)) || `Disc ${imageIndex + 1}`;
}
