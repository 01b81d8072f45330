/*
 * Asks one input object about four players and a pointer, the way a core does: by port, device,
 * index and id. Each row of the table holds one such question and its answer.
 */
import { expect, test } from "vitest";
import { holdButtons } from "../../test-support/runner-process.ts";
import { createPadInput, readPads } from "./player-input.ts";

const joypad = 1;
const analog = 5;
const pointer = 6;
const allButtons = 256;

test("gives cores each player's buttons, sticks and the pointer by their numbers", () => {
  // "menu" has no number among the cores' buttons, so the first player's mask holds "a" alone, 1
  // << 8.
  const state = holdButtons(["a", "menu"], ["cUp"], ["z"], ["start", "r3"]);
  const [first] = state.players;
  // Half of 32767 is 16383.5, which rounds to the 16384 expected below.
  if (first) first.analog = { left: { x: -1, y: 0.5 }, right: { x: 0, y: 0 } };
  // The pointer's x lies one beyond the range and comes back as -32767.
  state.pointer = { pressed: true, x: -32768, y: 32767 };
  const input = createPadInput(readPads(state), state.pointer);

  for (const [port, device, index, id, expected] of [
    [0, joypad, 0, 8, 1], // a
    [0, joypad, 0, 0, 0], // b
    [0, joypad, 0, allButtons, 1 << 8],
    [2, joypad, 0, 12, 1], // z is where cores expect the second left trigger
    [3, joypad, 0, allButtons, -0x8000 | (1 << 3)], // 16 bits with a sign
    [4, joypad, 0, allButtons, 0],
    [0, analog, 0, 0, -32767],
    [0, analog | (2 << 8), 0, 1, 16384], // a variant of the device
    [1, analog, 1, 1, -32767], // cUp pushes the right stick
    [0, analog, 1, 1, 0],
    [0, pointer, 0, 0, -32767],
    [0, pointer, 0, 1, 32767],
    [0, pointer, 0, 2, 1],
    [1, pointer, 0, 2, 0],
  ] as const) {
    // The question stands on both sides so that a failure shows which row it was.
    expect([port, device, index, id, input.read(port, device, index, id)]).toEqual([
      port,
      device,
      index,
      id,
      expected,
    ]);
  }
});
