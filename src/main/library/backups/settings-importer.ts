/*
 * Shows what settings a backup holds and brings them into the settings file. The preview relies on
 * the manifest alone and reads no payload. An import reads and checks the payload, copies the
 * current settings file aside, and then merges within the settings file's `update`. That order
 * matters: a payload that is refused throws before anything on disk has changed.
 */
import { copyFile, mkdir } from "node:fs/promises";
import path from "node:path";
import { readJsonFile } from "@retrovane/node-kit/atomic-file";
import type { BackupImportRequest, BackupSettingsPreview } from "@retrovane/shared/backup";
import type { DesktopInputMappingProfile } from "@retrovane/shared/input";
import { normalizeAppSettings } from "../../settings/app-settings.ts";
import { normalizeAudioVideoSettings } from "../../settings/audio-video-settings.ts";
import { hasMembers, isRecord } from "../../settings/members.ts";
import {
  type DesktopSettingsFile,
  inputMappingProfileTests,
  isDesktopControllerSettingsSnapshot,
} from "../../settings/settings-file.ts";
import type { BackupManifest, BackupSettingsRecord } from "./backup-manifest.ts";
import type { ExtractedBackup } from "./extracted-backup.ts";
import { type BackupSettingsPayload, mergeDesktopBackupSettingsRecord } from "./settings-merge.ts";

export class DesktopBackupSettingsImporter {
  constructor(private readonly settingsFile: DesktopSettingsFile) {}

  createPreview({ formatVersion, settings }: BackupManifest): BackupSettingsPreview {
    const included = settings !== null;
    // Gives 0 when the backup has no settings or its manifest lacks this count.
    const count = (name: keyof BackupSettingsRecord["counts"]) => settings?.counts?.[name] ?? 0;
    const missing = formatVersion === 1 ? "legacy-v1-library-backup" : "settings-not-included";
    const hasPaths = count("importedSourcePaths") > 0 || count("watchFolderPaths") > 0;
    // Holds at most one warning. With settings it appears only if at least one source or watch
    // folder path was counted; without them it tells why they are absent, which depends on the
    // format version.
    return {
      appSettingsIncluded: included,
      audioVideoSettingsIncluded: included,
      controllerProfileCount: count("controllerProfiles"),
      controllerSettingsIncluded: included,
      importedSourcePathCount: count("importedSourcePaths"),
      included,
      inputMappingProfileIncluded: included,
      knownControllerCount: count("knownControllers"),
      macroCount: count("macros"),
      shortcutCount: count("shortcuts"),
      systemMappingCount: count("systemMappings"),
      warnings: included ? (hasPaths ? ["absolute-paths-require-confirmation"] : []) : [missing],
      watchFolderPathCount: count("watchFolderPaths"),
    };
  }

  /** False when there was nothing to import. A copy of the settings from before is kept. */
  async importSettings(
    backup: ExtractedBackup,
    { restorePathMetadata, settingsMode: mode = "merge" }: BackupImportRequest,
  ): Promise<boolean> {
    if (mode === "skip" || !backup.manifest.settings) return false;
    // Must come before the copy and the update, since it throws on a payload that can't be used.
    const payload = await this.readPayload(backup);
    // A copy that fails doesn't stop the import, so the settings may be replaced without one.
    await this.writeRollbackCopy().catch(() => {});
    // The merge starts from the `current` that `update` passes in, not from settings read earlier.
    // Paths are restored only on an explicit true; an absent choice counts as no.
    await this.settingsFile.update((current) =>
      mergeDesktopBackupSettingsRecord(current, payload, mode, restorePathMetadata === true),
    );
    return true;
  }

  /**
   * App and audio/video settings are required, while controller settings and the mapping profile
   * may be absent and then become null. Controller settings are handed on as stored, because the
   * merge migrates them.
   */
  async readPayload(backup: ExtractedBackup): Promise<BackupSettingsPayload> {
    const { settings } = backup.manifest;
    if (!settings) throw new Error("Backup does not include settings.");
    const payload = await readJsonFile(backup.resolvePath(settings));
    if (
      !isRecord(payload) ||
      !isRecord(payload.appSettings) ||
      !isRecord(payload.audioVideoSettings)
    ) {
      throw new Error("Backup settings payload is invalid.");
    }
    const { controllerSettings = null, inputMappingProfile = null } = payload;
    // The migration would make defaults of them.
    if (controllerSettings !== null && !isDesktopControllerSettingsSnapshot(controllerSettings)) {
      throw new Error("Backup controller settings payload is invalid.");
    }
    if (inputMappingProfile !== null && !isInputMappingProfile(inputMappingProfile)) {
      throw new Error("Backup input mapping profile payload is invalid.");
    }
    // Without path metadata both lists are empty. They are still lists, so a replacing import that
    // restores paths would clear the current ones.
    const paths = isRecord(payload.pathMetadata) ? payload.pathMetadata : {};
    return {
      appSettings: normalizeAppSettings(payload.appSettings),
      audioVideoSettings: normalizeAudioVideoSettings(payload.audioVideoSettings),
      controllerSettings,
      inputMappingProfile,
      pathMetadata: {
        importedSourcePaths: readStringArray(paths.importedSourcePaths),
        watchFolderPaths: readStringArray(paths.watchFolderPaths),
      },
    };
  }

  /**
   * A file `settings.json` is copied to `backups/settings-before-import-<time>.json` beside it.
   * Colons can't stand in Windows file names, so a time such as 10:20:30.456Z is written
   * 10-20-30-456Z. The milliseconds keep imports in quick succession from sharing a name.
   */
  private async writeRollbackCopy(): Promise<void> {
    const { dir, ext, name } = path.parse(this.settingsFile.filePath);
    const time = new Date().toISOString().replace(/[:.]/g, "-");
    const copiesPath = path.join(dir, "backups");
    await mkdir(copiesPath, { recursive: true });
    await copyFile(
      this.settingsFile.filePath,
      path.join(copiesPath, `${name}-before-import-${time}${ext}`),
    );
  }
}

function isInputMappingProfile(value: unknown): value is DesktopInputMappingProfile {
  return hasMembers(value, inputMappingProfileTests);
}

/**
 * Entries that aren't strings are dropped one by one, so a single bad path doesn't cost the
 * others.
 */
function readStringArray(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((entry) => typeof entry === "string") : [];
}
