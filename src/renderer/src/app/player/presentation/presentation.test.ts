/*
 * Checks the pure arithmetic of the presentation: frame sizes for each scaling and shape, the
 * tolerance against small changes, and the mapping of page positions to touch coordinates.
 */
import { expect, test } from "vitest";
import { calculateFramePresentationSize, stabilizeFramePresentationSize } from "./frame-size.ts";
import { createEmulatorPointerStateFromClientPosition } from "./pointer-position.ts";

const snes = { frameHeight: 224, frameWidth: 256, platformId: "snes" } as const;
const n64 = { frameHeight: 480, frameWidth: 640, platformId: "n64" } as const;

// The container is 1000 x 800 throughout. Whole steps of 224 rows fit three times, hence 672. A
// frame width of 512 changes nothing for snes, as the console's shape decides. The gba rows use
// the frame's shape, 800 * 256 / 224 = 914, and with a height of 0 fall back to 4 / 3, hence 750.
test.each([
  { ...snes, aspectRatio: "source", scaling: "fit", size: [914, 800] },
  { ...snes, aspectRatio: "source", scaling: "integer", size: [768, 672] },
  { ...snes, aspectRatio: "source", scaling: "stretch", size: [1000, 800] },
  { ...snes, aspectRatio: "wide", scaling: "fit", size: [1000, 562] },
  { ...snes, aspectRatio: "wide", scaling: "integer", size: [1000, 672] },
  { ...n64, aspectRatio: "source", scaling: "fit", size: [1000, 750] },
  { ...n64, platformId: "psp", aspectRatio: "source", scaling: "fit", size: [1000, 566] },
  { ...snes, frameWidth: 512, aspectRatio: "source", scaling: "fit", size: [914, 800] },
  { ...snes, frameWidth: 512, aspectRatio: "source", scaling: "integer", size: [768, 672] },
  { ...snes, platformId: "gba", aspectRatio: "source", scaling: "fit", size: [914, 800] },
  {
    ...snes,
    platformId: "gba",
    frameHeight: 0,
    aspectRatio: "source",
    scaling: "fit",
    size: [1000, 750],
  },
] as const)(
  "a $platformId frame of $frameWidth x $frameHeight, $scaling and $aspectRatio, fills $size",
  ({ aspectRatio, scaling, size, ...frame }) => {
    const container = { containerHeight: 800, containerWidth: 1000 };
    const videoSettings = { aspectRatio, scaling };
    const result = calculateFramePresentationSize({ ...container, ...frame, videoSettings });
    expect([result.width, result.height]).toEqual(size);
  },
);

test("the picture keeps its size until the change adds up", () => {
  let state = stabilizeFramePresentationSize(undefined, { height: 100, width: 100 }, "a");
  // 101 to 104 lie within 4 of 100 and are held back. 105 is taken, and 106 is then measured
  // against 105, so it is held back too.
  const widths = [101, 103, 104, 105, 106].map((width) => {
    state = stabilizeFramePresentationSize(state, { height: 100, width }, "a");
    return state.size.width;
  });
  expect(widths).toEqual([100, 100, 100, 105, 105]);
  // Only 1 away from 105, but another key takes the new size at once.
  state = stabilizeFramePresentationSize(state, { height: 100, width: 104 }, "b");
  expect(state.size.width).toBe(104);
});

test.each([
  { at: 100, gives: -32768 },
  { at: 0, gives: -32768 },
  { at: 200, gives: 0 },
  { at: 400, gives: 32767 },
])("a touch at $at is $gives", ({ at, gives }) => {
  // The height of 0 makes y 0 wherever the touch is. At 200 the touch is halfway, and -0.5 rounds
  // to a negative zero, which `toEqual` would tell from 0.
  const bounds = { height: 0, left: 100, top: 0, width: 200 };
  const state = createEmulatorPointerStateFromClientPosition(at, 5, bounds, true);
  expect(state).toEqual({ pressed: true, x: gives, y: 0 });
});
