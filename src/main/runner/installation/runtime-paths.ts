import path from "node:path";
import { app } from "electron";

/** The root folders under which the runner and its assets may lie. */
export class ShellDesktopRuntimePathResolver {
  /** An installed application must not run whatever lies in the folder it is started in. */
  createProjectRootPathCandidates(): string[] {
    const configuredRoot = process.env.RETROVANE_DESKTOP_REPO_ROOT;
    if (app.isPackaged) return dedupePathCandidates([configuredRoot]);
    const sourceTreeRoot = path.resolve(import.meta.dirname, "..", "..");
    return dedupePathCandidates([configuredRoot, sourceTreeRoot, process.cwd()]);
  }

  createPackagedResourcePathCandidates(): string[] {
    const { resourcesPath } = process;
    if (!resourcesPath) return [];
    return dedupePathCandidates([
      resourcesPath,
      path.join(resourcesPath, "app"),
      path.join(resourcesPath, "app.asar.unpacked"),
    ]);
  }
}

function dedupePathCandidates(paths: (string | undefined)[]): string[] {
  return [...new Set(paths.filter((candidate) => candidate !== undefined))].filter(Boolean);
}
