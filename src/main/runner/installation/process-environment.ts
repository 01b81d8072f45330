/*
 * Builds the runner's environment by laying two groups of variables over a copy of the given one:
 * plain defaults and the folders found on disk. A variable enters the result only if it has a
 * value and the caller hasn't set it, and the two groups differ in what counts as set. The folders
 * are searched for anew on each call.
 */
import { isEnvironmentFlagOn } from "@retrovane/shared/environment";
import type {
  FilesystemRunnerDolphinSysPathResolver,
  FilesystemRunnerPcsx2AssetPathResolver,
  FilesystemRunnerPpssppAssetPathResolver,
} from "./asset-paths.ts";
import type { FilesystemRunnerCoreBundlePathResolver } from "./core-bundle-path.ts";

/** Tells the runner where its cores and assets lie and how to deliver picture and sound. */
export class LibretroRunnerProcessEnvironmentFactory {
  constructor(
    private readonly coreBundle: FilesystemRunnerCoreBundlePathResolver,
    private readonly ppssppAssets: FilesystemRunnerPpssppAssetPathResolver,
    private readonly pcsx2Assets: FilesystemRunnerPcsx2AssetPathResolver,
    private readonly dolphinSys: FilesystemRunnerDolphinSysPathResolver,
  ) {}

  createRunnerProcessEnvironment(environment: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
    // One search serves two variables, the folder and the flag that turns libretro cores on, so
    // both come from the same result.
    const coreBundleDirectoryPath = this.coreBundle.resolveCoreBundleDirectoryPath();
    const usesPngEvents = environment.RETROVANE_DESKTOP_FRAME_TRANSPORT === "png-event";
    const diagnosesNetplay = isEnvironmentFlagOn(environment.RV_NETPLAY_DIAGNOSTICS);
    // An undefined value means that the variable is left out. Without a bundle, for instance,
    // `coreBundleDirectoryPath && "1"` is undefined and no flag is added.
    const defaults: NodeJS.ProcessEnv = {
      RETROVANE_AUDIO_SINK: "autoaudiosink",
      RETROVANE_RUNNER_DEBUG_LOGS: diagnosesNetplay ? "1" : undefined,
      RETROVANE_USE_LIBRETRO_CORES: coreBundleDirectoryPath && "1",
      RETROVANE_VIDEO_SINK: usesPngEvents ? "png-event" : "raw-stream",
    };
    const directories: NodeJS.ProcessEnv = {
      RETROVANE_CORE_BUNDLE_DIR: coreBundleDirectoryPath,
      RETROVANE_DOLPHIN_SYS_DIR: this.dolphinSys.resolveDolphinSysDirectoryPath(),
      RETROVANE_PCSX2_ASSET_DIR: this.pcsx2Assets.resolvePcsx2AssetDirectoryPath(),
      RETROVANE_PPSSPP_ASSET_DIR: this.ppssppAssets.resolvePpssppAssetDirectoryPath(),
    };
    // An empty folder variable counts as unset; an empty default stays.
    return {
      ...environment,
      ...pickDefined(defaults, (name) => environment[name] === undefined),
      ...pickDefined(directories, (name) => !environment[name]),
    };
  }
}

/**
 * Values that are undefined are dropped before the caller spreads the result, as an undefined
 * entry would otherwise still overwrite an empty variable in the environment.
 */
function pickDefined(
  variables: NodeJS.ProcessEnv,
  isWanted: (name: string) => boolean,
): NodeJS.ProcessEnv {
  return Object.fromEntries(
    Object.entries(variables).filter(([name, value]) => value !== undefined && isWanted(name)),
  );
}
