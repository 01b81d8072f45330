import type { PlatformId } from "@retrovane/shared/platform";
import { containsGameCubeHeaderMagic, containsWiiHeaderMagic } from "../rom-metadata/rom-header.ts";

export const signatureProbeByteLength = 1024 * 1024;

const markers: readonly (readonly [PlatformId, readonly string[]])[] = [
  ["saturn", ["SEGA SEGASATURN", "SEGASATURN", "SEGA SATURN"]],
  ["dreamcast", ["SEGA SEGAKATANA", "SEGA ENTERPRISES", "IP.BIN"]],
  ["psp", ["PSP_GAME", "UMD_DATA.BIN"]],
  ["ps2", ["BOOT2", "PCSX2"]],
  ["ps1", ["PLAYSTATION", "SONY COMPUTER ENTERTAINMENT", "SYSTEM.CNF", "PSX.EXE"]],
];

/** The console that a disc image's first bytes name. */
export function resolvePlatformSignature(prefix: Buffer): PlatformId | undefined {
  if (containsWiiHeaderMagic(prefix)) return "wii";
  if (containsGameCubeHeaderMagic(prefix)) return "gamecube";
  const upperCased = toUpperCaseAscii(prefix);
  return markers.find(([, texts]) => texts.some((text) => upperCased.includes(text)))?.[0];
}

/** A readme and a cartridge image may share an extension. */
export function isPlainText(prefix: Buffer): boolean {
  const isUtf16 = prefix.length >= 2 && [0xfeff, 0xfffe].includes(prefix.readUInt16BE(0));
  return isUtf16 || !prefix.includes(0);
}

function toUpperCaseAscii(bytes: Buffer): Buffer {
  const result = Buffer.from(bytes);
  for (let index = 0; index < result.length; index += 1) {
    const byte = result[index] as number;
    if (byte >= 0x61 && byte <= 0x7a) result[index] = byte - 0x20;
  }
  return result;
}
