/*
 * Keeps the connected pads and the stored settings in a store and tells the user when a pad comes
 * or goes. Pads are read again on browser events and at an interval while start is active;
 * settings and mapping are read once by start and whenever refreshInputMappingProfile is called.
 * Loads may overlap, so both refreshes number their calls and drop answers that come too late. A
 * new list of pads is compared with the one before, announced, and then used to retire toasts
 * about pads that are back.
 */
import {
  type DesktopControllerSettingsSnapshot,
  type DesktopInputMappingProfile,
  migrateDesktopControllerSettingsSnapshot,
  pairControllers,
} from "@retrovane/shared/input";
import type { PlatformId } from "@retrovane/shared/platform";
import { createStore, type StoreApi } from "zustand/vanilla";
import { resolveDefaultInputMappingProfileForPlatform } from "../gameplay-input/nintendo64-input-mapping.ts";
import type { ShowToast, ToastQueue } from "../toasts/toast-queue.ts";
import type { ControllerDeviceDescriptor } from "./controller-descriptor.ts";
import type { ControllerRuntimeStateSnapshot } from "./controller-repository.ts";

export interface ControllerInputProfileState {
  connectedControllers: readonly ControllerDeviceDescriptor[];
  /** Null while none are stored. */
  controllerSettings: DesktopControllerSettingsSnapshot | null;
  /** What buttons mean while no settings are stored; null where the settings' own defaults say it. */
  inputMappingProfile: DesktopInputMappingProfile | null;
}

export interface ControllerInputProfileDependencies {
  dismissToastByKey: ToastQueue["dismissToastByKey"];
  getActivePlatformId(): PlatformId | null;
  loadControllerSettings(): Promise<DesktopControllerSettingsSnapshot | null>;
  loadInputMappingProfile(): Promise<DesktopInputMappingProfile | null>;
  loadControllerState(): Promise<ControllerRuntimeStateSnapshot>;
  retireToast: ToastQueue["retireToast"];
  showToast: ShowToast;
}

type Change = "connected" | "disconnected";

const controllerInputProfilePollIntervalMs = 2000;
/** Systems report a pad in steps: the last ones know its name and battery. */
const hotplugRefreshDelaysMs = [0, 100, 250, 750, 1500, 3000];

/** Which pads there are, and what is stored for them. */
export class ControllerInputProfile {
  readonly store: StoreApi<ControllerInputProfileState> = createStore(() => ({
    connectedControllers: [],
    controllerSettings: null,
    inputMappingProfile: null,
  }));
  readonly #dependencies: ControllerInputProfileDependencies;
  /**
   * The last accepted state as JSON. The empty text means that there was none yet, as no state is
   * written that way.
   */
  #shownState = "";
  #newestStateRefresh = 0;
  /**
   * The number of the newest refresh whose answer was accepted, which can lag behind the number
   * given out last.
   */
  #shownStateRefresh = 0;
  #newestMappingRefresh = 0;
  /**
   * Pads that were told to be gone and haven't come back, by the ids they had then.
   */
  #lostIds: readonly string[] = [];

  constructor(dependencies: ControllerInputProfileDependencies) {
    this.#dependencies = dependencies;
  }

  /** Follows the pads until the returned step is called. */
  start(): () => void {
    const refresh = () => this.refreshControllerState();
    // The timers still to fire; each one leaves the set when it does, so that stopping clears just
    // the rest.
    const delayed = new Set<ReturnType<typeof setTimeout>>();
    // One event leads to six reads within three seconds. Those that find nothing new end early in
    // refreshControllerState.
    const refreshRepeatedly = () => {
      for (const delayMs of hotplugRefreshDelaysMs) {
        const timer = setTimeout(() => {
          delayed.delete(timer);
          refresh();
        }, delayMs);
        delayed.add(timer);
      }
    };
    // A single abort removes the listeners from both window and document.
    const listeners = new AbortController();
    const { signal } = listeners;
    for (const type of ["gamepadconnected", "gamepaddisconnected", "focus"]) {
      window.addEventListener(type, refreshRepeatedly, { signal });
    }
    document.addEventListener("visibilitychange", refreshRepeatedly, { signal });
    // Catches what no event reports, such as a changed battery label.
    const poll = setInterval(refresh, controllerInputProfilePollIntervalMs);
    refresh();
    this.refreshInputMappingProfile();
    return () => {
      listeners.abort();
      clearInterval(poll);
      for (const timer of delayed) clearTimeout(timer);
    };
  }

