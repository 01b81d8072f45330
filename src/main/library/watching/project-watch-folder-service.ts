import { existsSync } from "node:fs";
import { mkdir } from "node:fs/promises";
import path from "node:path";
import { app } from "electron";

const projectWatchFolderName = "watch-folder";

/** The one watch folder that is always there. */
export class DesktopProjectWatchFolderService {
  /** Its path; created when missing. */
  async ensureReady(): Promise<string> {
    const folderPath = path.join(this.resolveRootPath(), projectWatchFolderName);
    await mkdir(folderPath, { recursive: true });
    return folderPath;
  }

  resolveRootPath(): string {
    return findProjectRootPath([process.cwd(), app.getAppPath()]) ?? app.getPath("userData");
  }
}

function findProjectRootPath(startPaths: readonly string[]): string | undefined {
  return startPaths.flatMap(listFolderAndAncestors).find(hasProjectRootMarkers);
}

function listFolderAndAncestors(folderPath: string): string[] {
  const absolutePath = path.resolve(folderPath);
  const parentPath = path.dirname(absolutePath);
  return parentPath === absolutePath
    ? [absolutePath]
    : [absolutePath, ...listFolderAndAncestors(parentPath)];
}

function hasProjectRootMarkers(folderPath: string): boolean {
  return ["apps/desktop", "packages/shared"].every((project) =>
    existsSync(path.join(folderPath, project, "package.json")),
  );
}
