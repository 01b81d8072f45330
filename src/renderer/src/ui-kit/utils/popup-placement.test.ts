/*
 * Places popups beside invented anchor boxes, 24 px high, and compares the resulting pixels with
 * numbers worked out by hand.
 */
import { expect, test } from "vitest";
import {
  estimateOptionWidth,
  placePopover,
  placeSearchResults,
  placeSelectList,
} from "./popup-placement.ts";

const viewport = { width: 1000, height: 700 };

function box(left: number, top: number, width: number, height = 24) {
  return { left, top, right: left + width, bottom: top + height };
}

test("a select list opens below while 160 px are left there, else on the larger side", () => {
  // The box ends at 500, which leaves 700 - 500 - 12 = 188 below. That is enough, and less the gap
  // of 6 it gives the height of 182.
  expect(placeSelectList(box(40, 476, 100), viewport, 160)).toMatchObject({
    top: 506,
    maxHeight: 182,
  });
  // Here only 138 are left below and 514 above, so the list flips and its height stops at the
  // limit of 280.
  expect(placeSelectList(box(40, 526, 100), viewport, 160)).toMatchObject({
    bottom: 180,
    maxHeight: 280,
  });
  // Below there are 104 and above only 48, so it stays below, and the height of 98 is raised to
  // 120.
  expect(placeSelectList(box(40, 60, 100), { width: 1000, height: 200 }, 160)).toMatchObject({
    top: 90,
    maxHeight: 120,
  });
});

test("a select list is as wide as its longest label asks, within limits", () => {
  const width = (characters: number) =>
    placeSelectList(box(40, 40, 100), viewport, estimateOptionWidth(characters)).width;
  // The labels ask for 134, 294 and 694, and the limits of 160 and 360 catch the first and the
  // last.
  expect([width(10), width(30), width(80)]).toEqual([160, 294, 360]);
});

test("a popover is kept inside the window and flips when its side is too low", () => {
  expect(placePopover(box(200, 40, 80), { width: 400, height: 700 }, "bottom-start", 500)).toEqual(
    expect.objectContaining({ left: 12, width: 376 }),
  );
  // Only 88 are left above, short of the 120 a popover needs there, so it opens below. Its right
  // edge meets the anchor's: 680 - 200 = 480.
  expect(placePopover(box(600, 100, 80), viewport, "top-end", 200)).toMatchObject({
    left: 480,
    top: 130,
  });
  expect(placePopover(box(600, 600, 80), viewport, "bottom-start", 200)).toMatchObject({
    bottom: 106,
    maxHeight: 320,
  });
});

test("search results flip above a low box and stay clear of the right edge", () => {
  expect(placeSearchResults(box(100, 576, 300), viewport, 320)).toMatchObject({
    bottom: 130,
    maxHeight: 320,
  });
  expect(placeSearchResults(box(800, 40, 300), viewport, 320)).toMatchObject({
    left: 688,
    width: 300,
  });
  // The box is 140 wide, but the results take at least 280: 1000 - 12 - 280 = 708.
  expect(placeSearchResults(box(850, 40, 140), viewport, 320).left).toBe(708);
});
