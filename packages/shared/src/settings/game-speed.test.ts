/*
 * Checks that current speeds pass unchanged, older spellings are translated, and anything else,
 * numbers and null included, becomes normal speed.
 */
import { expect, test } from "vitest";
import { normalizeDesktopGameSpeed } from "./game-speed.ts";

test.each([
  ["1.5x", "1.5x"],
  [".5x", "0.5x"],
  ["0-5x", "0.5x"],
  ["1-25x", "1x"],
  ["1.25x", "1x"],
  ["1-5x", "1.5x"],
  ["3x", "1x"],
  [2, "1x"],
  [null, "1x"],
])("a stored speed of %j is %s", (stored, speed) => {
  expect(normalizeDesktopGameSpeed(stored)).toBe(speed);
});
