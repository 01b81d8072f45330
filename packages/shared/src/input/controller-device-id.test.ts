/*
 * Tables of cases for matching controller ids with and without a slot number in front: first two
 * ids against each other, then one id against a list of candidates.
 */
import { expect, test } from "vitest";
import {
  controllerDeviceIdsExactOrStableLegacyMatch,
  findUniqueControllerDeviceIdMatch,
} from "./controller-device-id.ts";

test.each([
  ["0:Pad", "0:Pad", true],
  ["0:Pad", "Pad", true],
  ["Pad", "1:Pad", true],
  ["0:Pad", "1:Pad", false],
  ["Pad", "Pad2", false],
  ["12:34:Pad", "34:Pad", false],
  ["keyboard", "keyboard", true],
  [null, "keyboard", false],
  [null, undefined, false],
])("%s and %s are the same controller: %s", (first, second, expected) => {
  expect(controllerDeviceIdsExactOrStableLegacyMatch(first, second)).toBe(expected);
});

// A lone namesake in another slot is accepted, two are refused as ambiguous, and an exact id wins
// even beside a namesake.
test.each([
  ["1:Pad", ["0:Pad", "Other"], "0:Pad"],
  ["1:Pad", ["0:Pad", "2:Pad"], undefined],
  ["1:Pad", ["0:Pad", "1:Pad"], "1:Pad"],
  [null, ["0:Pad"], undefined],
])("%s among %j is %s", (id, candidates, expected) => {
  expect(findUniqueControllerDeviceIdMatch(id, candidates, (it) => it)).toBe(expected);
});
