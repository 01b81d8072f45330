import type { ControllerDeviceId } from "@retrovane/shared/input";
import type { Pad } from "./gamepads.ts";
import { isChordHeld } from "./input-state-reader.ts";

interface PadState {
  buttons: readonly boolean[];
  /** What does nothing until all of it is let go. */
  ignored: ReadonlySet<number>;
}

/**
 * On most pads Select and Start are Menu when they are held together, and then do nothing else until
 * both are let go. In the menu the first waits for the second: alone it acts when it is let go.
 */
export class MenuChordGuard {
  readonly #states = new Map<string, PadState>();

  /** Many pads are switched off by holding Start, which then is never let go. */
  forgetAllBut(connectedIds: readonly ControllerDeviceId[]): void {
    for (const deviceId of this.#states.keys()) {
      if (!connectedIds.includes(deviceId)) this.#states.delete(deviceId);
    }
  }

  apply(pad: Pad, chords: readonly (readonly number[])[], isMenuVisible: boolean): Pad {
    const { buttons, deviceId } = pad;
    const before = this.#states.get(deviceId) ?? { buttons, ignored: new Set<number>() };
    const pressedInMenu = isMenuVisible
      ? chords.flat().filter((index) => buttons[index] && !before.buttons[index])
      : [];
    const together = chords.filter((chord) => isChordHeld(chord, pad)).flat();
    const ignored = new Set([...before.ignored, ...pressedInMenu, ...together]);
    if ([...ignored].some((index) => buttons[index])) {
      this.#states.set(deviceId, { buttons, ignored });
      return { ...pad, ignoredButtons: ignored };
    }
    this.#states.set(deviceId, { buttons, ignored: new Set() });
    const [alone, ...others] = ignored;
    if (alone === undefined || others.length > 0 || !isMenuVisible) return pad;
    return { ...pad, buttons: buttons.map((isHeld, index) => isHeld || index === alone) };
  }
}
