/*
 * Finds the runner executable by testing paths in order of preference and returning the first that
 * exists, or undefined. A configured path comes first, then builds under the project roots, then
 * packaged copies.
 */
import { existsSync } from "node:fs";
import path from "node:path";
import type { ShellDesktopRuntimePathResolver } from "./runtime-paths.ts";

/**
 * Both names are tried on every system, the one without an ending first.
 */
const runnerExecutableFileNames = ["retrovane_runner", "retrovane_runner.exe"];
const buildDirectoryNames = ["build/release", "build/debug"];

export class FilesystemRunnerBinaryPathResolver {
  constructor(private readonly runtimePaths: ShellDesktopRuntimePathResolver) {}

  resolveRunnerBinaryPath(): string | undefined {
    const configuredPath = process.env.RETROVANE_RUNNER_BINARY_PATH;
    // A configured path that doesn't exist is no error: the search falls through to the
    // candidates.
    if (configuredPath && existsSync(configuredPath)) return configuredPath;
    return this.createCandidates().find((candidate) => existsSync(candidate));
  }

  private createCandidates(): string[] {
    // The root varies slowest and the build folder fastest. Each root gives release and debug of
    // `retrovane_runner`, then release and debug of `retrovane_runner.exe`.
    const built = this.runtimePaths
      .createProjectRootPathCandidates()
      .flatMap((root) =>
        runnerExecutableFileNames.flatMap((fileName) =>
          buildDirectoryNames.map((directoryName) =>
            path.join(root, "native/runner", directoryName, fileName),
          ),
        ),
      );
    const packaged = this.runtimePaths
      .createPackagedResourcePathCandidates()
      .flatMap((root) =>
        runnerExecutableFileNames.flatMap((fileName) => [
          path.join(root, "runner", fileName),
          path.join(root, "native/runner", fileName),
        ]),
      );
    return [...built, ...packaged];
  }
}
