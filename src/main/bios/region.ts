import path from "node:path";

const regionByExactName: Record<string, string> = {
  "mpr-17933.bin": "US",
  "sega_101.bin": "Japan",
};

/** Each word stands by itself: neither letters nor digits around it. */
const regionWords: readonly (readonly [region: string, words: readonly string[]])[] = [
  ["All-region", ["world", "global", "all region", "region free", "multi region"]],
  ["US", ["usa", "united states", "america", "north america", "ntsc u"]],
  ["Europe", ["europe", "eur", "pal"]],
  ["Japan", ["japan", "jpn", "ntsc j"]],
];

/** By the last two digits of a PlayStation's model number. */
const regionByModelEnding: Record<string, string> = {
  "00": "Japan",
  "01": "US",
  "02": "Europe",
  "03": "Europe",
  "04": "Europe",
  "06": "Asia",
  "07": "Asia",
};

/** The region that a BIOS file's name tells of. */
export function inferDesktopBiosRegion(filePath: string): string | null {
  const name = path.basename(filePath).toLowerCase();
  if (Object.hasOwn(regionByExactName, name)) return regionByExactName[name] ?? null;
  const text = name.replace(/[_-]+/g, " ");
  const named = regionWords.find(([, words]) =>
    words.some((word) => new RegExp(`(?<![a-z\\d])${word}(?![a-z\\d])`).test(text)),
  );
  if (named) return named[0];
  const modelEnding = /scph[\s-]*\d{3}(\d{2})/.exec(name)?.[1];
  return (modelEnding && regionByModelEnding[modelEnding]) || null;
}
