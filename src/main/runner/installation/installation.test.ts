/*
 * Checks the search for the runner, its cores and its assets against real files in a temporary
 * folder. Before each test, the places that the resolvers start from are pointed at subfolders of
 * it: `tree` for the project root, `resources` for the packaged files, `application` and
 * `working-folder` for the app and the current directory. None of these exists until a test
 * creates a file in it, so a test's own files decide what is found. The last group puts all
 * resolvers together behind the environment factory.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { app } from "electron";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import {
  FilesystemRunnerDolphinSysPathResolver,
  FilesystemRunnerPcsx2AssetPathResolver,
  FilesystemRunnerPpssppAssetPathResolver,
} from "./asset-paths.ts";
import {
  DesktopDynamicLibraryExtensionResolver,
  FilesystemRunnerCoreBundlePathResolver,
} from "./core-bundle-path.ts";
import { LibretroRunnerProcessEnvironmentFactory } from "./process-environment.ts";
import { FilesystemRunnerBinaryPathResolver } from "./runner-binary-path.ts";
import { ShellDesktopRuntimePathResolver } from "./runtime-paths.ts";

/**
 * The name follows the system that the tests run on, since the resolver accepts just that system's
 * library ending.
 */
const coreName = `snes9x_libretro.${new DesktopDynamicLibraryExtensionResolver().resolveDynamicLibraryExtension()}`;
let folder: string;

beforeEach(() => {
  // This has to come first, because `at` builds the paths below from `folder`.
  folder = mkdtempSync(path.join(tmpdir(), "installation-"));
  vi.stubEnv("RETROVANE_DESKTOP_REPO_ROOT", at("tree"));
  vi.spyOn(process, "cwd").mockReturnValue(at("working-folder"));
  vi.spyOn(app, "getAppPath").mockReturnValue(at("application"));
  // `configurable` is what lets `afterEach` delete the property again.
  Object.defineProperty(process, "resourcesPath", { configurable: true, value: at("resources") });
});

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
  Reflect.deleteProperty(process, "resourcesPath");
  rmSync(folder, { recursive: true });
});

/**
 * Joins names to the current test's folder, so it may be called only once `beforeEach` has made
 * one.
 */
const at = (...names: string[]) => path.join(folder, ...names);

/**
 * Makes an empty file along with its parent folders. The last argument always becomes a file, and
 * its path is returned so that a test can expect exactly that path.
 */
function create(...names: string[]): string {
  const filePath = at(...names);
  mkdirSync(path.dirname(filePath), { recursive: true });
  writeFileSync(filePath, "");
  return filePath;
}

describe("the runner program", () => {
  const find = () =>
    new FilesystemRunnerBinaryPathResolver(
      new ShellDesktopRuntimePathResolver(),
    ).resolveRunnerBinaryPath();

  it("is the configured one, else the release build, the debug build, the packaged one", () => {
    // The variable names a file that doesn't exist until the end of this test, so the resolver has
    // to pass over it in the first three searches.
    vi.stubEnv("RETROVANE_RUNNER_BINARY_PATH", at("configured"));
    // The files appear from the least to the most preferred, and earlier ones stay in place. Each
    // search therefore shows that the new file wins over all that were there before.
    const packaged = create("resources/runner/retrovane_runner");
    expect(find()).toBe(packaged);
    const debug = create("tree/native/runner/build/debug/retrovane_runner");
    expect(find()).toBe(debug);
    const release = create("tree/native/runner/build/release/retrovane_runner");
    expect(find()).toBe(release);
    const configured = create("configured");
    expect(find()).toBe(configured);
  });

  it("is taken from the application's own source tree, never from the one it is started in", () => {
    // Both folders get the same `package.json` files, so these can't be what tells them apart.
    for (const tree of ["working-folder", "application"]) {
      create(tree, "package.json");
      create(tree, "native/runner/package.json");
    }
    // A finished build in the current directory must not be picked up.
    create("working-folder/native/runner/build/release/retrovane_runner");
    expect(find()).toBeUndefined();
    const own = create("application/native/runner/build/release/retrovane_runner");
    expect(find()).toBe(own);
    // The build found a moment ago still exists, but a packaged app no longer looks into a source
    // tree.
    vi.spyOn(app, "isPackaged", "get").mockReturnValue(true);
    expect(find()).toBeUndefined();
  });
});

