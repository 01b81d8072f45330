import path from "node:path";
import { normalizeFileExtension } from "../file-extension.ts";

const companionTrackExtensions = new Set(["aif", "aiff", "bin", "pcm", "raw", "sub", "wav"]);

const referenceParsers = new Map<string, (text: string, filePath: string) => string[]>([
  ["ccd", (_text, filePath) => listCcdReferencePaths(filePath)],
  ["cue", parseCueReferencePaths],
  ["gdi", parseGdiReferencePaths],
  ["m3u", parseM3uReferencePaths],
  ["toc", parseTocReferencePaths],
]);

export function isDiscDescriptorFilePath(filePath: string): boolean {
  return referenceParsers.has(normalizeFileExtension(filePath));
}

export function hasDiscCompanionTrackExtension(filePath: string): boolean {
  return companionTrackExtensions.has(normalizeFileExtension(filePath));
}

/** A track by its name, such as "Game (Track 02).bin", without any descriptor at hand. */
export function isLikelyDiscCompanionTrackFilePath(filePath: string): boolean {
  return (
    hasDiscCompanionTrackExtension(filePath) &&
    /(?<![a-z0-9])track\s*\d/i.test(path.basename(filePath))
  );
}

/** The files that a descriptor's text names, in its order. */
export function parseDescriptorReferencePaths(filePath: string, text: string): string[] {
  return referenceParsers.get(normalizeFileExtension(filePath))?.(text, filePath) ?? [];
}

// Lines are taken apart in steps: one pattern for a whole line backtracks for minutes on a hostile one.

export function parseCueReferencePaths(text: string): string[] {
  return readLines(text).flatMap((line) => {
    const type = /\s(?:BINARY|MOTOROLA|AIFF|WAVE|MP3)$/i.exec(line);
    return type && /^FILE\s/i.test(line) ? readFileName(line.slice(4, type.index)) : [];
  });
}

export function parseGdiReferencePaths(text: string): string[] {
  return readLines(text).flatMap((line) => {
    const numbers = /^\d+\s+\d+\s+\d+\s+\d+(?=\s)/.exec(line);
    const offset = /\s\d+$/.exec(line);
    if (!numbers || !offset || offset.index <= numbers[0].length) return [];
    return readFileName(line.slice(numbers[0].length, offset.index)).map((name) => name.trim());
  });
}

export function parseM3uReferencePaths(text: string): string[] {
  return readLines(text).filter((line) => line !== "" && !line.startsWith("#"));
}

function parseTocReferencePaths(text: string): string[] {
  return readLines(text).flatMap(
    (line) => /^(?:AUDIO|DATA)?FILE\s+"([^"]+)"/i.exec(line)?.[1] ?? [],
  );
}

/** The sheet names no files: they share its name, and emulators expect its letter case. */
function listCcdReferencePaths(filePath: string): string[] {
  const { ext, name } = path.parse(filePath);
  return (ext === ".CCD" ? [".IMG", ".SUB"] : [".img", ".sub"]).map((each) => name + each);
}

function readLines(text: string): string[] {
  return text.split("\n").map((line) => line.trim());
}

function readFileName(written: string): string[] {
  const bare = written.trim();
  const name = /^"([^"]+)"$/.exec(bare)?.[1] ?? bare;
  return name.trim() === "" ? [] : [name];
}
