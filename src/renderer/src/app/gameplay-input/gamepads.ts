import type { ControllerDeviceId } from "@retrovane/shared/input";
import { readHat } from "./hats.ts";

/** A pad at one moment. */
export interface Pad {
  axes: readonly number[];
  buttons: readonly boolean[];
  deviceId: ControllerDeviceId;
  /** The axes of a hat, which is among the buttons; they only serve who is bound to them. */
  hatAxes?: readonly number[] | undefined;
  /** Held since they opened the menu together: they count as nothing else. */
  ignoredButtons: ReadonlySet<number>;
}

type GamepadList = readonly (Gamepad | null)[];

const steamVirtualPad = /vendor:\s*28de\s+product:\s*11ff/i;
const xInputPad = /xinput|microsoft\s+x-?box\s+360\s+pad/i;

/** The pads as they are now, without the double that Steam makes of a real one. */
export function readConnectedPads(): Pad[] {
  return listDistinctBrowserGamepads(readBrowserGamepads())
    .filter(({ connected }) => connected)
    .map((gamepad) => {
      const buttons = gamepad.buttons.map(({ pressed, value }) => pressed || value >= 0.5);
      const hat = readHat(gamepad);
      for (const index of hat?.buttons ?? []) buttons[index] = true;
      return {
        // A hat may rest beyond the range of an axis, which would count as pushed to its end.
        axes: gamepad.axes.map((value) => (Math.abs(value) > 1.1 ? 0 : value)),
        buttons,
        deviceId: createBrowserGamepadControllerId(gamepad),
        hatAxes: hat?.axes,
        ignoredButtons: new Set(),
      };
    });
}

export function readBrowserGamepads(): GamepadList {
  return navigator.getGamepads?.() ?? [];
}

export function listDistinctBrowserGamepads(gamepads: GamepadList): Gamepad[] {
  const present = gamepads.filter((gamepad) => gamepad !== null);
  const isDouble = ({ id }: Gamepad) => steamVirtualPad.test(id) && xInputPad.test(id);
  const hasRealPad = present.some((gamepad) => gamepad.connected && !isDouble(gamepad));
  return present.filter((gamepad) => !isDouble(gamepad) || (gamepad.connected && !hasRealPad));
}

export function createBrowserGamepadControllerId({
  id,
  index,
}: Pick<Gamepad, "id" | "index">): ControllerDeviceId {
  return `${index}:${id}`;
}
