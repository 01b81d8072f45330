/*
 * Compares the native `answer` function with `FrameInput.read`, which sets the standard, for one
 * prepared input. The table is written once through `ButtonAnswers`, then asked by calling the
 * function's address as a core would. It needs a C compiler, since the native part is built into a
 * temporary folder first.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import koffi from "koffi";
import { expect, onTestFinished, test } from "vitest";
import { compileNativeParts } from "../../build.ts";
import { holdButtons } from "../../test-support/runner-process.ts";
import { createPadInput, readPads } from "../session/player-input.ts";
import { ButtonAnswers } from "./button-answers.ts";

setFlagsFromString("--expose-gc");
/**
 * The flag reaches only contexts made after it, so `gc` is taken from a new one.
 */
const collectGarbage: () => void = runInNewContext("gc");

test("cores hear on their own thread what they would hear on ours", async () => {
  const folder = await mkdtemp(path.join(tmpdir(), "retrovane-buttons-"));
  onTestFinished(() => rm(folder, { force: true, recursive: true }));
  await compileNativeParts(folder);
  const buttons = ButtonAnswers.open(folder);
  if (!buttons) throw new Error("No compiler");
  collectGarbage();
  await new Promise(setImmediate); // what isn't held any more is unloaded
  const question = koffi.proto("int16 Question(uint port, uint device, uint index, uint id)");

  const state = holdButtons(["a", "up", "r3", "l2"], [], ["b"], ["start", "cLeft"]);
  const sticks = { left: { x: -1, y: 0.25 }, right: { x: 1, y: -0.5 } };
  const players = state.players.map((player) =>
    player.playerIndex === 1 ? { ...player, analog: sticks } : player,
  );
  const pointer = { pressed: true, x: -0x8000, y: 1234 };
  const input = createPadInput(readPads({ ...state, players }), pointer);
  buttons.write(input);
  collectGarbage(); // cores go on asking for hours
  const wrong: number[][] = [];
  // Ports 4 and 99 and devices from 8 up lie outside the table, where both sides must still agree.
  for (const port of [0, 1, 2, 3, 4, 99]) {
    for (const device of [0, 1, 2, 3, 4, 5, 6, 7, 8, 0x101, 0x205]) {
      for (const index of [0, 1, 2]) {
        // Id 256 is `allButtons`, kept in the table's 17th place.
        for (const id of [...Array(16).keys(), 256]) {
          const heard = koffi.call(buttons.answer, question, port, device, index, id);
          if (heard !== input.read(port, device, index, id)) wrong.push([port, device, index, id]);
        }
      }
    }
  }
  expect(wrong).toEqual([]);
});
