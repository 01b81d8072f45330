/*
 * Puts the application's own watch folder in front of those from the settings and copies all other
 * settings unchanged into a new record.
 */
import type { DesktopSettingsRecord } from "@retrovane/shared/settings";
import type { DesktopProjectWatchFolderService } from "../watching/project-watch-folder-service.ts";
import { dedupePaths } from "./stored-paths.ts";

/** The settings with the watch folders that are really scanned and watched. */
export class DesktopLibraryRuntimeSettingsResolver {
  constructor(private readonly projectWatchFolderService: DesktopProjectWatchFolderService) {}

  async createRuntimeSettingsRecord(
    settings: DesktopSettingsRecord,
  ): Promise<DesktopSettingsRecord> {
    // Creates the folder when it is missing, so the record never names it before it exists.
    const projectWatchFolderPath = await this.projectWatchFolderService.ensureReady();
    return {
      ...settings,
      watchFolderPaths: dedupePaths([projectWatchFolderPath, ...settings.watchFolderPaths]),
    };
  }
}
