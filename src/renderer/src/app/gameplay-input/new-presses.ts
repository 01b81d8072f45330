import type { Pad } from "./gamepads.ts";

/** From here on a stick counts as pressed where somebody is asked for a button. */
export const leastDeflection = 0.4;
/** Sticks drift, and rest a little off their centre. */
export const leastMovement = 0.25;

/** Tells what is pressed on a pad since a moment from what was held then, until that is let go. */
export class NewPresses {
  /** Triggers may rest at one end. */
  readonly restingAxes: readonly number[];
  #heldSinceBefore: readonly boolean[];

  constructor({ axes, buttons }: Pad) {
    this.restingAxes = axes;
    this.#heldSinceBefore = buttons;
  }

  /** The pad with the new presses alone. To be called at each tick. */
  pick(pad: Pad): Pad {
    this.#heldSinceBefore = pad.buttons.map(
      (isHeld, index) => isHeld && this.#heldSinceBefore[index] === true,
    );
    return {
      ...pad,
      axes: pad.axes.map((value, index) => {
        const movedOutwards = (value - (this.restingAxes[index] ?? 0)) * Math.sign(value);
        return movedOutwards >= leastMovement ? value : 0;
      }),
      buttons: pad.buttons.map((isHeld, index) => isHeld && !this.#heldSinceBefore[index]),
    };
  }
}
