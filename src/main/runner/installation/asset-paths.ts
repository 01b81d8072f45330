/*
 * Finds the folders with the support files for Dolphin, PCSX2 and PPSSPP. A description for each
 * says where to look, and three thin resolver classes share one search. It lists candidate folders
 * and returns the first in which a telltale file or folder exists. Nothing is cached, so each call
 * reads the environment and the disk again.
 */
import { existsSync } from "node:fs";
import path from "node:path";
import type { ShellDesktopRuntimePathResolver } from "./runtime-paths.ts";

interface AssetLocation {
  /** Subfolders that may hold the assets when the folder found doesn't itself. */
  nestedPaths: string[];
  /**
   * Names an environment variable whose folder is tried first; if no assets are found there, the
   * search goes on.
   */
  overrideVariable: string;
  packagedPath: string;
  /** Whether it exists tells a folder with the assets. */
  probePath: string;
  /**
   * Relative to each project root, in order of preference.
   */
  projectPaths: string[];
}

/**
 * The nested paths let an override name a parent folder: for "/opt/dolphin", "/opt/dolphin/Sys"
 * and "/opt/dolphin/dolphin-emu/Sys" are tried as well.
 */
const dolphinSys: AssetLocation = {
  nestedPaths: ["Sys", "dolphin-emu/Sys"],
  overrideVariable: "RETROVANE_DOLPHIN_SYS_DIR",
  packagedPath: "dolphin-system/dolphin-emu/Sys",
  probePath: "GameSettings",
  projectPaths: [
    "native/runner/dolphin-system/dolphin-emu/Sys",
    "apps/desktop/build/resources/dolphin-system/dolphin-emu/Sys",
    ".core-build/source/dolphin/Data/Sys",
  ],
};

const pcsx2: AssetLocation = {
  nestedPaths: ["pcsx2"],
  overrideVariable: "RETROVANE_PCSX2_ASSET_DIR",
  packagedPath: "pcsx2-system/pcsx2",
  probePath: "resources/GameIndex.yaml",
  projectPaths: [
    "native/runner/pcsx2-system/pcsx2",
    "apps/desktop/build/resources/pcsx2-system/pcsx2",
    ".core-build/system/pcsx2/pcsx2",
  ],
};

const ppsspp: AssetLocation = {
  nestedPaths: ["PPSSPP"],
  overrideVariable: "RETROVANE_PPSSPP_ASSET_DIR",
  packagedPath: "ppsspp-system/PPSSPP",
  probePath: "flash0/font/ltn0.pgf",
  projectPaths: [
    "native/runner/ppsspp-system/PPSSPP",
    "apps/desktop/build/resources/ppsspp-system/PPSSPP",
    ".core-build/source/ppsspp/assets",
  ],
};

export class FilesystemRunnerDolphinSysPathResolver {
  constructor(private readonly runtimePaths: ShellDesktopRuntimePathResolver) {}

  /**
   * Gives undefined when no candidate holds the assets, so callers must allow for that.
   */
  resolveDolphinSysDirectoryPath(): string | undefined {
    return findAssetDirectoryPath(this.runtimePaths, dolphinSys);
  }
}

export class FilesystemRunnerPcsx2AssetPathResolver {
  constructor(private readonly runtimePaths: ShellDesktopRuntimePathResolver) {}

  resolvePcsx2AssetDirectoryPath(): string | undefined {
    return findAssetDirectoryPath(this.runtimePaths, pcsx2);
  }
}

export class FilesystemRunnerPpssppAssetPathResolver {
  constructor(private readonly runtimePaths: ShellDesktopRuntimePathResolver) {}

  resolvePpssppAssetDirectoryPath(): string | undefined {
    return findAssetDirectoryPath(this.runtimePaths, ppsspp);
  }
}

function findAssetDirectoryPath(
  runtimePaths: ShellDesktopRuntimePathResolver,
  location: AssetLocation,
): string | undefined {
  const override = process.env[location.overrideVariable];
  // The order decides when several folders qualify: the override, then the project folders, then
  // the packaged ones. All project paths under one root come before those of the next root.
  const candidates = [
    ...(override ? [override] : []),
    ...runtimePaths
      .createProjectRootPathCandidates()
      .flatMap((root) => location.projectPaths.map((projectPath) => path.join(root, projectPath))),
    ...runtimePaths
      .createPackagedResourcePathCandidates()
      .map((root) => path.join(root, location.packagedPath)),
  ];
  // Nested folders come right after their candidate, so a nested match in an earlier candidate
  // beats a direct match in a later one. The disk is touched only in the final step, which stops
  // at the first hit.
  return candidates
    .flatMap((candidate) => [
      candidate,
      ...location.nestedPaths.map((nestedPath) => path.join(candidate, nestedPath)),
    ])
    .find((directoryPath) => existsSync(path.join(directoryPath, location.probePath)));
}
