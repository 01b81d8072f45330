/*
 * Runs the update checks, keeps their outcome in a store for the interface and decides whether the
 * notice opens. A start and a request for multiplayer go through the same check, which reads its
 * request from the memory, writes the next check time and publishes the result. The start respects
 * a reminder set by an earlier dismissal; multiplayer opens the notice regardless. A failed
 * request becomes an error message in the store.
 */
import type {
  DesktopServiceConfigurationSnapshot,
  DesktopUpdateCheckRequest,
  DesktopUpdateCheckResult,
} from "@retrovane/shared/account";
import { createStore, type StoreApi } from "zustand/vanilla";
import { describeFailure } from "../../plain-failures.ts";
import type { PageStorage } from "../services/page-storage.ts";
import { UpdateMemory } from "./update-memory.ts";

/**
 * Six hours, used for the next check as well as for the reminder.
 */
const fallbackNextCheckAfterSeconds = 21_600;

interface DesktopUpdatesState {
  checking: boolean;
  /** Why the last check failed. */
  errorMessage: string | undefined;
  /** Whether the notice is wanted. */
  open: boolean;
  /**
   * The last result that came; a later check that fails leaves it in place.
   */
  updateCheck: DesktopUpdateCheckResult | undefined;
}

interface DesktopUpdatesDependencies {
  checkDesktopUpdate(request: DesktopUpdateCheckRequest): Promise<DesktopUpdateCheckResult>;
  getDesktopServiceConfigurationSnapshot(): Promise<DesktopServiceConfigurationSnapshot>;
  storage: PageStorage;
}

export type CurrentVersionRequirementResult =
  { allowed: true } | { allowed: false; message: string };

/** Asks whether there is a newer version, and decides when the user is told. */
export class DesktopUpdates {
  readonly store: StoreApi<DesktopUpdatesState> = createStore(() => ({
    checking: false,
    errorMessage: undefined,
    open: false,
    updateCheck: undefined,
  }));
  readonly #dependencies: DesktopUpdatesDependencies;
  readonly #memory: UpdateMemory;
  #hasChecked = false;

  constructor(dependencies: DesktopUpdatesDependencies) {
    this.#dependencies = dependencies;
    this.#memory = new UpdateMemory(dependencies.storage);
  }

  /** The check that each start makes; counts once. */
  checkAtStart(): void {
    if (this.#hasChecked) return;
    // Set before the answer is there, so a start check that fails isn't made again by a second
    // call.
    this.#hasChecked = true;
    this.#check();
  }

  dismissUpdateNotice = (): void => {
    const alert = this.store.getState().updateCheck?.alert;
    // Without a reminder, an alert that can't be dismissed opens again at the next check, even if
    // its notice was closed.
    if (alert?.dismissible) {
      // Only a missing value takes the fallback; 60 gives a reminder 60,000 ms from now, and 0 one
      // that is due at once.
      const seconds = alert.remindAfterSeconds ?? fallbackNextCheckAfterSeconds;
      this.#memory.writeRemindUntil(alert.updateId, Date.now() + seconds * 1000);
    }
    this.store.setState({ open: false });
  };

  /** Players of different versions can't keep their games alike. */
  requireCurrentVersionForMultiplayer = async (): Promise<CurrentVersionRequirementResult> => {
    // Asks anew each time and doesn't rely on the result in the store.
    const updateCheck = await this.#check();
    if (!updateCheck) return { allowed: false, message: await this.#explainFailedCheck() };
    if (!updateCheck.updateAvailable) return { allowed: true };
    // Goes past the reminder. Without an alert no notice opens, but the answer is still no.
    this.#openNotice(updateCheck);
    const { latestVersion } = updateCheck.policy;
    return {
      allowed: false,
      message: `Multiplayer requires Retrovane Desktop ${latestVersion}. Install the latest version to play online.`,
    };
  };

  async #check(): Promise<DesktopUpdateCheckResult | undefined> {
    this.store.setState({ checking: true, errorMessage: undefined });
    try {
      const updateCheck = await this.#dependencies.checkDesktopUpdate(
        this.#memory.readCheckRequest(),
      );
      this.#memory.writeNextCheckAt(resolveNextCheckAt(updateCheck));
      // Must come before the notice opens, which draws its alert and release from this result.
      this.store.setState({ updateCheck });
      if (this.#shouldShowNotice(updateCheck)) this.#openNotice(updateCheck);
      return updateCheck;
    } catch (error) {
      this.store.setState({ errorMessage: describeFailure(error) });
      return undefined;
    } finally {
      // Runs after success and failure alike, so checking doesn't stay on.
      this.store.setState({ checking: false });
    }
  }

  #shouldShowNotice({ alert, updateAvailable }: DesktopUpdateCheckResult): boolean {
    if (!updateAvailable || !alert) return false;
    return !alert.dismissible || this.#memory.isReminderDue(alert.updateId);
  }

  #openNotice({ alert }: DesktopUpdateCheckResult): void {
    if (!alert) return;
    this.#memory.writeLastSeenId(alert.updateId);
    this.store.setState({ open: true });
  }

  async #explainFailedCheck(): Promise<string> {
    // If the addresses can't be read either, the answer falls back to the message about the
    // connection.
    const addresses = await this.#dependencies
      .getDesktopServiceConfigurationSnapshot()
      .catch(() => undefined);
    return addresses && !addresses.protectedClientBaseUrl
      ? "Multiplayer needs Retrovane's online service, which isn't set up on this computer."
      : "Retrovane could not verify the current desktop version. Check your connection and try again.";
  }
}

function resolveNextCheckAt({ checkedAt, policy }: DesktopUpdateCheckResult): number {
  // A date that can't be parsed gives NaN, which falls through to the current time.
  const time = Date.parse(checkedAt) || Date.now();
  const { nextCheckAfterSeconds } = policy;
  // Zero and negative delays take the fallback, so the next check doesn't fall due right away.
  const seconds = nextCheckAfterSeconds > 0 ? nextCheckAfterSeconds : fallbackNextCheckAfterSeconds;
  return time + seconds * 1000;
}
