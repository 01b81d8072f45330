import type { Pad } from "./gamepads.ts";
import type { HeldInput } from "./input-state-reader.ts";

/** A pressed pedal that is let go needs no longer for the way to its other end, where it rests. */
const longestWayBackMs = 500;

/**
 * Keeps from the menu what was held when it opened, or when its pad was plugged in, until that is let
 * go. Pedals, throttles and broken sticks rest at an end.
 */
export class MenuGate {
  #heldBack: HeldInput = { keys: new Set(), pads: [] };
  /** The end at which each axis was last held back. */
  readonly #ends = new Map<string, { heldAt: number; value: number }>();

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
      return pad && earlier && this.#keepHeld(pad, earlier, pressThreshold);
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

  /** The pad with what is held on it since earlier. */
  #keepHeld(pad: Pad, earlier: Pad, pressThreshold: number): Pad {
    const isAtEnd = (value: number) => Math.abs(value) >= pressThreshold;
    const axes = pad.axes.map((value, index) => {
      const before = earlier.axes[index] ?? 0;
      const end = this.#ends.get(`${pad.deviceId} ${index}`);
      const isStillThere = isAtEnd(before) && value * before > 0;
      const isBackAtRest =
        end && value * end.value < 0 && performance.now() - end.heldAt < longestWayBackMs;
      if (!isAtEnd(value) || !(isStillThere || isBackAtRest)) return 0;
      this.#ends.set(`${pad.deviceId} ${index}`, { heldAt: performance.now(), value });
      return value;
    });
    const buttons = pad.buttons.map((isHeld, index) => isHeld && earlier.buttons[index] === true);
    return { ...pad, axes, buttons };
  }
}

function leaveOut(pad: Pad, heldBack: Pad | undefined): Pad {
  return {
    ...pad,
    axes: pad.axes.map((value, index) => (heldBack?.axes[index] ? 0 : value)),
    buttons: pad.buttons.map((isHeld, index) => isHeld && !heldBack?.buttons[index]),
  };
}
