import type { Pad } from "./gamepads.ts";
import type { HeldInput } from "./input-state-reader.ts";

/**
 * Keeps from the menu what was held when it opened, or when its pad was plugged in, until that is let
 * go. Pedals, throttles and broken sticks rest at an end.
 */
export class MenuGate {
  #heldBack: HeldInput = { keys: new Set(), pads: [] };

  /** To be called at each tick. Gives what may steer the menu. */
  pass(held: HeldInput, isMenuVisible: boolean, pressThreshold: number): HeldInput {
    const { keys, pads } = held;
    if (!isMenuVisible) {
      this.#heldBack = { keys: new Set(keys), pads };
      return held;
    }
    const before = this.#heldBack;
    const heldBack = pads.map((pad) => {
      const earlier = before.pads.find((it) => it?.deviceId === pad?.deviceId) ?? pad;
      return pad && earlier && keepHeld(pad, earlier, pressThreshold);
    });
    this.#heldBack = {
      keys: new Set([...before.keys].filter((code) => keys.has(code))),
      pads: heldBack,
    };
    return {
      keys: new Set([...keys].filter((code) => !before.keys.has(code))),
      pads: pads.map((pad, index) => pad && leaveOut(pad, heldBack[index])),
    };
  }
}

/** The pad with what is held on it since earlier. */
function keepHeld(pad: Pad, earlier: Pad, pressThreshold: number): Pad {
  const isAtSameEnd = (value: number, before = 0) =>
    value * before > 0 && Math.min(Math.abs(value), Math.abs(before)) >= pressThreshold;
  return {
    ...pad,
    axes: pad.axes.map((value, index) => (isAtSameEnd(value, earlier.axes[index]) ? value : 0)),
    buttons: pad.buttons.map((isHeld, index) => isHeld && earlier.buttons[index] === true),
  };
}

function leaveOut(pad: Pad, heldBack: Pad | undefined): Pad {
  return {
    ...pad,
    axes: pad.axes.map((value, index) => (heldBack?.axes[index] ? 0 : value)),
    buttons: pad.buttons.map((isHeld, index) => isHeld && !heldBack?.buttons[index]),
  };
}
