import path from "node:path";
import type { DesktopSettingsRecord } from "@retrovane/shared/settings";
import type { DesktopProjectWatchFolderService } from "../watching/project-watch-folder-service.ts";

/** The settings with the watch folders that are really scanned and watched. */
export class DesktopLibraryRuntimeSettingsResolver {
  constructor(private readonly projectWatchFolderService: DesktopProjectWatchFolderService) {}

  async createRuntimeSettingsRecord(
    settings: DesktopSettingsRecord,
  ): Promise<DesktopSettingsRecord> {
    const projectWatchFolderPath = await this.projectWatchFolderService.ensureReady();
    return {
      ...settings,
      watchFolderPaths: dedupePaths([projectWatchFolderPath, ...settings.watchFolderPaths]),
    };
  }
}

export function dedupePaths(paths: readonly string[]): string[] {
  return [...new Set(paths.map((entry) => path.resolve(entry)))];
}
