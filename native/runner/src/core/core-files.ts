import { readdirSync } from "node:fs";
import path from "node:path";
import {
  type CoreId,
  defaultPlatformDescriptors,
  type PlatformId,
  resolveDesktopPlatformDescriptorsForRuntime,
} from "@retrovane/shared/platform";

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

/** The consoles for which a core is installed. */
export function listPlayablePlatformIds(folderPath: string): PlatformId[] {
  const present = listFileNames(folderPath);
  return resolveDesktopPlatformDescriptorsForRuntime(defaultPlatformDescriptors, process)
    .filter(({ defaultCoreId, id }) => chooseFileName(present, defaultCoreId, id))
    .map(({ id }) => id);
}

/** The file of the core asked for, else of one that plays the same console. */
export function findCoreFile(folderPath: string, coreId: CoreId, platformId: PlatformId): string {
  const fileName = chooseFileName(listFileNames(folderPath), coreId, platformId);
  if (fileName) return path.join(folderPath, fileName);
  throw new Error(
    `Core binary not found for ${coreId}/${platformId}: ${createFileName(coreId)} is missing` +
      ` from ${folderPath || "RETROVANE_CORE_BUNDLE_DIR, which is not set"}`,
  );
}

function chooseFileName(
  present: readonly string[],
  coreId: CoreId,
  platformId: PlatformId,
): string | undefined {
  return [coreId, ...(substitutes[platformId] ?? [])]
    .map(createFileName)
    .find((fileName) => present.includes(fileName));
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
