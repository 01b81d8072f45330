/*
 * Runs `drawNewestRawFrames` against a real frame source and a hand-driven animation clock. Each
 * number in `arriving` is one screen tick: that many frames are published, then the scheduled
 * callback runs, if there is one.
 */
import type { RawFramePayload } from "@retrovane/shared/emulation";
import { afterEach, expect, test, vi } from "vitest";
import { createRawFrameSource } from "../frames/raw-frame-source.ts";
import { drawNewestRawFrames } from "./newest-raw-frames.ts";

afterEach(() => vi.unstubAllGlobals());

/** How many frames arrive before each drawing, and which are drawn. */
test.each([
  { arriving: [1, 1, 1, 0, 1], drawn: [1, 2, 3, 4], what: "in step" },
  { arriving: [1, 2, 0, 1, 2, 0, 1], drawn: [1, 2, 3, 4, 5, 6, 7], what: "with uneven distances" },
  { arriving: [1, 5, 1, 0], drawn: [1, 5, 6, 7], what: "after a stall" },
  {
    arriving: [2, 1, 1, 1, 1, 1, 1],
    drawn: [1, 2, 3, 4, 6, 7, 8],
    what: "of a game that is faster than the screen",
  },
])("draws frames $what", ({ arriving, drawn }) => {
  let tick: FrameRequestCallback | undefined;
  vi.stubGlobal("requestAnimationFrame", (callback: FrameRequestCallback) => {
    tick = callback;
    // Not 0, which the tested code reads as nothing being scheduled.
    return 1;
  });
  const source = createRawFrameSource();
  const shown: number[] = [];
  drawNewestRawFrames(source, "a", ({ frameIndex }) => shown.push(frameIndex));
  let frameIndex = 0;
  for (const count of arriving) {
    for (let frame = 0; frame < count; frame++) {
      source.publish({ frameIndex: ++frameIndex, sessionId: "a" } as RawFramePayload);
    }
    const callback = tick;
    // Cleared before the call, because the callback may schedule the next one. After a stall,
    // frames 2 to 6 arrive at once: 5 is drawn and 6 waits for the next tick.
    tick = undefined;
    callback?.(0);
  }
  expect(shown).toEqual(drawn);
});
