/*
 * Looks for a GStreamer runtime in a fixed order: the configured root, the folders shipped with
 * the app or kept in the source tree, and last the command installed on the system. A root folder
 * counts only if it holds the launch command, a plug-in folder with the right plug-ins and, except
 * on Linux, the plug-in scanner. The installed command is only asked for its version. Nothing is
 * cached, so each call looks at the disk again.
 */
import { execFile } from "node:child_process";
import { access, readdir } from "node:fs/promises";
import path from "node:path";
import type { GStreamerRuntimeDescriptor } from "@retrovane/shared/emulation";
import { app } from "electron";
import { findSourceTreeRoot } from "../../environment/source-tree.ts";

const launchCommand = "gst-launch-1.0";
/**
 * A command that hangs counts as unavailable after 15 seconds.
 */
const commandProbeTimeoutMs = 15_000;

/**
 * A single file name that matches one of these rules the whole runtime out.
 */
const forbiddenBundledGStreamerPluginPatterns = [/gstlibav/i, /gstx264/i, /ffmpeg/i];

/**
 * Each pattern has to match some file name, in part and in any case. "libgstvideoconvertscale.so"
 * therefore satisfies the pattern for videoconvert.
 */
const sharedRequiredPluginPatterns = [
  /coreelements/i,
  /videoconvert/i,
  /audioconvert/i,
  /audioresample/i,
  /isomp4|qtmux|mp4/i,
  /png/i,
  /multifile/i,
  /rawparse/i,
  /videoparsers/i,
  /audioparsers/i,
];
const linuxAndWindowsBundledGStreamerPluginPatterns = [
  ...sharedRequiredPluginPatterns,
  /openh264/i,
  /voaac/i,
];
const darwinBundledGStreamerPluginPatterns = [
  ...sharedRequiredPluginPatterns,
  /applemedia/i,
  /fdkaac/i,
];

/** Finds the GStreamer runtime with which the runner records clips. */
export class DesktopClipGStreamerRuntimeResolver {
  /**
   * A configured root is final: if it is unusable the answer is null, and neither the bundled
   * folders nor the installed command are tried.
   */
  async resolveRuntime(): Promise<GStreamerRuntimeDescriptor | null> {
    const configuredRootPath = process.env.RETROVANE_GSTREAMER_ROOT?.trim();
    if (configuredRootPath) return resolveRuntimeFromRootPath(configuredRootPath);
    for (const rootPath of await this.createBundledCandidatePaths()) {
      const runtime = await resolveRuntimeFromRootPath(rootPath);
      if (runtime) return runtime;
    }
    // A packaged app takes the installed command on Linux only; run from source, it may do so on
    // other platforms too.
    const mayUseInstalledRuntime = process.platform === "linux" || !app.isPackaged;
    if (!mayUseInstalledRuntime || !(await isCommandAvailable(launchCommand))) return null;
    return {
      binDirectoryPath: null,
      launchExecutablePath: launchCommand,
      pluginDirectoryPath: null,
      pluginScannerPath: null,
    };
  }

  /**
   * The order is the order of preference, with packaged folders before those of the source tree.
   * resourcesPath is set by Electron and undefined in plain Node.
   */
  async createBundledCandidatePaths(): Promise<string[]> {
    const { platform, resourcesPath } = process;
    const packaged = resourcesPath
      ? [path.join(resourcesPath, "gstreamer"), path.join(resourcesPath, "gstreamer", platform)]
      : [];
    const projectRootPath = findSourceTreeRoot();
    if (projectRootPath === undefined) return packaged;
    return [
      ...packaged,
      path.join(projectRootPath, "apps/desktop/build/resources/gstreamer"),
      path.join(projectRootPath, ".tools/gstreamer", platform),
      path.join(projectRootPath, ".tools/gstreamer"),
    ];
  }
}

/**
 * Accepts a root with "bin" and "lib" folders as well as a flat one with the programs directly in
 * it. In a flat root, binDirectoryPath is the root itself.
 */
export async function resolveRuntimeFromRootPath(
  rootPath: string,
): Promise<GStreamerRuntimeDescriptor | null> {
  const at = (...names: string[]) => path.join(rootPath, ...names);
  const suffix = process.platform === "win32" ? ".exe" : "";
  const launchName = `${launchCommand}${suffix}`;
  const scannerName = `gst-plugin-scanner${suffix}`;
  const launchExecutablePath = await resolveExistingPath([at("bin", launchName), at(launchName)]);
  const pluginDirectoryPath = await resolveExistingPath([
    at("lib", "gstreamer-1.0"),
    at("lib64", "gstreamer-1.0"),
    at("plugins"),
  ]);
  const pluginScannerPath = await resolveExistingPath([
    at("libexec", "gstreamer-1.0", scannerName),
    at("bin", scannerName),
    at(scannerName),
  ]);
  if (!launchExecutablePath || !pluginDirectoryPath) return null;
  // On Linux a missing scanner is passed on as null instead of ruling the runtime out.
  if (!pluginScannerPath && process.platform !== "linux") return null;
  if (!(await holdsUsablePlugins(pluginDirectoryPath))) return null;
  return {
    binDirectoryPath: path.dirname(launchExecutablePath),
    launchExecutablePath,
    pluginDirectoryPath,
    pluginScannerPath,
  };
}

async function holdsUsablePlugins(pluginDirectoryPath: string): Promise<boolean> {
  // A folder that can't be read counts as empty and so fails for lack of the required plug-ins.
  const fileNames = await readdir(pluginDirectoryPath).catch(() => []);
  const isPresent = (pattern: RegExp) => fileNames.some((fileName) => pattern.test(fileName));
  return (
    !forbiddenBundledGStreamerPluginPatterns.some(isPresent) &&
    resolveRequiredBundledGStreamerPluginPatterns().every(isPresent)
  );
}

/**
 * Platforms other than darwin share the second list.
 */
function resolveRequiredBundledGStreamerPluginPatterns(): RegExp[] {
  return process.platform === "darwin"
    ? darwinBundledGStreamerPluginPatterns
    : linuxAndWindowsBundledGStreamerPluginPatterns;
}

/**
 * Returns the first path that exists, so callers list the preferred place first.
 */
async function resolveExistingPath(candidatePaths: string[]): Promise<string | null> {
  for (const candidatePath of candidatePaths) {
    if (await pathExists(candidatePath)) return candidatePath;
  }
  return null;
}

/**
 * Without a mode, access tests only that the path exists, not that it can be run.
 */
async function pathExists(candidatePath: string): Promise<boolean> {
  return access(candidatePath).then(
    () => true,
    () => false,
  );
}

/**
 * Does not reject: a command that isn't found, exits with an error or runs into the timeout gives
 * false. The process runs beside the event loop, so the rest of the app goes on meanwhile.
 */
function isCommandAvailable(command: string): Promise<boolean> {
  return new Promise((resolve) => {
    execFile(
      command,
      ["--version"],
      { timeout: commandProbeTimeoutMs, windowsHide: true },
      (error) => resolve(error === null),
    );
  });
}
