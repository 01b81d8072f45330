/*
 * Turns a held menu direction into timed repeats; the first press itself is never returned. There
 * is no timer, so `advance` must be called regularly, and letting go or disabling forgets the hold
 * and starts the delay anew.
 */
import type { MenuActionId } from "@retrovane/shared/input";

const repeatableMenuActionIds: readonly MenuActionId[] = ["up", "down", "left", "right"];
const menuNavigationRepeatDelayMs = 280;
const menuNavigationRepeatIntervalMs = 90;

/** Repeats a held direction in the menu. */
export class MenuNavigationRepeat {
  readonly #held = new Map<MenuActionId, { heldSince: number; lastRepeatAt: number }>();

  /** The actions to repeat now. */
  advance(pressed: ReadonlySet<MenuActionId>, isEnabled: boolean): Set<MenuActionId> {
    const now = Date.now();
    const repeated = repeatableMenuActionIds.filter((actionId) => {
      if (!isEnabled || !pressed.has(actionId)) {
        this.#held.delete(actionId);
        return false;
      }
      const held = this.#held.get(actionId);
      if (!held) {
        this.#held.set(actionId, { heldSince: now, lastRepeatAt: now });
        return false;
      }
      // The first repeat comes on the first call at least 280 ms after the press, later ones at
      // least 90 ms apart.
      const isDue =
        now - held.heldSince >= menuNavigationRepeatDelayMs &&
        now - held.lastRepeatAt >= menuNavigationRepeatIntervalMs;
      if (isDue) held.lastRepeatAt = now;
      return isDue;
    });
    return new Set(repeated);
  }
}
