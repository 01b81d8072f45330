import type { DesktopServiceConfigurationSnapshot } from "@retrovane/shared/account";
import { createStore, type StoreApi } from "zustand/vanilla";
import type { DesktopServices } from "../services/desktop-services.ts";
import type { ShowToast } from "../toasts/toast-queue.ts";

export type AppSettingsPageId =
  | "about"
  | "audioVideo"
  | "backups"
  | "bios"
  | "clips"
  | "controllers"
  | "feedback"
  | "gameplay"
  | "library"
  | "netplay"
  | "services";

export const defaultAppSettingsPageId: AppSettingsPageId = "library";

interface SettingsDialogState {
  isOpen: boolean;
  pageId: AppSettingsPageId;
  /** What went wrong on the page that is shown. */
  errorMessage: string | null;
  appVersion: string | null;
  serviceConfiguration: DesktopServiceConfigurationSnapshot | null;
}

interface SettingsDialogDependencies
  extends Pick<DesktopServices, "getAppVersion" | "getDesktopServiceConfigurationSnapshot"> {
  showToast: ShowToast;
}

/** Who leaves a page sooner may not have seen what failed on it. */
const readingTimeMs = 1_500;

/** Which page of the settings is open, and what failed on it. */
export class SettingsDialog {
  readonly store: StoreApi<SettingsDialogState> = createStore(() => ({
    appVersion: null,
    errorMessage: null,
    isOpen: false,
    pageId: defaultAppSettingsPageId,
    serviceConfiguration: null,
  }));
  readonly #dependencies: SettingsDialogDependencies;
  /** Counts the times that a page was opened or left. */
  #visit = 0;
  #saveFailedAt = Number.NEGATIVE_INFINITY;

  constructor(dependencies: SettingsDialogDependencies) {
    this.#dependencies = dependencies;
  }

  /** Without a page: the one that was shown last. */
  open = (pageId = this.store.getState().pageId): void => {
    this.#go({ isOpen: true, pageId });
    const { getAppVersion, getDesktopServiceConfigurationSnapshot } = this.#dependencies;
    getAppVersion().then((appVersion) => this.store.setState({ appVersion }), ignore);
    getDesktopServiceConfigurationSnapshot().then(
      (serviceConfiguration) => this.store.setState({ serviceConfiguration }),
      ignore,
    );
  };

  close = (): void => this.#go({ isOpen: false });

  selectPage = (pageId: AppSettingsPageId): void => this.#go({ pageId });

  showError = (errorMessage: string | null): void => this.store.setState({ errorMessage });

  /** A failure stands on the page; once that is left, nobody needs to hear of it. */
  load = (action: () => Promise<unknown>, failure: string): Promise<boolean> => {
    const visit = this.#visit;
    return succeeds(action, () => {
      if (visit === this.#visit) this.showError(failure);
    });
  };

  /** A failure stands on the page, or is told by a toast when the page was left meanwhile. */
  save = (
    action: () => Promise<unknown>,
    describe: (error: unknown) => string,
  ): Promise<boolean> => {
    const visit = this.#visit;
    this.showError(null);
    return succeeds(action, (error) => {
      const isStillThere = visit === this.#visit;
      (isStillThere ? this.showError : this.#tellOutside)(describe(error));
      if (isStillThere) this.#saveFailedAt = Date.now();
    });
  };

  #tellOutside = (message: string): void =>
    this.#dependencies.showToast({ message, title: "Not saved", tone: "danger" });

  #go(state: Partial<SettingsDialogState>): void {
    const { errorMessage } = this.store.getState();
    if (errorMessage && Date.now() - this.#saveFailedAt < readingTimeMs) {
      this.#tellOutside(errorMessage);
    }
    this.#visit++;
    this.store.setState({ ...state, errorMessage: null });
  }
}

async function succeeds(
  action: () => Promise<unknown>,
  onFailure: (error: unknown) => void,
): Promise<boolean> {
  try {
    await action();
    return true;
  } catch (error) {
    onFailure(error);
    return false;
  }
}

function ignore(): void {}
