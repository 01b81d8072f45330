/*
 * Checks isRightButtonA with ids that carry a slot number in front: pads of one maker go by their
 * known mapping, others by their layout, and a GameCube pad is an exception within its layout.
 */
import { expect, test } from "vitest";
import { isRightButtonA } from "./controller-descriptor.ts";

test.each([
  ["0:Pro Controller (STANDARD GAMEPAD Vendor: 057e Product: 2009)", true],
  ["0:8BitDo SN30 Pro (Vendor: 2dc8 Product: 6001)", true],
  ["0:8BitDo Ultimate C (STANDARD GAMEPAD Vendor: 2dc8 Product: 3015)", false],
  ["0:8BitDo Unheard Of (Vendor: 2dc8 Product: ffff)", false],
  ["0:Nintendo GameCube Controller (Vendor: 057e Product: 0337)", false],
  ["0:Xbox Wireless Controller (STANDARD GAMEPAD Vendor: 045e Product: 0b13)", false],
  ["keyboard", false],
])("on %s A is the right button: %s", (controllerId, expected) => {
  expect(isRightButtonA(controllerId)).toBe(expected);
});
