/**
 * Describes console pictures as stacks of filled SVG paths, each layer naming a tone instead of a
 * colour. Small helpers turn positions and sizes into path text, and since each shape is closed
 * and starts with an absolute move, results can be joined with + to share one tone. Later layers
 * cover earlier ones, so a screen has to come after the body it lies on. The helpers must stay
 * above the table, which calls them while the module loads.
 */
export type PictureTone = "light" | "middle" | "dark" | "accent";

/** What is filled, from back to front, on a square of 24 by 24. */
export type ConsolePicture = readonly (readonly [tone: PictureTone, path: string])[];

/**
 * Draws a rectangle clockwise, with x and y as its outer top left corner. For box(4, 2, 16, 9.5,
 * 1.5) the pen starts at 5.5 2, runs 13 right, turns to 20 3.5, runs 6.5 down and comes back round
 * the other two sides. As cross lays two boxes over each other in the same direction, their shared
 * middle stays filled under SVG's default nonzero rule.
 */
const box = (x: number, y: number, width: number, height: number, radius = 0) => {
  // The straight parts are what two corners leave of a side, so the radius must not exceed half
  // the shorter side: a height of 2 with radius 1.5 would make v -1, and that edge would run
  // backwards.
  const [h, v] = [width - 2 * radius, height - 2 * radius];
  // A quarter circle from where the pen is, the signs of dx and dy picking the corner. With radius
  // 0 it ends where it starts, which SVG leaves out, so the corner is square.
  const corner = (dx: number, dy: number) => `a${radius} ${radius} 0 0 1 ${dx} ${dy}`;
  return [
    `M${x + radius} ${y}h${h}${corner(radius, radius)}v${v}${corner(-radius, radius)}`,
    `h${-h}${corner(-radius, -radius)}v${-v}${corner(radius, -radius)}z`,
  ].join("");
};

/**
 * Takes two half circles, as a single arc that ends where it starts draws nothing. dot(12, 11, 7)
 * goes from 5 11 through the bottom to 19 11 and back over the top. That is anticlockwise, against
 * the direction of box, so under the nonzero rule a dot over a box in the same path would cut a
 * hole: give it a layer of its own.
 */
const dot = (x: number, y: number, radius: number) =>
  `M${x - radius} ${y}a${radius} ${radius} 0 1 0 ${2 * radius} 0a${radius} ${radius} 0 1 0 ${-2 * radius} 0z`;

/** A direction pad around its middle. */
const cross = (x: number, y: number, reach: number, half = reach / 3) =>
  box(x - reach, y - half, 2 * reach, 2 * half) + box(x - half, y - reach, 2 * half, 2 * reach);

