/*
 * Table tests for `readShapedGamepadAxisAnalogContribution`: each row pushes a two-axis stick to x
 * and y, reads its first axis in the positive direction and compares the contribution to three
 * decimals. The reader's deadzone is 0.18 throughout, which counts where a target has none of its
 * own.
 */
import {
  axisSource,
  type EmulatorAnalogTarget,
  mapSystemControlToEmulatorAnalogTarget,
} from "@retrovane/shared/input";
import { expect, test } from "vitest";
import { type AxisSource, readShapedGamepadAxisAnalogContribution } from "./analog-shaping.ts";

const plain: EmulatorAnalogTarget = { axis: "x", direction: 1, stickId: "left" };
const ofConsole = (control: string) =>
  mapSystemControlToEmulatorAnalogTarget(control) as EmulatorAnalogTarget;
const right = axisSource(0, 1) as AxisSource;
const diagonal = Math.SQRT1_2;

// A row without `gives` expects undefined, not 0. The reader's deadzone turns 0.5 into (0.5 -
// 0.18) / 0.82 = 0.3902. On the N64 a full push sideways gives 0.9, and the same distance on the
// diagonal gives 0.9 × 0.7071 = 0.6364 on this axis.
test.each([
  { name: "N64 half", target: ofConsole("n64StickRight"), x: 0.5, y: 0, gives: 0.2669 },
  { name: "N64 full", target: ofConsole("n64StickRight"), x: 1, y: 0, gives: 0.9 },
  { name: "N64 at its deadzone", target: ofConsole("n64StickRight"), x: 0.08, y: 0 },
  {
    name: "N64 diagonal",
    target: ofConsole("n64StickRight"),
    x: diagonal,
    y: diagonal,
    gives: 0.6364,
  },
  {
    name: "GameCube diagonal",
    target: ofConsole("gamecubeMainStickRight"),
    x: 1,
    y: 1,
    gives: 0.6067,
  },
  {
    name: "PSP diagonal",
    target: ofConsole("pspAnalogRight"),
    x: diagonal,
    y: diagonal,
    gives: 0.82,
  },
  { name: "the reader's deadzone", target: plain, x: 0.5, y: 0, gives: 0.3902 },
  { name: "a raw axis", target: { ...plain, analogDeadzone: 0 }, x: 0.3, y: 0.9, gives: 0.3 },
  { name: "the other direction", target: plain, x: -1, y: 0 },
  { name: "a broken axis", target: plain, x: Number.NaN, y: 0 },
  {
    name: "a snap to the cardinal direction",
    target: { ...plain, analogCardinalScale: 0.8, analogCardinalSnapThreshold: 0.9 },
    x: 0.95,
    y: 0.02,
    gives: 0.8,
  },
])("$name gives $gives", ({ gives, target, x, y }) => {
  const value = readShapedGamepadAxisAnalogContribution(right, target, [x, y], 0.18);
  if (gives === undefined) expect(value).toBeUndefined();
  else expect(value).toBeCloseTo(gives, 3);
});
