/*
 * Turns a compact table of made-up games into full records, drawing a cover for each while the
 * module loads. A record's id, size and played flag come from its position in the table, so
 * inserting or moving a row changes those of the rows after it. Other samples pick games by index
 * too, which makes the order matter beyond this list. For longer lists, manyGames repeats the
 * finished records instead of drawing again.
 */
import type { Palette, scenes } from "./covers.ts";
import { drawCover } from "./covers.ts";

/**
 * Size is finished text such as "23 MB", not a number to calculate with, and cover is a data URI
 * ready for an image source.
 */
export interface SampleGame {
  id: string;
  title: string;
  system: string;
  genre: string;
  size: string;
  played: boolean;
  cover: string;
}

/**
 * The scene is limited to the keys of scenes, so a misspelt name fails the type check instead of
 * failing when the cover is drawn.
 */
type Row = [
  title: string,
  system: string,
  genre: string,
  scene: keyof typeof scenes,
  palette: Palette,
];

/**
 * Each of the twelve scenes appears twice with different palettes. Colours must stay in palette
 * order, darkest first.
 */
const rows: Row[] = [
  [
    "Lantern Hollow",
    "GBC",
    "Adventure",
    "ridges",
    ["#10182e", "#1d3350", "#2f5d73", "#e58f4e", "#ffd98a"],
  ],
  [
    "Neon Drift",
    "GEN",
    "Racing",
    "highway",
    ["#150b33", "#3b1560", "#b0307e", "#ff5fa2", "#ffc75f"],
  ],
  [
    "Star Orchard",
    "SNES",
    "Puzzle",
    "orchard",
    ["#0f1440", "#332a63", "#6b4a9c", "#f27fa5", "#ffe0a3"],
  ],
  ["Night Ferry", "PS1", "Story", "ferry", ["#0c1f33", "#14405a", "#1f6f80", "#57b8a6", "#ffe9b8"]],
  [
    "Clockwork Fox",
    "GBA",
    "Platformer",
    "fox",
    ["#1c1a2e", "#3a3350", "#7d5a5a", "#ef7d3c", "#fff0d9"],
  ],
  [
    "Moss Kingdom",
    "NES",
    "Strategy",
    "castle",
    ["#173026", "#2d5a3d", "#4f9a63", "#a9d06b", "#fff3b0"],
  ],
  ["Paper Comet", "DS", "Arcade", "comet", ["#0d1030", "#27306b", "#5566c9", "#8fb4ff", "#fff1c9"]],
  [
    "Deep Chorus",
    "SAT",
    "Rhythm",
    "jellyfish",
    ["#07182f", "#0c3557", "#14708c", "#3fc1c0", "#b5f5e4"],
  ],
  [
    "Signal Peak",
    "N64",
    "Adventure",
    "summit",
    ["#1b2440", "#3a4a78", "#6f86b5", "#f4a58a", "#fff5ea"],
  ],
  [
    "Dust Circuit",
    "DC",
    "Racing",
    "dunes",
    ["#3b1626", "#7c2f37", "#c2553c", "#ee9350", "#ffe2a0"],
  ],
  [
    "Gravity Garden",
    "PSP",
    "Puzzle",
    "cubes",
    ["#122036", "#1f3f5c", "#2d7f86", "#5ecf9b", "#f6f39a"],
  ],
  ["Red Crane", "SMS", "Action", "crane", ["#2a1524", "#6a2338", "#d83f45", "#f3b48a", "#fbe8cf"]],
  [
    "Hollow Tide",
    "GB",
    "Role-playing",
    "ferry",
    ["#1f1230", "#4a2560", "#8a3f86", "#e0799b", "#ffe1c4"],
  ],
  [
    "Violet Pass",
    "PS2",
    "Racing",
    "highway",
    ["#0b1535", "#14306b", "#2a62b8", "#55c7f0", "#f5f0ff"],
  ],
  [
    "Ember Reach",
    "GBA",
    "Role-playing",
    "ridges",
    ["#2b0f1d", "#5a1f2c", "#a23a35", "#ffb347", "#ffe9a8"],
  ],
  [
    "Tiny Keep",
    "NES",
    "Platformer",
    "castle",
    ["#1d2148", "#3a3f86", "#6a6ad0", "#b89bf0", "#ffe9f3"],
  ],
  [
    "Coral Signal",
    "DS",
    "Story",
    "jellyfish",
    ["#2a0f33", "#5c1f5c", "#a83a7c", "#ff8fa3", "#ffe3d1"],
  ],
  [
    "Winter Relay",
    "SNES",
    "Sports",
    "summit",
    ["#0f2a3a", "#1f5266", "#4f94a3", "#a8dcd9", "#ffffff"],
  ],
  [
    "Blue Courier",
    "GG",
    "Arcade",
    "dunes",
    ["#101d3d", "#20407a", "#3f74b8", "#86b8e6", "#fff4d1"],
  ],
  ["Copper Vixen", "GEN", "Action", "fox", ["#102a2b", "#1f4d4a", "#3c7f73", "#d9743a", "#ffe9c7"]],
  [
    "Orbit Post",
    "PSP",
    "Simulation",
    "comet",
    ["#20102b", "#4a1f55", "#b24a6a", "#ff9d76", "#ffe6b5"],
  ],
  [
    "Cube Parade",
    "GBC",
    "Puzzle",
    "cubes",
    ["#2a1533", "#5a2a5c", "#c4476f", "#ff9a62", "#ffe08a"],
  ],
  [
    "Plum Season",
    "GB",
    "Simulation",
    "orchard",
    ["#10302c", "#1f564a", "#3f9470", "#ffb38a", "#fff0c2"],
  ],
  [
    "Still Water",
    "N64",
    "Adventure",
    "crane",
    ["#0f2238", "#1d4a63", "#2f86a0", "#9ad7d0", "#eef7ea"],
  ],
];

/**
 * Multiplying by 37 and wrapping at 90 spreads the sizes without randomness: index 3 gives 111 %
 * 90 + 2, so "23 MB", and results stay from 2 to 91. Games 1, 4, 7 and so on count as not played.
 */
export const sampleGames: SampleGame[] = rows.map(
  ([title, system, genre, scene, palette], index) => ({
    id: `game-${index}`,
    title,
    system,
    genre,
    size: `${((index * 37) % 90) + 2} MB`,
    played: index % 3 !== 1,
    cover: drawCover(scene, palette),
  }),
);

/** As many games as asked for, the same ones again and again. */
export function manyGames(count: number): SampleGame[] {
  // The first round returns the shared records themselves; later rounds return copies with a new
  // id and a numbered title. With 24 games, index 24 becomes "game-24", "Lantern Hollow 2", so ids
  // stay unique however long the list is.
  return Array.from({ length: count }, (_, index) => {
    const game = sampleGames[index % sampleGames.length] as SampleGame;
    return index < sampleGames.length
      ? game
      : {
          ...game,
          id: `game-${index}`,
          title: `${game.title} ${Math.floor(index / sampleGames.length) + 1}`,
        };
  });
}
