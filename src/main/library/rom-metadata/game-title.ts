import { readFilePrefix } from "@retrovane/node-kit/file-content";
import type { FilePlace } from "../disc-images/file-place.ts";
import { opticalDiscHeaderByteLength, readDesktopRomHeaderMetadata } from "./rom-header.ts";

const compoundRomFileSuffixes = [".nkit.iso", ".nkit.gcz", ".nkit.gcm", ".tar.gz"];
const headerTitlePlatformIds = new Set(["gamecube", "wii"]);

const archiveSeparator = " :: ";

export function nameArchivedGame(archiveName: string, entryName: string): string {
  return archiveName + archiveSeparator + entryName;
}

/** The part of a game's file name that tells most: names like "SLUS_012.34.bin" say nothing. */
export function resolveTitleFileName(fileName: string): string {
  const [archiveName = "", ...entryName] = fileName.split(archiveSeparator);
  if (entryName.length === 0) return fileName;
  const name = entryName.join(archiveSeparator);
  return isSerialLikeDiscImageFileName(name) ? archiveName : name;
}

/** The title in a GameCube or Wii disc's header, else the formatted file name. */
export async function resolveLibraryGameTitleFromRom(
  filePath: string,
  fileName: string,
  platformId: string,
  readPrefix: FilePlace["readPrefix"] = readFilePrefix,
): Promise<string> {
  // Some names, such as "[Game].gba", consist of nothing but annotations.
  const fallback = formatLibraryGameTitle(fileName) || fileName;
  if (!headerTitlePlatformIds.has(platformId)) return fallback;
  const bytes = await readPrefix(filePath, opticalDiscHeaderByteLength);
  return (bytes && readDesktopRomHeaderMetadata(bytes, platformId).headerTitle) ?? fallback;
}

export function formatLibraryGameTitle(fileName: string): string {
  return keepTwoDashSections(removeAnnotations(stripRomFileSuffix(fileName)))
    .replace(/[_-]+/g, " ")
    .replace(/\s+/g, " ")
    .trim();
}

export function isSerialLikeDiscImageFileName(fileName: string): boolean {
  return /^[a-z]{2,}[\s._-]?\d{3}[\s._-]?\d{2}/i.test(fileName.replace(/\.[^.]*$/, ""));
}

function stripRomFileSuffix(fileName: string): string {
  const lowerCased = fileName.toLowerCase();
  const suffix = compoundRomFileSuffixes.find((candidate) => lowerCased.endsWith(candidate));
  return suffix ? fileName.slice(0, -suffix.length) : fileName.replace(/\.[^.]+$/, "");
}

/** What stands in brackets. Only text before a closing one is searched, or many open ones take for ever. */
function removeAnnotations(title: string): string {
  const end = Math.max(title.lastIndexOf(")"), title.lastIndexOf("]")) + 1;
  return title.slice(0, end).replace(/[([][^)\]]*[)\]]/g, " ") + title.slice(end);
}

function keepTwoDashSections(title: string): string {
  return title.replace(/\s+/g, " ").split(" - ").slice(0, 2).join(" - ");
}
