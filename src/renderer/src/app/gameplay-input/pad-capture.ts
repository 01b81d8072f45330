import type { Pad } from "./gamepads.ts";
import { leastDeflection, NewPresses } from "./new-presses.ts";

/**
 * While somebody asks which button is pressed, neither the game nor its menu hears of new presses;
 * nor do they afterwards, until all of them are let go.
 */
export class PadCapture {
  #listenerCount = 0;
  readonly #pressesByPad = new Map<string, NewPresses>();

  /** Gives what ends it. */
  begin = (): (() => void) => {
    this.#listenerCount++;
    return () => {
      this.#listenerCount--;
    };
  };

  holdBack = (pad: Pad): Pad => {
    const isCapturing = this.#listenerCount > 0;
    const presses = this.#pressesByPad.get(pad.deviceId) ?? (isCapturing && new NewPresses(pad));
    if (!presses) return pad;
    const { axes, buttons } = presses.pick(pad);
    const isPressed =
      buttons.includes(true) || axes.some((value) => Math.abs(value) >= leastDeflection);
    if (!isCapturing && !isPressed) {
      this.#pressesByPad.delete(pad.deviceId);
      return pad;
    }
    this.#pressesByPad.set(pad.deviceId, presses);
    // What was held before stays so, or it would count as pressed anew in the end.
    return {
      ...pad,
      axes: pad.axes.map((value, index) =>
        axes[index] === 0 ? value : (presses.restingAxes[index] ?? 0),
      ),
      buttons: pad.buttons.map((held, index) => held && !buttons[index]),
    };
  };
}
