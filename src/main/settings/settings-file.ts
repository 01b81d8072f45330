import path from "node:path";
import {
  type DesktopControllerSettingsSnapshot,
  type DesktopInputMappingProfile,
  migrateDesktopControllerSettingsSnapshot,
} from "@retrovane/shared/input";
import {
  createDefaultDesktopSettingsRecord,
  type DesktopSettingsRecord,
} from "@retrovane/shared/settings";
import { app } from "electron";
import { JsonRecordFile } from "../persistence/json-record-file.ts";
import {
  isDesktopAppSettingsSnapshot,
  normalizeLegacyDesktopAppSettingsSnapshot,
} from "./app-settings.ts";
import { normalizeDesktopAudioVideoSettingsSnapshot } from "./audio-video-settings.ts";
import { isRecord } from "./members.ts";

/** All of the user's settings. Whoever changes them shares the one object with its update queue. */
export class DesktopSettingsFile {
  private readonly file = new JsonRecordFile(
    () => path.join(app.getPath("userData"), "retrovane-desktop-settings.json"),
    normalizeSettingsRecord,
  );

  get filePath(): string {
    return this.file.filePath;
  }

  read(): Promise<DesktopSettingsRecord> {
    return this.file.read();
  }

  update(
    updater: (
      record: DesktopSettingsRecord,
    ) => DesktopSettingsRecord | Promise<DesktopSettingsRecord>,
  ): Promise<DesktopSettingsRecord> {
    return this.file.update(async (record) => {
      const updated = await updater(record);
      if (!updated) throw new Error("Desktop settings update did not produce a settings record.");
      return updated;
    });
  }
}

/** Every part is checked on its own, so a damaged part costs only that part. */
function normalizeSettingsRecord(stored: unknown): DesktopSettingsRecord {
  const defaults = createDefaultDesktopSettingsRecord();
  if (!isRecord(stored)) return defaults;
  const appSettings = normalizeLegacyDesktopAppSettingsSnapshot(stored.appSettings);
  return {
    appSettings: isDesktopAppSettingsSnapshot(appSettings) ? appSettings : defaults.appSettings,
    audioVideoSettings:
      normalizeDesktopAudioVideoSettingsSnapshot(stored.audioVideoSettings) ??
      defaults.audioVideoSettings,
    controllerSettings: isDesktopControllerSettingsSnapshot(stored.controllerSettings)
      ? migrateDesktopControllerSettingsSnapshot(stored.controllerSettings)
      : null,
    importedSourcePaths: normalizePaths(stored.importedSourcePaths),
    inputMappingProfile: isDesktopInputMappingProfile(stored.inputMappingProfile)
      ? stored.inputMappingProfile
      : null,
    watchFolderPaths: normalizePaths(stored.watchFolderPaths),
  };
}

function normalizePaths(stored: unknown): string[] {
  if (!Array.isArray(stored)) return [];
  return stored
    .filter((entry) => typeof entry === "string" && entry !== "")
    .map((entry) => path.resolve(entry));
}

/** Damaged `advanced` values are left to the migration: they must not cost the user every mapping. */
export function isDesktopControllerSettingsSnapshot(
  value: unknown,
): value is DesktopControllerSettingsSnapshot {
  if (!isRecord(value)) return false;
  const lists = ["macros", "playerAssignments", "profiles", "shortcuts", "systemDefaults"];
  return (
    lists.every((name) => Array.isArray(value[name])) &&
    (value.knownControllers === undefined || Array.isArray(value.knownControllers))
  );
}

export function isDesktopInputMappingProfile(value: unknown): value is DesktopInputMappingProfile {
  return (
    isRecord(value) &&
    typeof value.id === "string" &&
    typeof value.title === "string" &&
    typeof value.maxControllers === "number" &&
    Array.isArray(value.gameplayBindings) &&
    Array.isArray(value.menuBindings)
  );
}
