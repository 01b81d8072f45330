import { isUtf8 } from "node:buffer";
import { normalizeFileExtension } from "@retrovane/node-kit/file-extension";
import { countOddWords, oldEncodings } from "@retrovane/node-kit/old-encodings";
import { parseDescriptorReferencePaths } from "./descriptor-references.ts";
import type { FilePlace } from "./file-place.ts";

export interface Sheet {
  text: string;
  /** The files that it names, in its order. */
  names: string[];
  /** False when an emulator, which takes all text for UTF-8, would look for other names. */
  isReadable: boolean;
}

/** So many names tell the encoding. */
const comparedNames = 20;

/** Reads a cue sheet, a playlist or the like; one that is missing names nothing. */
export async function readSheet(sheetPath: string, place: FilePlace): Promise<Sheet | undefined> {
  const bytes = await place.readSheet(sheetPath);
  if (!bytes) return undefined;
  if (normalizeFileExtension(sheetPath) === "ccd") {
    return { text: "", names: parseDescriptorReferencePaths(sheetPath, ""), isReadable: true };
  }
  const createSheet = (text: string) => {
    const names = parseDescriptorReferencePaths(sheetPath, text);
    return { text, names, isReadable: !names.some((name) => isForeign(name)) };
  };
  const wideText = decodeUtf16(bytes);
  if (wideText !== undefined) return { ...createSheet(wideText), isReadable: false };
  if (isUtf8(bytes)) return { ...createSheet(bytes.toString("utf8")), isReadable: true };

  // It doesn't tell its encoding: the right one is that in which the named files exist.
  const readings = await Promise.all(
    oldEncodings.map(async (decode) => {
      const text = decode(bytes);
      if (text === undefined) return [];
      const sheet = createSheet(text);
      const telling = sheet.names.filter(isForeign).slice(0, comparedNames);
      const found = await Promise.all(telling.map((name) => place.find(sheetPath, name)));
      const lost = found.filter((filePath) => filePath === undefined).length;
      return [{ sheet, lost, oddWords: countOddWords(telling.join("/")) }];
    }),
  );
  return readings.flat().sort((a, b) => a.lost - b.lost || a.oddWords - b.oddWords)[0]?.sheet;
}

function isForeign(name: string): boolean {
  return /\P{ASCII}/u.test(name);
}

function decodeUtf16(bytes: Buffer): string | undefined {
  const isBigEndian = bytes[0] === 0xfe || bytes[0] === 0;
  const isWide = isBigEndian || bytes[0] === 0xff || bytes[1] === 0;
  return isWide ? new TextDecoder(isBigEndian ? "utf-16be" : "utf-16le").decode(bytes) : undefined;
}
