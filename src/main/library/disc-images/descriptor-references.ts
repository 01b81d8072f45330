import path from "node:path";
import { normalizeFileExtension } from "@retrovane/node-kit/file-extension";

const companionTrackExtensions = new Set(["aif", "aiff", "bin", "pcm", "raw", "sub", "wav"]);

/** Where a line names a file, quotes included. */
interface WrittenName {
  start: number;
  end: number;
}

const nameFinders = new Map<string, (line: string) => WrittenName | undefined>([
  ["ccd", () => undefined],
  ["cue", findCueName],
  ["gdi", findGdiName],
  ["m3u", findM3uName],
  ["toc", findTocName],
]);

export function isDiscDescriptorFilePath(filePath: string): boolean {
  return nameFinders.has(normalizeFileExtension(filePath));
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
  const extension = normalizeFileExtension(filePath);
  if (extension === "ccd") return listCcdReferencePaths(filePath);
  const findName = nameFinders.get(extension);
  return readLines(text).flatMap((line) => {
    const written = findName?.(line);
    const name = written && readName(line, written);
    return name?.trim() ? [name] : [];
  });
}

/** The same text with other names for some files. */
export function renameDescriptorReferences(
  filePath: string,
  text: string,
  newNames: ReadonlyMap<string, string>,
): string {
  const findName = nameFinders.get(normalizeFileExtension(filePath));
  const isPlaylist = findName === findM3uName;
  const lines = text.split("\n").map((wholeLine) => {
    const line = wholeLine.trim();
    const written = findName?.(line);
    const newName = written && newNames.get(readName(line, written));
    if (newName === undefined) return wholeLine;
    const name = isPlaylist ? newName : `"${newName}"`;
    return line.slice(0, written?.start) + name + line.slice(written?.end);
  });
  return lines.join("\n");
}

// Lines are taken apart in steps: one pattern for a whole line backtracks for minutes on a hostile one.

function findCueName(line: string): WrittenName | undefined {
  const type = /\s(?:BINARY|MOTOROLA|AIFF|WAVE|MP3)$/i.exec(line);
  return type && /^FILE\s/i.test(line) ? trimRange(line, 4, type.index) : undefined;
}

function findGdiName(line: string): WrittenName | undefined {
  const numbers = /^\d+\s+\d+\s+\d+\s+\d+(?=\s)/.exec(line);
  const offset = /\s\d+$/.exec(line);
  if (!numbers || !offset || offset.index <= numbers[0].length) return undefined;
  return trimRange(line, numbers[0].length, offset.index);
}

function findM3uName(line: string): WrittenName | undefined {
  return line.startsWith("#") ? undefined : { start: 0, end: line.length };
}

function findTocName(line: string): WrittenName | undefined {
  const start = /^(?:AUDIO|DATA)?FILE\s+(?=")/i.exec(line)?.[0].length;
  const end = start === undefined ? -1 : line.indexOf('"', start + 1);
  return start === undefined || end < 0 ? undefined : { start, end: end + 1 };
}

/** The sheet names no files: they share its name, and emulators expect its letter case. */
function listCcdReferencePaths(filePath: string): string[] {
  const { ext, name } = path.parse(filePath);
  return (ext === ".CCD" ? [".IMG", ".SUB"] : [".img", ".sub"]).map((each) => name + each);
}

function readLines(text: string): string[] {
  return text.split("\n").map((line) => line.trim());
}

function trimRange(line: string, start: number, end: number): WrittenName {
  const text = line.slice(start, end);
  return { start: end - text.trimStart().length, end: start + text.trimEnd().length };
}

function readName(line: string, { start, end }: WrittenName): string {
  const written = line.slice(start, end);
  return /^"([^"]+)"$/.exec(written)?.[1] ?? written;
}
