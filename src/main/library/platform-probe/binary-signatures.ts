import type { PlatformId } from "@retrovane/shared/platform";
import { containsGameCubeHeaderMagic, containsWiiHeaderMagic } from "../rom-metadata/rom-header.ts";

export const signatureProbeByteLength = 1024 * 1024;

const markers: readonly (readonly [PlatformId, RegExp])[] = [
  ["saturn", /SEGASATURN|SEGA SATURN/i],
  ["dreamcast", /SEGA SEGAKATANA|SEGA ENTERPRISES|IP\.BIN/i],
  ["psp", /PSP_GAME|UMD_DATA\.BIN/i],
  ["ps2", /BOOT2|PCSX2/i],
  ["ps1", /PLAYSTATION|SONY COMPUTER ENTERTAINMENT|SYSTEM\.CNF|PSX\.EXE/i],
];
const anyMarker = new RegExp(markers.map(([, pattern]) => pattern.source).join("|"), "i");

/** The console that a disc image's first bytes name. */
export function resolvePlatformSignature(prefix: Buffer): PlatformId | undefined {
  if (containsWiiHeaderMagic(prefix)) return "wii";
  if (containsGameCubeHeaderMagic(prefix)) return "gamecube";
  const text = prefix.toString("latin1");
  // Most images have none, and this finds out in a fifth of the time.
  if (!anyMarker.test(text)) return undefined;
  return markers.find(([, pattern]) => pattern.test(text))?.[0];
}

/** A readme and a cartridge image may share an extension. */
export function isPlainText(prefix: Buffer): boolean {
  const isUtf16 = prefix.length >= 2 && [0xfeff, 0xfffe].includes(prefix.readUInt16BE(0));
  return isUtf16 || !prefix.includes(0);
}
