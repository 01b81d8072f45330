import { readdirSync } from "node:fs";
import path from "node:path";
import type { CoreId, PlatformId } from "@retrovane/shared/platform";

const libraryExtension = { darwin: "dylib", win32: "dll" }[process.platform as string] ?? "so";

/** For each console, the cores that play it besides the one that a launch asks for, best first. */
const substitutes: Record<PlatformId, readonly string[]> = {
  gb: ["mgba", "gambatte"],
  gbc: ["mgba", "gambatte"],
  gba: ["mgba"],
  nes: ["nestopia"],
  n64: [],
  ds: [],
  "3ds": [],
  psp: [],
  ps1: ["mednafen-psx"],
  ps2: [],
  dreamcast: [],
  saturn: [],
  gamecube: [],
  wii: [],
  genesis: [],
  gg: [],
  sms: [],
  snes: ["bsnes-mercury-accuracy", "bsnes-mercury-balanced", "bsnes-mercury-performance"],
};

export const playablePlatformIds = Object.keys(substitutes) as PlatformId[];

/** The file of the core asked for, else of one that plays the same console. */
export function findCoreFile(folderPath: string, coreId: CoreId, platformId: PlatformId): string {
  const present = new Set(listFileNames(folderPath));
  for (const candidate of [coreId, ...(substitutes[platformId] ?? [])]) {
    const fileName = createFileName(candidate);
    if (present.has(fileName)) return path.join(folderPath, fileName);
  }
  throw new Error(
    `Core binary not found for ${coreId}/${platformId}: ${createFileName(coreId)} is missing` +
      ` from ${folderPath || "RETROVANE_CORE_BUNDLE_DIR, which is not set"}`,
  );
}

function createFileName(coreId: string): string {
  return `${coreId.replaceAll("-", "_")}_libretro.${libraryExtension}`;
}

function listFileNames(folderPath: string): string[] {
  try {
    return readdirSync(folderPath);
  } catch {
    return [];
  }
}
