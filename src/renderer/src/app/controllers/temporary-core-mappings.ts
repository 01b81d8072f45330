import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import type { ControllerDeviceId, TemporaryCoreMappingOverride } from "@retrovane/shared/input";
import { createStore, type StoreApi } from "zustand/vanilla";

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

  #listOthers(identity: Identity): TemporaryCoreMappingOverride[] {
    return this.store
      .getState()
      .overrides.filter(
        (it) =>
          it.sessionId !== identity.sessionId ||
          it.systemId !== identity.systemId ||
          it.playerIndex !== identity.playerIndex ||
          it.controllerId !== identity.controllerId,
      );
  }
}
