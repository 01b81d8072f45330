import type { Pad } from "./gamepads.ts";

const leastDeflection = 0.4;

/**
 * While somebody asks which button is pressed, neither the game nor its menu hears of the pads; nor
 * do they afterwards, until everything that was pressed is let go.
 */
export class PadCapture {
  #listenerCount = 0;
  /** How the axes of the pads that were captured stood at first: triggers may rest at one end. */
  readonly #restingAxes = new Map<string, readonly number[]>();

  /** Gives what ends it. */
  begin = (): (() => void) => {
    this.#listenerCount++;
    return () => {
      this.#listenerCount--;
    };
  };

  holdBack = (pad: Pad): Pad => {
    const restingAxes = this.#restingAxes.get(pad.deviceId);
    if (this.#listenerCount > 0) {
      if (!restingAxes) this.#restingAxes.set(pad.deviceId, pad.axes);
    } else {
      const isMoved = pad.axes.some(
        (value, index) =>
          Math.abs(value) >= leastDeflection &&
          Math.abs(value - (restingAxes?.[index] ?? 0)) >= leastDeflection,
      );
      if (!restingAxes || !(isMoved || pad.buttons.includes(true))) {
        this.#restingAxes.delete(pad.deviceId);
        return pad;
      }
    }
    return { ...pad, axes: [], buttons: [] };
  };
}
