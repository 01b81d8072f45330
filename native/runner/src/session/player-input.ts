import type {
  EmulatorInputState,
  EmulatorPlayerInputState,
  EmulatorPointerState,
  EmulatorStickState,
} from "@retrovane/shared/emulation";
import type { EmulatorButtonId } from "@retrovane/shared/input";
import { allButtons, Device } from "../core/core-interface.ts";
import type { FrameInput } from "../core/loaded-core.ts";

/** The number by which cores ask for a button. */
const buttonNumbers: Partial<Record<EmulatorButtonId, number>> = {
  b: 0,
  y: 1,
  select: 2,
  start: 3,
  up: 4,
  down: 5,
  left: 6,
  right: 7,
  a: 8,
  x: 9,
  l: 10,
  r: 11,
  l2: 12,
  z: 12,
  r2: 13,
  l3: 14,
  r3: 15,
};
const fullTravel = 0x7fff;

/** What one player does during a frame, in the numbers that cores read. */
export interface Pad {
  buttons: number;
  /** Left and right stick, x before y. */
  sticks: readonly [number, number, number, number];
}

export const idlePad: Pad = { buttons: 0, sticks: [0, 0, 0, 0] };
export const noInput: FrameInput = { read: () => 0 };

export function isUsed({ buttons, sticks }: Pad): boolean {
  return buttons !== 0 || sticks.some((travel) => travel !== 0);
}

/** Gives each player's pad by the player's index. */
export function readPads({ players }: EmulatorInputState): Pad[] {
  const pads: Pad[] = [];
  for (const player of players) pads[player.playerIndex] = readPad(player);
  return pads;
}

export function createPadInput(
  pads: readonly (Pad | undefined)[],
  pointer: EmulatorPointerState | null = null,
): FrameInput {
  return {
    read(port, device, index, id) {
      // The upper bits of a device tell variants of one kind apart.
      switch (device & 0xff) {
        case Device.joypad: {
          const buttons = pads[port]?.buttons ?? 0;
          return id === allButtons ? (buttons << 16) >> 16 : (buttons >> id) & 1;
        }
        case Device.analog:
          if (index > 1) return (((pads[port]?.buttons ?? 0) >> id) & 1) * fullTravel;
          return pads[port]?.sticks[index * 2 + id] ?? 0;
        case Device.pointer:
          if (!pointer || port !== 0 || index !== 0) return 0;
          if (id > 1) return pointer.pressed ? 1 : 0;
          return Math.max(id === 0 ? pointer.x : pointer.y, -fullTravel);
        default:
          return 0;
      }
    },
  };
}

function readPad(player: EmulatorPlayerInputState): Pad {
  const pressed = new Set<EmulatorButtonId>();
  let buttons = 0;
  for (const button of player.buttons) {
    if (!button.pressed) continue;
    pressed.add(button.buttonId);
    const number = buttonNumbers[button.buttonId];
    if (number !== undefined) buttons |= 1 << number;
  }
  // Cores read the C buttons as the right stick pushed all the way.
  const cButtons = {
    x: Number(pressed.has("cRight")) - Number(pressed.has("cLeft")),
    y: Number(pressed.has("cDown")) - Number(pressed.has("cUp")),
  };
  const { left, right } = player.analog;
  const rightStick = right.x === 0 && right.y === 0 ? cButtons : right;
  return { buttons, sticks: [...travel(left), ...travel(rightStick)] };
}

function travel(stick: EmulatorStickState): [number, number] {
  return [toTravel(stick.x), toTravel(stick.y)];
}

function toTravel(value: number): number {
  return Math.round(Math.min(Math.max(value, -1), 1) * fullTravel);
}
