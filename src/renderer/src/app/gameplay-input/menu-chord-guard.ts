import type { Pad } from "./gamepads.ts";
import { isChordHeld } from "./input-state-reader.ts";

/**
 * Buttons that open the menu together mean nothing else, from then until all of them are released:
 * they neither confirm nor go back, and don't reach the game.
 */
export class MenuChordGuard {
  readonly #ignoredByPad = new Map<string, Set<number>>();

  apply(pads: readonly Pad[], chords: readonly (readonly number[])[]): Pad[] {
    return pads.map((pad) => {
      const ignored = this.#ignoredByPad.get(pad.deviceId) ?? new Set();
      for (const chord of chords) {
        if (isChordHeld(chord, pad)) for (const index of chord) ignored.add(index);
      }
      if (![...ignored].some((index) => pad.buttons[index])) ignored.clear();
      this.#ignoredByPad.set(pad.deviceId, ignored);
      return { ...pad, ignoredButtons: ignored };
    });
  }
}
