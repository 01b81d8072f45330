/*
 * Finds the first folder that directly holds a libretro core library for the running platform.
 * Candidates are listed in order of preference (configured folder, project roots, packaged
 * resources), and each is read from disk until one fits. Nothing is cached, so a later call sees
 * folders that have changed since.
 */
import { readdirSync } from "node:fs";
import path from "node:path";
import type { ShellDesktopRuntimePathResolver } from "./runtime-paths.ts";

export class DesktopDynamicLibraryExtensionResolver {
  resolveDynamicLibraryExtension(): string {
    if (process.platform === "win32") return "dll";
    return process.platform === "darwin" ? "dylib" : "so";
  }
}

export class FilesystemRunnerCoreBundlePathResolver {
  constructor(
    private readonly runtimePaths: ShellDesktopRuntimePathResolver,
    private readonly extensions: DesktopDynamicLibraryExtensionResolver,
  ) {}

  resolveCoreBundleDirectoryPath(): string | undefined {
    return this.createCandidates().find((candidate) => this.holdsCoreLibrary(candidate));
  }

  private createCandidates(): string[] {
    // Unset or empty, the variable adds no candidate. A configured folder without a core library
    // is passed over and the search goes on.
    const configuredPath = process.env.RETROVANE_CORE_BUNDLE_DIR;
    return [
      ...(configuredPath ? [configuredPath] : []),
      ...this.runtimePaths
        .createProjectRootPathCandidates()
        .map((root) => path.join(root, "native/runner/cores")),
      ...this.runtimePaths
        .createPackagedResourcePathCandidates()
        .flatMap((root) => [path.join(root, "cores"), path.join(root, "native/runner/cores")]),
    ];
  }

  private holdsCoreLibrary(directoryPath: string): boolean {
    // On Linux this is `_libretro.so`, so `snes9x_libretro.so` counts and `snes9x_libretro.info`
    // doesn't.
    const ending = `_libretro.${this.extensions.resolveDynamicLibraryExtension()}`;
    try {
      const entries = readdirSync(directoryPath, { withFileTypes: true });
      // A directory entry describes a symbolic link itself, so `isFile()` is false for a link to a
      // library.
      return entries.some((entry) => entry.isFile() && entry.name.endsWith(ending));
    } catch {
      // A folder that doesn't exist or can't be read ends up here and counts as one without cores,
      // as does a path that leads to a file.
      return false;
    }
  }
}
