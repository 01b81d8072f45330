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
  // The first draws nearly every game as the last does, in a third of the time.
  snes: ["bsnes-mercury-balanced", "bsnes-mercury-performance", "bsnes-mercury-accuracy"],
};

/** The core that stood in first in older versions, where that was another. */
const earlierSubstitutes: Partial<Record<PlatformId, string>> = { snes: "bsnes-mercury-accuracy" };

export interface CoreFile {
  filePath: string;
  name: string;
  /** The core that the game was begun with, while that is missing: it may come back. */
  standsInFor: string | undefined;
}

/** The core that a game was begun with; older versions didn't note its name. */
export interface BegunCore {
  name?: string | undefined;
}

/** The consoles for which a core is installed. */
export function listPlayablePlatformIds(folderPath: string): PlatformId[] {
  const present = listFileNames(folderPath);
  return resolveDesktopPlatformDescriptorsForRuntime(defaultPlatformDescriptors, process)
    .filter(({ defaultCoreId, id }) => chooseCore(present, defaultCoreId, id, null))
    .map(({ id }) => id);
}

/** The core that the game was begun with, else the one asked for, else the best for the console. */
export function findCoreFile(
  folderPath: string,
  { coreId, platformId }: { coreId: CoreId; platformId: PlatformId },
  begunCore: BegunCore | null,
): CoreFile {
  const name = chooseCore(listFileNames(folderPath), coreId, platformId, begunCore);
  if (name) {
    const notedName = listCores(coreId, platformId).find((core) => core === begunCore?.name);
    // Without a note it was the one asked for, unless that was missing then, too.
    const mayHaveBegun = !begunCore || name === earlierSubstitutes[platformId];
    const begunName = notedName ?? (mayHaveBegun ? name : coreId);
    const filePath = path.join(folderPath, createFileName(name));
    return { filePath, name, standsInFor: begunName === name ? undefined : begunName };
  }
  throw new Error(
    `Core binary not found for ${coreId}/${platformId}: ${createFileName(coreId)} is missing` +
      ` from ${folderPath || "RETROVANE_CORE_BUNDLE_DIR, which is not set"}`,
  );
}

function chooseCore(
  present: readonly string[],
  coreId: CoreId,
  platformId: PlatformId,
  begunCore: BegunCore | null,
): string | undefined {
  const fitting: (string | undefined)[] = listCores(coreId, platformId);
  const earlier = begunCore && !begunCore.name ? earlierSubstitutes[platformId] : undefined;
  return [begunCore?.name, coreId, earlier, ...fitting].find(
    (name) => name && fitting.includes(name) && present.includes(createFileName(name)),
  );
}

function listCores(coreId: CoreId, platformId: PlatformId): string[] {
  return [coreId, ...(substitutes[platformId] ?? [])];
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
