/*
 * Checks the wheel arithmetic, the glides and the choice of the area to scroll without depending
 * on layout or time. Areas carry fixed sizes, and requested frames wait in an array until
 * `runFrames` calls them, so a whole glide finishes synchronously.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { createGlides, getTargetBase } from "./glides.ts";
import { findBoundaryScrollTarget, findScrollTarget } from "./scroll-target.ts";
import { normalizeWheelDelta } from "./wheel-event.ts";

let frames: FrameRequestCallback[];

beforeEach(() => {
  document.body.replaceChildren();
  frames = [];
  // `push` returns the new length, which serves as the frame's id.
  vi.stubGlobal("requestAnimationFrame", (frame: FrameRequestCallback) => frames.push(frame));
});

/** An area of 100 px whose content is `height` high, and whose offsets are whole pixels. */
function scrollArea(height: number, parent: Element = document.body): HTMLElement {
  const area = document.createElement("div");
  area.style.overflowY = "auto";
  let top = 0;
  Object.defineProperties(area, {
    clientHeight: { value: 100 },
    scrollHeight: { value: height, writable: true },
    scrollTop: {
      get: () => top,
      set: (value: number) => {
        // Rounding makes the last small steps vanish, which a glide has to survive to reach its
        // target.
        top = Math.round(value);
      },
    },
  });
  parent.append(area);
  return area;
}

function runFrames(): number {
  let count = 0;
  // A step queues its successor while this loop runs; the limit keeps a glide that never rests
  // from hanging the test.
  while (frames.length > 0 && count < 200) {
    frames.shift()?.(0);
    count++;
  }
  return count;
}

test.each([
  [
    { deltaY: 3, deltaMode: 1 },
    { x: 0, y: 96 },
  ],
  [{ deltaY: 5000 }, { x: 0, y: 1200 }],
  [
    { deltaY: -1, deltaMode: 2 },
    { x: 0, y: -100 },
  ],
  [
    { deltaY: 50, shiftKey: true },
    { x: 50, y: 0 },
  ],
  [
    { deltaY: 50, deltaX: 5, shiftKey: true },
    { x: 5, y: 50 },
  ],
])("a wheel of %o moves by %o", (wheel, expected) => {
  // Three lines of 32 px make 96, 5000 is capped at 1200, and a page is the area's 100 px. Shift
  // turns the wheel sideways only where `deltaX` is 0.
  const event = { deltaX: 0, deltaMode: 0, shiftKey: false, ...wheel };
  expect(normalizeWheelDelta(event, scrollArea(1000))).toEqual(expected);
});

test("a step moves in part at once, glides to its whole, and then rests", () => {
  const area = scrollArea(1000);
  createGlides().glide({ node: area, x: 0, y: 100 });
  expect(area.scrollTop).toBe(38);
  // The offsets run 38, 64, 79, 88, 93, 96, 98, 99, and the eighth frame sets 100.
  expect(runFrames()).toBeLessThan(20);
  expect(area.scrollTop).toBe(100);
});

test("content that gets shorter during a glide ends it at the new end", () => {
  const area = scrollArea(1000);
  createGlides().glide({ node: area, x: 0, y: 800 });
  // The range drops from 900 to 300 while the area stands at 304, 38 % of the way to 800.
  Object.assign(area, { scrollHeight: 400 });
  runFrames();
  expect(area.scrollTop).toBe(300);
});

test("a running glide is lengthened ahead and turned round behind", () => {
  // For a step of 50 the target 96 lies ahead of 40; for -50 it lies behind, so the position
  // counts.
  expect([getTargetBase(40, 96, 50), getTargetBase(40, 96, -50)]).toEqual([96, 40]);
});

test("an area at its end hands the wheel to the one around it, which settles in the end", () => {
  const outer = scrollArea(1000);
  const inner = scrollArea(300, outer);
  inner.scrollTop = 200;
  expect(findScrollTarget(inner, 0, 50)?.node).toBe(outer);
  expect(findScrollTarget(inner, 0, -50)?.node).toBe(inner);
  // The range is 900, and the last pixel before an end already counts as the end.
  outer.scrollTop = 899;
  expect(findScrollTarget(inner, 0, 50)).toBeUndefined();
  expect(findBoundaryScrollTarget(inner, 0, 50)?.node).toBe(inner);
});

test("a wheel over a dialog does not move the area that the dialog covers", () => {
  const covered = scrollArea(1000);
  const dialog = document.createElement("div");
  covered.append(dialog);
  expect(findScrollTarget(dialog, 0, 50)?.node).toBe(covered);
  // The search upwards stops at a fixed element, before it gets to `covered`.
  dialog.style.position = "fixed";
  expect(findScrollTarget(dialog, 0, 50)).toBeUndefined();
  expect(findScrollTarget(scrollArea(300, dialog), 0, 50)?.node).not.toBe(covered);
});
