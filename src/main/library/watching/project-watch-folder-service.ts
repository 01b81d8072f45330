import { mkdir } from "node:fs/promises";
import path from "node:path";
import { app } from "electron";
import { normalizeProfileName } from "../../environment/profile.ts";
import { findSourceTreeRoot } from "../../environment/source-tree.ts";

const projectWatchFolderName = "watch-folder";

/** The one watch folder that is always there. */
export class DesktopProjectWatchFolderService {
  /** Its path; created when missing. */
  async ensureReady(): Promise<string> {
    const folderPath = path.join(this.resolveRootPath(), projectWatchFolderName);
    await mkdir(folderPath, { recursive: true });
    return folderPath;
  }

  /** A profile has a folder of its own, like everything else. */
  resolveRootPath(): string {
    const hasProfile = normalizeProfileName(process.env.RETROVANE_DESKTOP_PROFILE) !== null;
    return (hasProfile ? undefined : findSourceTreeRoot()) ?? app.getPath("userData");
  }
}