  refreshControllerState = async (): Promise<void> => {
    const refresh = ++this.#newestStateRefresh;
    // A failed load counts as no answer: the pads shown stay, and the next refresh tries again.
    const state = await this.#dependencies.loadControllerState().catch(() => undefined);
    // One that waited for the runner may come after a newer one.
    if (!state || refresh < this.#shownStateRefresh) return;
    // If refresh 5 was accepted and 4 answers late, 4 is dropped. If 4 answers first it is shown,
    // and 5 replaces it later, so a slow newest load doesn't hold up the others.
    this.#shownStateRefresh = refresh;
    const shownState = JSON.stringify(state);
    // The whole state is compared, so a new battery label updates the store too, though no toast
    // follows from it.
    if (shownState === this.#shownState) return;
    // Has to be read before the next line overwrites the text.
    const isFirst = this.#shownState === "";
    this.#shownState = shownState;
    const { connectedControllers: before } = this.store.getState();
    const { connectedControllers } = state;
    this.store.setState({ connectedControllers });
    // Pads that were there from the beginning are no news.
    if (isFirst) return;
    // Compared by id, so a pad that moves from slot 1 to slot 0 counts as arrived and as gone.
    const arrived = listMissing(connectedControllers, before);
    const gone = listMissing(before, connectedControllers);
    for (const controller of arrived) this.#announce(controller, "connected");
    for (const controller of gone) this.#announce(controller, "disconnected");
    // Comes last because a pad that has just changed slots got its "disconnected" toast a moment
    // ago, and that one has to exist before it can be retired.
    this.#forgetReturned(arrived, gone);
  };

  /** Reads what the buttons mean in the running game, or in one of the given console. */
  refreshInputMappingProfile = async (
    platformId = this.#dependencies.getActivePlatformId(),
  ): Promise<void> => {
    // Stricter than for the pads: just the newest call may write, since an older one may have been
    // made for another platform.
    const refresh = ++this.#newestMappingRefresh;
    const { loadControllerSettings, loadInputMappingProfile } = this.#dependencies;
    // Both are read together, and if either fails neither is written, so the settings and the
    // mapping in the store belong to the same read.
    const stored = await Promise.all([loadControllerSettings(), loadInputMappingProfile()]).catch(
      () => undefined, // what counted goes on to count
    );
    if (!stored || refresh !== this.#newestMappingRefresh) return;
    const [controllerSettings, storedProfile] = stored;
    // A default made for the platform goes before the stored profile.
    this.store.setState({
      controllerSettings,
      inputMappingProfile:
        resolveDefaultInputMappingProfileForPlatform(platformId) ?? storedProfile,
    });
  };

  /** A pad may come back in another slot. */
  #forgetReturned(
    arrived: readonly ControllerDeviceDescriptor[],
    gone: readonly ControllerDeviceDescriptor[],
  ): void {
    const listIds = (controllers: typeof arrived) => controllers.map(({ id }) => id);
    // Includes the pads gone in this very refresh, so that a mere change of slot is recognized as
    // well.
    const lostIds = [...this.#lostIds, ...listIds(gone)];
    // The values are the old ids, which the toasts were keyed with: when "0:Pad" arrives and
    // "1:Pad" is lost, "1:Pad" is what has to be retired.
    const returnedIds = [...pairControllers(listIds(arrived), lostIds, (id) => id).values()];
    const { retireToast } = this.#dependencies;
    for (const id of returnedIds) retireToast(createToastKey("disconnected", id));
    // Pads still away are remembered for a later refresh.
    this.#lostIds = lostIds.filter((id) => !returnedIds.includes(id));
  }

  #announce({ batteryLabel, id, label }: ControllerDeviceDescriptor, change: Change): void {
    const isConnected = change === "connected";
    const { dismissToastByKey, showToast } = this.#dependencies;
    // The news that it is connected is no longer true, so it goes at once. The opposite case is
    // left to #forgetReturned, as a returning pad may have another id.
    if (!isConnected) dismissToastByKey(createToastKey("connected", id));
    showToast({
      dedupeKey: createToastKey(change, id),
      icon: isConnected ? "controllerConnected" : "controllerDisconnected",
      message: batteryLabel ? `${label} · ${batteryLabel}` : label,
      title: `Controller ${change}`,
      tone: isConnected ? "success" : "warning",
    });
  }
}

/**
 * Showing, dismissing and retiring a toast all build the key here; they find the same toast only
 * if change and id are the same.
 */
function createToastKey(change: Change, id: string): string {
  return `controller-${change}:${id}`;
}

/** What counts before the user has ever changed a controller's settings. */
export function createFallbackControllerSettingsSnapshot(): DesktopControllerSettingsSnapshot {
  return migrateDesktopControllerSettingsSnapshot({});
}

/**
 * Gives the connected pads of the first list that aren't connected in the second. A pad that is
 * still listed but with isConnected false therefore counts as gone. Swapping the two lists turns
 * the pads that arrived into those that left.
 */
function listMissing(
  controllers: readonly ControllerDeviceDescriptor[],
  others: readonly ControllerDeviceDescriptor[],
): ControllerDeviceDescriptor[] {
  const otherIds = others.filter(({ isConnected }) => isConnected).map(({ id }) => id);
  return controllers.filter(({ id, isConnected }) => isConnected && !otherIds.includes(id));
}
