/*
 * Checks which GStreamer runtime is chosen, using made-up runtimes of empty files in a temporary
 * folder and a shell script in place of the installed command. Before each test the app path, the
 * search path, the configured root and the platform are set so that nothing from the real machine
 * is found. A test then adds the runtimes or the command it needs and asks the one shared
 * resolver, which keeps no state between calls.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import path from "node:path";
import { app } from "electron";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { DesktopClipGStreamerRuntimeResolver } from "./gstreamer-runtime.ts";

/**
 * Together, the shared names and one platform's own satisfy that platform's required patterns;
 * leaving one out makes a runtime unusable.
 */
const plugins = {
  linux: ["openh264", "voaacenc"],
  darwin: ["applemedia", "fdkaac"],
  shared: [
    "coreelements",
    "videoconvertscale",
    "audioconvert",
    "audioresample",
    "isomp4",
    "png",
    "multifile",
    "rawparse",
    "videoparsersbad",
    "audioparsers",
  ],
};
const resolver = new DesktopClipGStreamerRuntimeResolver();
/**
 * What the installed command resolves to: a bare name to be found through PATH, with no known
 * folders.
 */
const command = {
  binDirectoryPath: null,
  launchExecutablePath: "gst-launch-1.0",
  pluginDirectoryPath: null,
  pluginScannerPath: null,
};
let folder: string;

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), "gstreamer-"));
  vi.spyOn(app, "getAppPath").mockReturnValue(folder);
  // A blank value counts as not set, and it hides a root configured on the machine that runs the
  // tests.
  vi.stubEnv("RETROVANE_GSTREAMER_ROOT", " ");
  // The folder doesn't exist until installCommand makes it, so a GStreamer installed on the
  // machine isn't found.
  vi.stubEnv("PATH", path.join(folder, "search-path"));
  usePlatform("linux");
});

afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllEnvs();
  // Plain Node has no resourcesPath, so the property a test defined is deleted rather than
  // restored.
  Reflect.deleteProperty(process, "resourcesPath");
  usePlatform(realPlatform);
  rmSync(folder, { recursive: true });
});

/**
 * Read while the module loads, before a hook has changed the platform.
 */
const realPlatform = process.platform;

/**
 * process.platform is read-only, so an assignment wouldn't change it.
 */
function usePlatform(platform: NodeJS.Platform): void {
  Object.defineProperty(process, "platform", { value: platform });
}

/**
 * Empty files are enough, since the resolver looks only at names and whether the files exist.
 */
function createRuntime(root: string, pluginNames: string[], files: string[] = []): string {
  const rootPath = path.join(folder, root);
  const pluginFiles = pluginNames.map((name) => `lib/gstreamer-1.0/libgst${name}.so`);
  for (const file of ["bin/gst-launch-1.0", ...pluginFiles, ...files]) {
    mkdirSync(path.dirname(path.join(rootPath, file)), { recursive: true });
    writeFileSync(path.join(rootPath, file), "");
  }
  return rootPath;
}

/**
 * May be called once per test, as mkdirSync throws when the folder is already there. The mode
 * makes the script executable.
 */
function installCommand(script: string): void {
  mkdirSync(path.join(folder, "search-path"));
  writeFileSync(path.join(folder, "search-path/gst-launch-1.0"), `#!/bin/sh\n${script}\n`, {
    mode: 0o755,
  });
}

it("takes the packaged runtime before the installed one", async () => {
  installCommand("exit 0");
  expect(await resolver.resolveRuntime()).toEqual(command);
  // It has to be configurable, or afterEach couldn't delete it.
  Object.defineProperty(process, "resourcesPath", { configurable: true, value: folder });
  // The first candidate, the folder "gstreamer" itself, holds no launch command, so the search
  // moves on to its "linux" subfolder.
  const rootPath = createRuntime("gstreamer/linux", [...plugins.shared, ...plugins.linux]);
  expect(await resolver.resolveRuntime()).toEqual({
    binDirectoryPath: path.join(rootPath, "bin"),
    launchExecutablePath: path.join(rootPath, "bin/gst-launch-1.0"),
    pluginDirectoryPath: path.join(rootPath, "lib/gstreamer-1.0"),
    pluginScannerPath: null,
  });
});

// Linux does without a plug-in scanner, while darwin needs one. The runtime with FFmpeg has all
// the required plug-ins and is refused for the extra one alone.
it.each([
  ["linux", "all it needs", plugins.linux, [], true],
  ["linux", "no AAC encoder", ["openh264"], [], false],
  ["linux", "a plug-in that may not be shipped", [...plugins.linux, "FFmpeg"], [], false],
  ["darwin", "no plug-in scanner", plugins.darwin, [], false],
  ["darwin", "all it needs", plugins.darwin, ["libexec/gstreamer-1.0/gst-plugin-scanner"], true],
] as const)(
  "on %s, judges a configured runtime with %s",
  async (platform, _case, own, files, isUsable) => {
    installCommand("exit 0");
    usePlatform(platform);
    const rootPath = createRuntime("configured", [...plugins.shared, ...own], [...files]);
    // The spaces around the path must be trimmed off.
    vi.stubEnv("RETROVANE_GSTREAMER_ROOT", ` ${rootPath} `);
    const runtime = await resolver.resolveRuntime();
    expect(runtime?.binDirectoryPath ?? null).toBe(isUsable ? path.join(rootPath, "bin") : null);
  },
);

it("has none when the installed command fails or is missing", async () => {
  expect(await resolver.resolveRuntime()).toBeNull();
  installCommand("exit 1");
  expect(await resolver.resolveRuntime()).toBeNull();
});

it("lets the back end go on while the installed command answers", async () => {
  const answer = path.join(folder, "answer");
  // The script waits for a file that setImmediate writes below. That callback runs only while the
  // event loop is free, so a blocking probe would never get its answer. The path of sleep is
  // absolute because PATH is replaced.
  installCommand(`until [ -e '${answer}' ]; do /bin/sleep 0.01; done`);
  const resolving = resolver.resolveRuntime();
  setImmediate(() => writeFileSync(answer, ""));
  expect(await resolving).toEqual(command);
});

it("takes a source tree's runtime only when it runs from that tree", async () => {
  createRuntime(".tools/gstreamer", [...plugins.shared, ...plugins.linux]);
  // These two files make the folder look like the project's source tree.
  for (const file of ["package.json", "native/runner/package.json"]) {
    mkdirSync(path.dirname(path.join(folder, file)), { recursive: true });
    writeFileSync(path.join(folder, file), "{}");
  }
  expect((await resolver.resolveRuntime())?.binDirectoryPath).toBe(
    path.join(folder, ".tools/gstreamer/bin"),
  );
  // Once packaged, the same tree no longer counts, and no command is installed to fall back on.
  vi.spyOn(app, "isPackaged", "get").mockReturnValue(true);
  expect(await resolver.resolveRuntime()).toBeNull();
});
