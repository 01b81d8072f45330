import type { EmulatorInputState } from "@retrovane/shared/emulation";
import { createGameplayInputSignature, hasHeldInput } from "./emulator-input-state.ts";

const heldInputRepeatIntervalMs = 1000 / 90;

/** Lets a state through when it changed, and now and then while something is held. */
export class GameplayInputDispatchTracker {
  #signature = "";
  #sentAt = 0;

  reset(): void {
    this.#signature = "";
  }

  shouldDispatch(state: EmulatorInputState): boolean {
    const signature = createGameplayInputSignature(state);
    const now = performance.now();
    const isSame = signature === this.#signature;
    if (isSame && (!hasHeldInput(state) || now - this.#sentAt < heldInputRepeatIntervalMs)) {
      return false;
    }
    this.#signature = signature;
    this.#sentAt = now;
    return true;
  }
}
