/*
 * Turns the current settings into one JSON source for a backup and describes it for the manifest.
 * The settings are read once, so payload and counts agree. The source is appended to the caller's
 * array, while the record is returned.
 */
import type { DesktopSettingsFile } from "../../settings/settings-file.ts";
import type { BackupFileSource } from "./backup-archive-codec.ts";
import type { BackupSettingsRecord } from "./backup-manifest.ts";
import { toJson } from "./export-source-collector.ts";

export const settingsArchivePath = "settings/desktop-settings.json";

export class DesktopBackupSettingsSourceCollector {
  constructor(private readonly settingsFile: DesktopSettingsFile) {}

  async collectSettingsSource(sources: BackupFileSource[]): Promise<BackupSettingsRecord> {
    // Source and watch folder paths are taken out so that they travel under `pathMetadata`, where
    // the importer looks for them and restores them only on request.
    const { importedSourcePaths, watchFolderPaths, ...settings } = await this.settingsFile.read();
    const { appSettings, audioVideoSettings, controllerSettings, inputMappingProfile } = settings;
    const payload = {
      appSettings,
      audioVideoSettings,
      controllerSettings,
      inputMappingProfile,
      pathMetadata: { importedSourcePaths, watchFolderPaths },
    };
    sources.push({
      bytes: toJson(payload),
      record: { path: settingsArchivePath, role: "settings" },
    });
    // Lets a preview show numbers without opening the payload. Without controller settings their
    // counts are 0 and the schema version is null.
    return {
      counts: {
        controllerProfiles: controllerSettings?.controllerProfiles?.length ?? 0,
        importedSourcePaths: importedSourcePaths.length,
        knownControllers: controllerSettings?.knownControllers?.length ?? 0,
        macros: controllerSettings?.macros.length ?? 0,
        shortcuts: controllerSettings?.shortcuts.length ?? 0,
        systemMappings: controllerSettings?.controllerSystemMappingAssignments?.length ?? 0,
        watchFolderPaths: watchFolderPaths.length,
      },
      path: settingsArchivePath,
      schemaVersions: { controllerSettings: controllerSettings?.schemaVersion ?? null },
    };
  }
}
