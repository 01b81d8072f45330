import type { Pad } from "../session/player-input.ts";

const stickAxes = 4;
const length = 2 + stickAxes * 2;

/** The bytes in which a pad travels to the other players. */
export function encodePad({ buttons, sticks }: Pad): number[] {
  const bytes = Buffer.alloc(length);
  bytes.writeUInt16LE(buttons);
  for (const [axis, travel] of sticks.entries()) bytes.writeInt16LE(travel, 2 + axis * 2);
  return [...bytes];
}

/** Null for bytes that no pad was written as. */
export function decodePad(payload: unknown): Pad | null {
  if (!Array.isArray(payload) || payload.length !== length) return null;
  const bytes = Buffer.from(payload);
  const readAxis = (axis: number) => bytes.readInt16LE(2 + axis * 2);
  return {
    buttons: bytes.readUInt16LE(),
    sticks: [readAxis(0), readAxis(1), readAxis(2), readAxis(3)],
  };
}
