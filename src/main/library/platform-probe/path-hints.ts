/*
 * Guesses a console from the words in a file's path, for extensions that several consoles share.
 * Two ordered word tables are turned into patterns once, when the module loads. A lookup drops the
 * user's own folder and the file extension, then takes the first row whose pattern fits, or gives
 * undefined.
 */
import { homedir } from "node:os";
import path from "node:path";
import { normalizeFileExtension } from "@retrovane/node-kit/file-extension";
import type { PlatformId } from "@retrovane/shared/platform";

// Tried in this order; "~" stands for any run of spaces, underscores and hyphens.
const discImageHints = createHints([
  ["dreamcast", "dc|dreamcast|dream~cast|sega~dreamcast"],
  ["saturn", "saturn|sega~saturn"],
  ["ps2", "ps2|playstation~2|sony~playstation~2"],
  ["psp", "psp|playstation~portable|sony~playstation~portable"],
  ["ps1", "ps1|psx|psone|playstation|sony~playstation"],
]);

const dolphinHints = createHints([
  ["wii", "nintendo~wii|wii"],
  ["gamecube", "game~cube|gcn|ngc"],
]);

const discImageExtensions = new Set(["chd", "cso", "cue", "img", "m3u", "mdf", "nrg"]);
const dolphinExtensions = new Set(["dol", "elf", "rvz"]);

/** The console that the words of a disc image's path name. */
export function resolveDiscImagePlatformHint(filePath: string): PlatformId | undefined {
  return findHint(discImageHints, filePath);
}

export function resolveDolphinPlatformHint(filePath: string): PlatformId | undefined {
  return findHint(dolphinHints, filePath);
}

/** For the extensions whose console may hang on nothing but the path. */
export function resolvePlatformHintByExtension(filePath: string): PlatformId | undefined {
  const extension = normalizeFileExtension(filePath);
  if (discImageExtensions.has(extension)) return resolveDiscImagePlatformHint(filePath);
  if (dolphinExtensions.has(extension)) return resolveDolphinPlatformHint(filePath);
  return undefined;
}

type Hint = readonly [PlatformId, RegExp];

/**
 * Turns "sega~saturn" into a pattern that fits "SegaSaturn" and "sega_saturn" alike. The
 * lookarounds demand whole words, so "dc" is found in "dc-games" but not in "abcd".
 */
function createHints(rows: readonly (readonly [PlatformId, string])[]): Hint[] {
  return rows.map(([platformId, words]) => [
    platformId,
    new RegExp(`(?<![a-z0-9])(?:${words.replaceAll("~", "[ _-]*")})(?![a-z0-9])`, "i"),
  ]);
}

/**
 * The order of the rows decides, not the place in the path: "PS1 (DC)/Game" gives "dreamcast".
 * "PlayStation 2" also fits the "ps1" row, so "ps2" has to stay above it.
 */
function findHint(hints: readonly Hint[], filePath: string): PlatformId | undefined {
  const text = withoutExtension(withoutUserFolder(filePath).replaceAll("\\", "/"));
  return hints.find(([, words]) => words.test(text))?.[0];
}

/** What users are called says nothing about their games. */
function withoutUserFolder(filePath: string): string {
  const homePath = homedir();
  // For the home folder /home/dc these are /home/dc/, /media/dc/ and /run/media/dc/. The closing
  // separator keeps /home/dcx from matching.
  const userFolderPath = [path.dirname(homePath), "/media", "/run/media"]
    .map((place) => path.join(place, path.basename(homePath), path.sep))
    .find((folderPath) => filePath.startsWith(folderPath));
  return userFolderPath ? filePath.slice(userFolderPath.length) : filePath;
}

function withoutExtension(filePath: string): string {
  // Needs forward slashes, which findHint puts in first. Dots in folder names stay, and so does a
  // name's leading dot.
  return filePath.replace(/(?<=[^/])\.[^./]*$/, "");
}
