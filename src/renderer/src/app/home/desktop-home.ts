/*
 * Keeps the home model in a store and sees to it that overlapping refreshes share their work. A
 * refresh marks the model as outdated and either starts a loop of loads or joins the one that
 * runs; the loop goes on until no request came in during its last load. Loaded models and local
 * updates take the same way into the store, where parts equal to the shown ones keep their
 * identity. A failed load leaves the shown model alone.
 */
import type { DesktopLibraryWatchFolder, LibraryGame } from "@retrovane/shared/library";
import type { PlatformDescriptor } from "@retrovane/shared/platform";
import { createStore, type StoreApi } from "zustand/vanilla";
import { describeFailure } from "../../plain-failures.ts";
import type { ControllerDeviceDescriptor } from "../controllers/controller-descriptor.ts";
import type { ShowToast } from "../toasts/toast-queue.ts";
import { keepEqualParts } from "./keep-equal-parts.ts";

/** What the home screen shows. */
export interface DesktopHomeModel {
  avatarServiceUrl: string | null;
  cheatsConfigured: boolean;
  connectedControllers: readonly ControllerDeviceDescriptor[];
  libraryGames: readonly LibraryGame[];
  metadataConfigured: boolean;
  /** The consoles that can be played here. */
  platformFilters: readonly PlatformDescriptor[];
  watchFolders: readonly DesktopLibraryWatchFolder[];
  /** The maker's. */
  websiteUrl: string | null;
}

export interface DesktopHomeState {
  /** Once there is one, it stays until the next has been read. */
  desktopHomeModel: DesktopHomeModel | undefined;
  /** Why the first one couldn't be read. */
  loadError: string | undefined;
  loading: boolean;
}

interface DesktopHomeDependencies {
  loadDesktopHomeModel(): Promise<DesktopHomeModel>;
  showToast: ShowToast;
}

/** Holds the home model, and reads it anew when asked. */
export class DesktopHome {
  /**
   * Loading is true before anything was asked for, so the first drawing shows a start and not a
   * failure without a reason.
   */
  readonly store: StoreApi<DesktopHomeState> = createStore(() => ({
    desktopHomeModel: undefined,
    loadError: undefined,
    loading: true,
  }));
  readonly #dependencies: DesktopHomeDependencies;
  /**
   * The promise that callers share while the loop runs; it is emptied when the loop ends, so that
   * a later call can start another.
   */
  #refresh: Promise<void> | undefined;
  #isOutdated = false;

  constructor(dependencies: DesktopHomeDependencies) {
    this.#dependencies = dependencies;
  }

  /** Ends once the model holds everything that was there when this was called. */
  refreshDesktopHomeModel = (): Promise<void> => {
    // This has to be set before the loop starts, as the loop checks it at once and would otherwise
    // load nothing.
    this.#isOutdated = true;
    this.#refresh ??= this.#loadUntilCurrent().finally(() => {
      this.#refresh = undefined;
    });
    return this.#refresh;
  };

  updateDesktopHomeModel = (update: (model: DesktopHomeModel) => DesktopHomeModel): void => {
    const { desktopHomeModel } = this.store.getState();
    // Before the first model there is nothing to update, and the change is dropped. A load that
    // ends later replaces what an update has shown.
    if (desktopHomeModel) this.#show(update(desktopHomeModel));
  };

  async #loadUntilCurrent(): Promise<void> {
    this.store.setState({ loading: true });
    while (this.#isOutdated) {
      // Cleared before the load and not after it: a request made during the wait sets it again and
      // brings another round. Clearing it afterwards would lose that request.
      this.#isOutdated = false;
      await this.#load();
    }
    this.store.setState({ loading: false });
  }

  async #load(): Promise<void> {
    const { loadDesktopHomeModel, showToast } = this.#dependencies;
    try {
      this.#show(await loadDesktopHomeModel());
    } catch (error) {
      const message = describeFailure(error);
      // With a model on screen a failure is only a passing message. Without one it becomes the
      // state that the loading screen explains, and it stays there until a load succeeds.
      if (this.store.getState().desktopHomeModel) {
        showToast({ message, title: "Library refresh failed", tone: "danger" });
      } else {
        this.store.setState({ loadError: message });
      }
    }
  }

  #show(next: DesktopHomeModel): void {
    const { desktopHomeModel: shown } = this.store.getState();
    this.store.setState({
      desktopHomeModel: keepEqualParts(shown, next),
      loadError: undefined,
    });
  }
}
