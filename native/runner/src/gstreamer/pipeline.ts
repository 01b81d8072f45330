import { type ChildProcessWithoutNullStreams, spawn } from "node:child_process";
import path from "node:path";
import type { GStreamerRuntimeDescriptor } from "@retrovane/shared/emulation";

/** The runtime of the system, found on the search path. */
export const systemGStreamer: GStreamerRuntimeDescriptor = {
  binDirectoryPath: null,
  launchExecutablePath: "gst-launch-1.0",
  pluginDirectoryPath: null,
  pluginScannerPath: null,
};

/**
 * Runs a pipeline as a process of its own; its elements read and write the standard streams. One that
 * writes nothing can tell there what it does.
 */
export function startPipeline(
  runtime: GStreamerRuntimeDescriptor,
  description: string,
  { isTalkative = false } = {},
): ChildProcessWithoutNullStreams {
  const options = isTalkative ? [] : ["-q"];
  const pipeline = spawn(runtime.launchExecutablePath, [...options, ...description.split(/\s+/)], {
    env: createEnvironment(runtime),
    windowsHide: true,
  });
  // A pipeline that cannot start or ends early is noticed by its exit code and closed streams.
  pipeline.on("error", () => {});
  pipeline.stdin.on("error", () => {});
  pipeline.stderr.resume(); // left unread, its warnings would halt it one day
  return pipeline;
}

function createEnvironment(runtime: GStreamerRuntimeDescriptor): NodeJS.ProcessEnv {
  const environment = { ...process.env };
  const { binDirectoryPath, pluginDirectoryPath, pluginScannerPath } = runtime;
  if (binDirectoryPath) {
    environment.PATH = [binDirectoryPath, process.env.PATH].join(path.delimiter);
  }
  if (pluginDirectoryPath) environment.GST_PLUGIN_SYSTEM_PATH_1_0 = pluginDirectoryPath;
  if (pluginScannerPath) environment.GST_PLUGIN_SCANNER_1_0 = pluginScannerPath;
  return environment;
}
