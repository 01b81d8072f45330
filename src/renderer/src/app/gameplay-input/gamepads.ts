import type { ControllerDeviceId } from "@retrovane/shared/input";

/** A pad at one moment. */
export interface Pad {
  axes: readonly number[];
  buttons: readonly boolean[];
  deviceId: ControllerDeviceId;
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
    .map((gamepad) => ({
      axes: gamepad.axes,
      buttons: gamepad.buttons.map(({ pressed, value }) => pressed || value >= 0.5),
      deviceId: createBrowserGamepadControllerId(gamepad),
      ignoredButtons: new Set(),
    }));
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
