import type { EmulatorPointerState } from "@retrovane/shared/emulation";

const pointerReleaseHoldMs = 90;

/** Where the game's touch screen is pressed. A release is shown for a moment, so that the game sees it. */
export class PointerInput {
  #state: EmulatorPointerState | null = null;
  #expiresAt = Number.POSITIVE_INFINITY;

  setPointerState = (state: EmulatorPointerState): void => {
    this.#state = state;
    this.#expiresAt = state.pressed
      ? Number.POSITIVE_INFINITY
      : performance.now() + pointerReleaseHoldMs;
  };

  clearPointerState = (): void => {
    if (this.#state) this.setPointerState({ ...this.#state, pressed: false });
  };

  readPointerState = (): EmulatorPointerState | null => {
    if (performance.now() >= this.#expiresAt) this.#state = null;
    return this.#state;
  };
}
