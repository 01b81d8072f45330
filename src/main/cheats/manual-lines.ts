import type { CheatType } from "@retrovane/shared/cheats";
import type { PlatformId } from "@retrovane/shared/platform";

/** 8 + 4 or 8 + 8 digits, together or apart. */
const gameBoyAdvanceCode =
  /(?<![\dA-F])([\dA-F]{8})[\s+]*([\dA-F]{8}|[\dA-F]{4})(?![\dA-F])(?!:)/gi;
/** Digits in groups, such as 01FF45C2, 0A1-B2C-D3E and C0A1:07. */
const gameBoyCode = /^[\dA-F]+(?:[-:][\dA-F]+)*$/i;

const vbaCodeByPlatform: Partial<Record<PlatformId, RegExp>> = {
  gb: /\b[\dA-F]{4}:[\dA-F]{2}\b/gi,
  gba: /\b[\dA-F]{8}:(?:[\dA-F]{2}){1,4}\b/gi,
  gbc: /\b[\dA-F]{4}:[\dA-F]{2}\b/gi,
};

/**
 * The codes in what somebody typed, one a line. Other text beside them is left out; a text in which
 * no code is recognised stays as it was typed.
 */
export function normalizeManualCheatLines(
  platformId: PlatformId,
  type: CheatType,
  input: string,
): string[] {
  const text = input.replace(/\r\n?|;/g, "\n");
  const typedLines = text
    .split("\n")
    .map((line) => line.trim())
    .filter(Boolean);
  const vbaCode = vbaCodeByPlatform[platformId];
  const vbaLines = vbaCode
    ? Array.from(text.matchAll(vbaCode), ([code]) => code.toUpperCase())
    : [];
  const isVba = type === "GBA_VBA" || type === "GB_VBA";
  const codes = isVba ? vbaLines : findCodes(platformId, text);
  if (codes.length > 0) return codes;
  return type === "AUTODETECT" && vbaLines.length > 0 ? vbaLines : typedLines;
}

function findCodes(platformId: PlatformId, text: string): string[] {
  if (platformId === "gba") {
    return Array.from(text.matchAll(gameBoyAdvanceCode), ([, address, value]) =>
      `${address} ${value}`.toUpperCase(),
    );
  }
  if (platformId !== "gb" && platformId !== "gbc") return [];
  const codes = text
    .split(/[\s+]+/)
    .filter((word) => gameBoyCode.test(word))
    .map((code) => code.toUpperCase());
  // "Add 1" looks like two short codes.
  const wholeCodes = codes.filter((code) => code.replace(/[-:]/g, "").length >= 6);
  return wholeCodes.length > 0 ? wholeCodes : codes;
}
