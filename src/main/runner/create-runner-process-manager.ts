/*
 * Wires the runner host together by hand from the library services it is given and the resolvers
 * that find the runner's installed files. The resolvers are built here and nowhere kept, so each
 * call gives a manager with a set of its own. The caller should therefore hold on to the one it
 * gets.
 */
import type { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import type { DesktopSaveStateSlotService } from "../library/save-states/save-state-slots.ts";
import { ScreenshotPathAllocator } from "../library/screenshots/screenshot-paths.ts";
import {
  FilesystemRunnerDolphinSysPathResolver,
  FilesystemRunnerPcsx2AssetPathResolver,
  FilesystemRunnerPpssppAssetPathResolver,
} from "./installation/asset-paths.ts";
import {
  DesktopDynamicLibraryExtensionResolver,
  FilesystemRunnerCoreBundlePathResolver,
} from "./installation/core-bundle-path.ts";
import { LibretroRunnerProcessEnvironmentFactory } from "./installation/process-environment.ts";
import { FilesystemRunnerBinaryPathResolver } from "./installation/runner-binary-path.ts";
import { ShellDesktopRuntimePathResolver } from "./installation/runtime-paths.ts";
import { RunnerProcessManager } from "./runner-process-manager.ts";

/** The runner host over this machine's runner program; it starts nothing yet. */
export function createRunnerProcessManager(
  desktopManagedLibraryPathResolver: DesktopManagedLibraryPathResolver,
  saveStateSlots: DesktopSaveStateSlotService,
): RunnerProcessManager {
  // One instance serves the binary, the core bundle and the asset resolvers, so that they all
  // start from the same runtime paths.
  const runtimePaths = new ShellDesktopRuntimePathResolver();
  // The arguments go by position. The environment factory takes the core bundle resolver first,
  // then the assets in the order PPSSPP, PCSX2, Dolphin.
  return new RunnerProcessManager(
    saveStateSlots,
    new ScreenshotPathAllocator(desktopManagedLibraryPathResolver),
    new FilesystemRunnerBinaryPathResolver(runtimePaths),
    new LibretroRunnerProcessEnvironmentFactory(
      new FilesystemRunnerCoreBundlePathResolver(
        runtimePaths,
        new DesktopDynamicLibraryExtensionResolver(),
      ),
      new FilesystemRunnerPpssppAssetPathResolver(runtimePaths),
      new FilesystemRunnerPcsx2AssetPathResolver(runtimePaths),
      new FilesystemRunnerDolphinSysPathResolver(runtimePaths),
    ),
  );
}