describe("the core bundle", () => {
  const find = () =>
    new FilesystemRunnerCoreBundlePathResolver(
      new ShellDesktopRuntimePathResolver(),
      new DesktopDynamicLibraryExtensionResolver(),
    ).resolveCoreBundleDirectoryPath();

  it("is a folder that itself holds a core library", () => {
    // The configured path leads to a file, which can't be listed as a folder and so counts as no
    // match.
    vi.stubEnv("RETROVANE_CORE_BUNDLE_DIR", create("a-file"));
    // Three near misses in one folder: a library one level too deep, a file with the wrong ending,
    // and a symbolic link to a real library.
    create("tree/native/runner/cores/nested", coreName);
    create("tree/native/runner/cores/snes9x_libretro.info");
    symlinkSync(create("elsewhere", coreName), at("tree/native/runner/cores", coreName));
    expect(find()).toBeUndefined();
    create("resources/cores", coreName);
    expect(find()).toBe(at("resources/cores"));
  });
});

describe("the asset folders", () => {
  const runtimePaths = new ShellDesktopRuntimePathResolver();
  const findDolphinSys = () =>
    new FilesystemRunnerDolphinSysPathResolver(runtimePaths).resolveDolphinSysDirectoryPath();

  it("may be configured by a folder around them", () => {
    // `around` isn't the wanted folder itself. The resolver has to find `dolphin-emu/Sys` below
    // it.
    vi.stubEnv("RETROVANE_DOLPHIN_SYS_DIR", at("around"));
    create("around/dolphin-emu/Sys/GameSettings/game.ini");
    expect(findDolphinSys()).toBe(at("around/dolphin-emu/Sys"));
  });

  it("are sought where they belong when the configured folder doesn't hold them", () => {
    // Nothing is created at this path, so the search has to go on to the usual places.
    vi.stubEnv("RETROVANE_DOLPHIN_SYS_DIR", at("empty"));
    // `GameSettings` becomes a plain file here, while the test above makes it a folder. Either is
    // enough for the folder to be found.
    create("resources/dolphin-system/dolphin-emu/Sys/GameSettings");
    create("resources/pcsx2-system/pcsx2/resources/GameIndex.yaml");
    create("tree/.core-build/source/ppsspp/assets/flash0/font/ltn0.pgf");
    expect([
      findDolphinSys(),
      new FilesystemRunnerPcsx2AssetPathResolver(runtimePaths).resolvePcsx2AssetDirectoryPath(),
      new FilesystemRunnerPpssppAssetPathResolver(runtimePaths).resolvePpssppAssetDirectoryPath(),
    ]).toEqual([
      at("resources/dolphin-system/dolphin-emu/Sys"),
      at("resources/pcsx2-system/pcsx2"),
      at("tree/.core-build/source/ppsspp/assets"),
    ]);
  });
});

describe("the runner's environment", () => {
  // `base` decides which variables count as set, whereas the core bundle search reads
  // `process.env`. A bundle folder given in `base` therefore doesn't steer that search.
  function createEnvironment(base: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
    const runtimePaths = new ShellDesktopRuntimePathResolver();
    return new LibretroRunnerProcessEnvironmentFactory(
      new FilesystemRunnerCoreBundlePathResolver(
        runtimePaths,
        new DesktopDynamicLibraryExtensionResolver(),
      ),
      new FilesystemRunnerPpssppAssetPathResolver(runtimePaths),
      new FilesystemRunnerPcsx2AssetPathResolver(runtimePaths),
      new FilesystemRunnerDolphinSysPathResolver(runtimePaths),
    ).createRunnerProcessEnvironment(base);
  }

  it("names only what was found", () => {
    expect(createEnvironment({ HOME: "/home/player" })).toEqual({
      HOME: "/home/player",
      RETROVANE_AUDIO_SINK: "autoaudiosink",
      RETROVANE_VIDEO_SINK: "raw-stream",
    });
  });

  it("never replaces what is set; an empty folder isn't", () => {
    create("tree/native/runner/cores", coreName);
    create("tree/native/runner/pcsx2-system/pcsx2/resources/GameIndex.yaml");
    // An empty bundle folder gets filled in, but the empty `RETROVANE_USE_LIBRETRO_CORES` stays
    // although a bundle is found. The given PCSX2 folder stays although assets exist in the tree.
    // The last variable turns on debug logs, and the frame transport also decides the video sink.
    const base = {
      RETROVANE_CORE_BUNDLE_DIR: "",
      RETROVANE_DESKTOP_FRAME_TRANSPORT: "png-event",
      RETROVANE_PCSX2_ASSET_DIR: "/my/assets",
      RETROVANE_USE_LIBRETRO_CORES: "",
      RV_NETPLAY_DIAGNOSTICS: "yes",
    };
    expect(createEnvironment(base)).toEqual({
      ...base,
      RETROVANE_AUDIO_SINK: "autoaudiosink",
      RETROVANE_CORE_BUNDLE_DIR: at("tree/native/runner/cores"),
      RETROVANE_RUNNER_DEBUG_LOGS: "1",
      RETROVANE_VIDEO_SINK: "png-event",
    });
    // The factory returns a new object and leaves the one it was given as it was.
    expect(base.RETROVANE_CORE_BUNDLE_DIR).toBe("");
  });
});
