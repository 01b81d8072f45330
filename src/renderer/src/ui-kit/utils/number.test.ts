/*
 * Tries the number helpers at their edges: values out of range or not finite, and maximums that
 * cannot be divided by.
 */
import { expect, test } from "vitest";
import { clamp, positiveMax, toPercent } from "./number.ts";

test.each([
  [5, 10, 0, 5],
  [15, 10, 0, 10],
  [Number.NaN, 2, 8, 2],
  [Number.POSITIVE_INFINITY, 2, 8, 2],
])("clamp(%d, %d, %d) is %d", (value, min, max, expected) => {
  expect(clamp(value, min, max)).toBe(expected);
});

test("a maximum that is not finite and above zero gives way to the fallback", () => {
  expect([positiveMax(0), positiveMax(-3, 10), positiveMax(Number.POSITIVE_INFINITY)]).toEqual([
    100, 10, 100,
  ]);
});

// 1 of 8 is 12.5 and rounds up to 13; a maximum of 0 gives way to 100, so 50 stays 50.
test.each([
  [1, 8, 13],
  [2, 3, 67],
  [150, undefined, 100],
  [-5, undefined, 0],
  [50, 0, 50],
  [Number.NaN, undefined, 0],
])("toPercent(%d, %s) is %d", (value, max, expected) => {
  expect(toPercent(value, max)).toBe(expected);
});
