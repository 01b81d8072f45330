/** A game that the services know. */
export interface CatalogueGame {
  id: number;
  title: string;
  /** As the services name the console. */
  system: string;
  about: string;
  genres: string[];
  cheats: {
    name: string;
    variants: { lines: string[]; preferred?: boolean; type: string }[];
  }[];
}

/** The test games of this project. Each is found by its title. */
export const catalogue: readonly CatalogueGame[] = [
  {
    id: 1,
    title: "Game Boy",
    system: "gb",
    about: "A square crosses the screen, and every press of a button counts.",
    genres: ["Arcade", "Homebrew"],
    cheats: [
      {
        name: "255 presses",
        variants: [{ lines: ["01FF00A0"], preferred: true, type: "GB_GAMESHARK" }],
      },
    ],
  },
  {
    id: 2,
    title: "Game Boy Advance",
    system: "gba",
    about: "The same square on a wider screen.",
    genres: ["Arcade", "Homebrew"],
    cheats: [],
  },
  {
    id: 3,
    title: "NES",
    system: "nes",
    about: "A square crosses the television, and every press of a button counts.",
    genres: ["Arcade", "Homebrew"],
    cheats: [],
  },
  {
    id: 4,
    title: "SNES",
    system: "snes",
    about: "A quiet square, for the nights.",
    genres: ["Puzzle", "Homebrew"],
    cheats: [],
  },
];

/** Letters and digits alone count. */
export function findByTitle(title: string): CatalogueGame | undefined {
  const wanted = toKey(title);
  return catalogue.find((game) => toKey(game.title) === wanted);
}

function toKey(title: string): string {
  return title.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, "");
}
