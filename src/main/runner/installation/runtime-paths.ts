/*
 * Lists root folders in order of preference without checking that they exist, which is left to the
 * resolvers that use them.
 */
import path from "node:path";
import { findSourceTreeRoot } from "../../environment/source-tree.ts";

/** The root folders under which the runner and its assets may lie. */
export class ShellDesktopRuntimePathResolver {
  createProjectRootPathCandidates(): string[] {
    return dedupePathCandidates([process.env.RETROVANE_DESKTOP_REPO_ROOT, findSourceTreeRoot()]);
  }

  createPackagedResourcePathCandidates(): string[] {
    const { resourcesPath } = process;
    // Electron sets this property; under plain Node it is missing and there are no packaged roots.
    if (!resourcesPath) return [];
    return dedupePathCandidates([
      resourcesPath,
      path.join(resourcesPath, "app"),
      path.join(resourcesPath, "app.asar.unpacked"),
    ]);
  }
}

function dedupePathCandidates(paths: (string | undefined)[]): string[] {
  // A `Set` keeps the first of equal paths, so the order of preference survives. Empty strings
  // must go, because joining onto one gives a path relative to the current directory.
  return [...new Set(paths.filter((candidate) => candidate !== undefined))].filter(Boolean);
}
