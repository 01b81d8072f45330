/*
 * Builds, once at module load, a lookup from a console id to the alt text and image address of its
 * icon. Each row may list several ids for one console; flattening the rows makes each id a key of
 * its own. The toned paths of a picture are filled with fixed colours, joined into one SVG and
 * packed into a data URL, so an image element can show it without a file to fetch.
 */
import { type ConsolePicture, consolePictures, type PictureTone } from "./console-pictures.ts";

interface PlatformIconAsset {
  alt: string;
  src: string;
}

type PictureName = keyof typeof consolePictures;

/**
 * An id that stands in two rows gets the later one, as a map keeps the last value for a key. Two
 * rows may share a picture: "gb" and "gbc" differ only in their alt text.
 */
const rows: [ids: string[], alt: string, picture: PictureName][] = [
  [["dreamcast", "dc"], "Dreamcast", "dreamcast-console"],
  [["ds", "nds"], "Nintendo DS", "ds-console"],
  [["3ds", "n3ds"], "Nintendo 3DS", "3ds-console"],
  [["gamecube", "gc", "gcn"], "Nintendo GameCube", "gamecube-console"],
  [["wii", "nintendo-wii"], "Nintendo Wii", "wii-console"],
  [["gamegear", "gg"], "Game Gear", "gamegear-console"],
  [["gb"], "Game Boy", "gameboy-console"],
  [["gbc"], "Game Boy Color", "gameboy-console"],
  [["gba"], "Game Boy Advance", "gameboy-advance-console"],
  [["genesis", "sega-genesis"], "Sega Genesis", "sega-gen-console"],
  [["mastersystem", "master-system", "sms"], "Master System", "master-system-console"],
  [["n64"], "Nintendo 64", "n64-console"],
  [["nes"], "NES", "nes-console"],
  [["playstation", "ps1", "psx"], "PlayStation", "playstation-console"],
  [["ps2"], "PlayStation 2", "ps2-console"],
  [["psp"], "PSP", "psp-console"],
  [["saturn", "sega-saturn", "ss"], "Sega Saturn", "saturn-console"],
  [["snes"], "Super Nintendo", "snes-console"],
];

/** By the ids of the platform catalog, and by others that are common for the same consoles. */
export const platformIconAssetsById: ReadonlyMap<string, PlatformIconAsset> = new Map(
  rows.flatMap(([ids, alt, picture]) =>
    ids.map((id) => [id, { alt, src: createPictureAddress(consolePictures[picture]) }]),
  ),
);

/** One image costs a page with hundreds of icons far less than the shapes that it is made of. */
function createPictureAddress(picture: ConsolePicture): string {
  const fills: Record<PictureTone, string> = {
    accent: "#9368fa",
    dark: "#1d192b",
    light: "#dcd6ef",
    middle: "#6f6692",
  };
  const shapes = picture.map(([tone, path]) => `<path fill="${fills[tone]}" d="${path}"/>`);
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24">${shapes.join("")}</svg>`;
  // Without the encoding, the # of the first colour would begin a URL fragment and cut the SVG off
  // there.
  return `data:image/svg+xml,${encodeURIComponent(svg)}`;
}
