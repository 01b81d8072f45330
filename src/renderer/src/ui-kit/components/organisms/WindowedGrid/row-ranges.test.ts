/*
 * Checks which rows of a list of ten are drawn for given rows in view and in use.
 */
import { expect, test } from "vitest";
import { drawnRowRanges } from "./row-ranges.ts";

// In the last case row 3 is already in view and row 12 is past the end, so only 0 and 8 get ranges
// of their own.
test.each([
  { drawn: [[2, 6]], view: { end: 6, first: 2 }, what: "in view" },
  { drawn: [[0, 1]], view: { end: 0, first: 0 }, what: "of a list below the view" },
  { drawn: [[9, 10]], view: { end: 40, first: 30 }, what: "of a list that has got shorter" },
  {
    drawn: [
      [0, 1],
      [2, 6],
      [8, 9],
    ],
    used: [8, 0, 3, 12],
    view: { end: 6, first: 2 },
    what: "in use elsewhere",
  },
])("draws rows $what", ({ drawn, used = [], view }) => {
  expect(drawnRowRanges(view, 10, used)).toEqual(drawn);
});
