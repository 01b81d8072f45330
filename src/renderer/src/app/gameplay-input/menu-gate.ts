import type { Pad } from "./gamepads.ts";
import type { HeldInput } from "./input-state-reader.ts";

/** A stick that was let go stands still for so long, also a worn one. A pedal only passes the middle. */
const shortestRestMs = 50;
const largestTremble = 0.05;
/** The middle ends here, as a part of the way to where a direction is pressed. */
const middle = 0.8;

/**
 * Keeps from the menu what was held when it opened, or when its pad was plugged in, until that is let
 * go. Pedals, throttles and broken sticks rest at an end.
 */
export class MenuGate {
  #heldKeys: readonly string[] = [];
  #pads = new Map<string, PadGate>();

  /** To be called at each tick. Gives what may steer the menu. */
  pass({ keys, pads }: HeldInput, isMenuVisible: boolean, pressThreshold: number): HeldInput {
    this.#heldKeys = [...keys].filter((code) => !isMenuVisible || this.#heldKeys.includes(code));
    const before = this.#pads;
    this.#pads = new Map();
    return {
      keys: new Set([...keys].filter((code) => !this.#heldKeys.includes(code))),
      pads: pads.map((pad) => {
        if (!pad) return undefined;
        const gate = before.get(pad.deviceId) ?? new PadGate(pad);
        this.#pads.set(pad.deviceId, gate);
        return gate.pass(pad, isMenuVisible, pressThreshold);
      }),
    };
  }
}

class PadGate {
  #axes: readonly { isLetGo: boolean; since: number; value: number }[] = [];
  #heldButtons: readonly boolean[];

  constructor({ buttons }: Pad) {
    this.#heldButtons = buttons;
  }

  pass(pad: Pad, isMenuVisible: boolean, pressThreshold: number): Pad {
    const now = performance.now();
    this.#heldButtons = pad.buttons.map(
      (isHeld, index) => isHeld && (!isMenuVisible || this.#heldButtons[index] === true),
    );
    this.#axes = pad.axes.map((value, index) => {
      const before = this.#axes[index];
      const isStill = before && Math.abs(value - before.value) <= largestTremble;
      const rest = isStill ? before : { since: now, value };
      const isAtRest =
        Math.abs(value) < pressThreshold * middle && now - rest.since >= shortestRestMs;
      return { ...rest, isLetGo: isAtRest || (isMenuVisible && before?.isLetGo === true) };
    });
    return {
      ...pad,
      axes: pad.axes.map((value, index) => (this.#axes[index]?.isLetGo ? value : 0)),
      buttons: pad.buttons.map((isHeld, index) => isHeld && !this.#heldButtons[index]),
    };
  }
}