/** Each shows what its console is known by: some the console, some what one held in the hands. */
export const consolePictures = {
  "dreamcast-console": [
    [
      "light",
      "M6 4h12c3 0 5 2.500 5 6c0 5-1.500 10-4 10c-2 0-2.500-3-4-4h-6c-1.500 1-2 4-4 4c-2.500 0-4-5-4-10c0-3.500 2-6 5-6z",
    ],
    ["dark", box(9, 4, 6, 7, 1) + dot(5.5, 9.5, 2.3)],
    ["accent", box(10, 5.5, 4, 4) + dot(18.5, 9.5, 2.3)],
  ],
  "ds-console": [
    ["light", box(4, 2, 16, 9.5, 1.5)],
    ["middle", box(4, 12.5, 16, 9.5, 1.5)],
    ["accent", box(7.5, 3.8, 9, 6)],
    ["dark", box(7.5, 14.2, 9, 6)],
  ],
  "3ds-console": [
    ["middle", box(2, 2, 20, 10, 1.5)],
    ["accent", box(4, 3.8, 16, 6.5)],
    ["light", box(2, 13, 20, 9, 1.5)],
    ["dark", box(8.5, 14.5, 7, 6) + dot(5.2, 16.2, 1.6) + dot(18.8, 17.5, 1.6)],
  ],
  "gamecube-console": [
    ["light", "M12 3l9 4.500l-9 4.500l-9-4.500z"],
    ["accent", "M3 8.700l8.400 4.200v9l-8.400-4.200z"],
    ["middle", "M21 8.700l-8.400 4.200v9l8.400-4.200z"],
    ["dark", "M12 5.200l4.600 2.300l-4.600 2.300l-4.600-2.300z"],
  ],
  "wii-console": [
    ["light", box(7.5, 1, 9, 22, 2)],
    ["dark", cross(12, 5.8, 2.6)],
    ["accent", dot(12, 11.8, 2)],
    ["middle", dot(9.8, 16, 0.9) + dot(12, 16, 0.9) + dot(14.2, 16, 0.9)],
  ],
  "gamegear-console": [
    ["middle", box(1, 5, 22, 14, 4)],
    ["light", box(7.5, 7, 9, 10, 1)],
    ["dark", box(8.8, 8.5, 6.4, 6)],
    ["light", cross(4.3, 12, 2.2)],
    ["accent", dot(19.7, 10, 1.5) + dot(19.2, 14, 1.5)],
  ],
  "gameboy-console": [
    [
      "light",
      "M6 1h12a1.500 1.500 0 0 1 1.500 1.500v16.500a4 4 0 0 1-4 4h-9.500a1.500 1.500 0 0 1-1.500-1.500v-19a1.500 1.500 0 0 1 1.500-1.500z",
    ],
    ["dark", box(6.5, 3, 11, 9, 1) + cross(8.7, 16.5, 2.5)],
    ["accent", box(8.5, 4.5, 7, 6) + dot(16.5, 15.3, 1.5) + dot(14, 18, 1.5)],
  ],
  "gameboy-advance-console": [
    [
      "light",
      "M5 6h14c2.500 0 4 2 4 5.500c0 4-1.500 6.500-4.500 6.500h-13c-3 0-4.500-2.500-4.500-6.500c0-3.500 1.500-5.500 4-5.500z",
    ],
    ["dark", box(7.3, 7.5, 9.4, 8, 1) + cross(4.2, 11, 2.2)],
    ["accent", box(8.5, 8.7, 7, 5.5) + dot(20, 10, 1.3) + dot(18.5, 12.8, 1.3)],
  ],
  "sega-gen-console": [
    [
      "middle",
      "M7 5h10c3.500 0 6 3 6 7c0 3.500-2 6.500-4.500 6.500c-2.500 0-3-2-6.500-2s-4 2-6.500 2c-2.500 0-4.500-3-4.500-6.500c0-4 2.500-7 6-7z",
    ],
    ["light", cross(6.2, 11, 2.7)],
    ["accent", dot(13.3, 13, 1.6) + dot(16.5, 11.3, 1.6) + dot(19.5, 9.2, 1.6)],
  ],
  "master-system-console": [
    ["middle", "M4 5h16l3 9v4.500h-22v-4.500z"],
    ["accent", "M12 5h3l2 9h-3zM16.500 5h3.500l3 9h-4z"],
    ["dark", "M5.500 7h5v2.500h-5.500zM1 14h22v1.200h-22z"],
  ],
  "n64-console": [
    [
      "light",
      "M5 4c2 0 3 1 5 1h4c2 0 3-1 5-1c2.500 0 4 2 4 5c0 4-1 10-3 10s-2.500-4-4-6h-1.500l-1 8c-0.200 1.500-2.800 1.500-3 0l-1-8h-1.500c-1.500 2-2 6-4 6s-3-6-3-10c0-3 1.500-5 4-5z",
    ],
    ["dark", cross(5.5, 9, 2.3) + dot(12, 12, 1.9)],
    ["accent", dot(18.5, 7, 1.2) + dot(18.5, 11, 1.2) + dot(16.5, 9, 1.2) + dot(20.5, 9, 1.2)],
  ],
  "nes-console": [
    ["light", box(1, 6, 22, 12, 1)],
    ["dark", box(2.5, 9, 19, 7.5)],
    ["light", cross(6.3, 12.7, 2.7)],
    ["accent", dot(14.7, 13, 1.9) + dot(19, 13, 1.9)],
  ],
  "playstation-console": [
    [
      "light",
      "M5 5h14c2.500 0 3.500 3 4 8c0.300 4-0.500 6.500-2.300 6.500c-2 0-3-4-4.700-5.500h-8c-1.700 1.500-2.700 5.500-4.700 5.500c-1.800 0-2.600-2.500-2.300-6.500c0.500-5 1.500-8 4-8z",
    ],
    ["dark", cross(6.7, 9.5, 2.7)],
    ["accent", dot(17.3, 7, 1.2) + dot(17.3, 12, 1.2) + dot(14.8, 9.5, 1.2) + dot(19.8, 9.5, 1.2)],
  ],
  "ps2-console": [
    ["middle", box(7, 1, 10, 19, 0.5)],
    ["dark", box(9.5, 1, 1.2, 19) + box(11.8, 1, 1.2, 19)],
    ["light", box(14.2, 3, 1.3, 9)],
    ["accent", box(4.5, 20.5, 15, 2.5, 0.5)],
  ],
  "psp-console": [
    ["middle", box(0.5, 6, 23, 12, 5)],
    ["accent", box(5.5, 7.5, 13, 9)],
    ["light", cross(3.1, 12, 1.7) + dot(20.9, 12, 1.5)],
  ],
  "saturn-console": [
    ["middle", box(1.5, 3, 21, 18, 2)],
    ["light", dot(12, 11, 7)],
    ["dark", dot(12, 11, 5)],
    ["accent", dot(12, 11, 2) + box(4, 18.2, 5, 1.5)],
  ],
  "snes-console": [
    [
      "light",
      "M6 6c2 0 2.500 0.800 4 0.800h4c1.500 0 2-0.800 4-0.800a6 6 0 0 1 0 12c-2.500 0-3-1.500-5-1.500h-2c-2 0-2.500 1.500-5 1.500a6 6 0 0 1 0-12z",
    ],
    ["dark", cross(6, 12, 2.9)],
    ["accent", dot(18, 9.2, 1.5) + dot(18, 14.8, 1.5) + dot(15.2, 12, 1.5) + dot(20.8, 12, 1.5)],
  ],
} satisfies Record<string, ConsolePicture>;
