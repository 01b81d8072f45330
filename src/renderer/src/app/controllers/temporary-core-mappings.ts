/*
 * Keeps button overrides in a store that the interface can subscribe to. Applying and resetting
 * share one filter that drops the entry to be replaced, and applying then appends the new one. An
 * override names its own session and system, whereas a reset takes them from the active session
 * and does nothing without one.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import {
  type ControllerDeviceId,
  findUniqueControllerDeviceIdMatch,
  type TemporaryCoreMappingOverride,
} from "@retrovane/shared/input";
import { createStore, type StoreApi } from "zustand/vanilla";

/**
 * What decides whether one override replaces another. The core and the bindings play no part.
 */
type Identity = Pick<
  TemporaryCoreMappingOverride,
  "controllerId" | "playerIndex" | "sessionId" | "systemId"
>;

/** Buttons that mean something else until the running game ends. */
export class TemporaryCoreMappings {
  readonly store: StoreApi<{ overrides: readonly TemporaryCoreMappingOverride[] }> = createStore(
    () => ({ overrides: [] }),
  );
  readonly #getActiveSession: () => RunnerActiveSession | undefined;

  constructor(getActiveSession: () => RunnerActiveSession | undefined) {
    this.#getActiveSession = getActiveSession;
  }

  resetForSessionChange(): void {
    // Setting even an empty list would notify the subscribers, so nothing is set when there is
    // nothing to clear.
    if (this.store.getState().overrides.length > 0) this.store.setState({ overrides: [] });
  }

  applyTemporaryCoreMappingOverride = (override: TemporaryCoreMappingOverride): void =>
    this.store.setState({ overrides: [...this.#listOthers(override), override] });

  resetTemporaryCoreMappingOverride = (
    playerIndex: number,
    controllerId: ControllerDeviceId,
  ): void => {
    const session = this.#getActiveSession();
    if (!session) return;
    const { platformId: systemId, sessionId } = session;
    this.store.setState({
      overrides: this.#listOthers({ controllerId, playerIndex, sessionId, systemId }),
    });
  };

  #listOthers({ controllerId, playerIndex, sessionId, systemId }: Identity) {
    const { overrides } = this.store.getState();
    // Narrowed to the game first, so that an entry of another session is neither matched nor
    // dropped.
    const ofGame = overrides.filter((it) => it.sessionId === sessionId && it.systemId === systemId);
    const replaced = findTemporaryCoreMapping(ofGame, playerIndex, controllerId);
    // Compares by reference. Without a match `replaced` is undefined and all entries stay.
    return overrides.filter((it) => it !== replaced);
  }
}

/** Also for a pad that was plugged in anew, as in the game. */
export function findTemporaryCoreMapping(
  overrides: readonly TemporaryCoreMappingOverride[],
  playerIndex: number,
  controllerId: ControllerDeviceId | undefined,
): TemporaryCoreMappingOverride | undefined {
  return findUniqueControllerDeviceIdMatch(
    controllerId,
    overrides.filter((it) => it.playerIndex === playerIndex),
    (it) => it.controllerId,
  );
}
