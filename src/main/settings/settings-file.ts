import path from "node:path";
import {
  type DesktopInputMappingProfile,
  migrateDesktopControllerSettingsSnapshot,
  type StoredControllerSettings,
} from "@retrovane/shared/input";
import type { DesktopSettingsRecord } from "@retrovane/shared/settings";
import { app } from "electron";
import { JsonRecordFile } from "../persistence/json-record-file.ts";
import { normalizeAppSettings } from "./app-settings.ts";
import { normalizeAudioVideoSettings } from "./audio-video-settings.ts";
import { hasMembers, isNumber, isRecord, isText, type MemberTests } from "./members.ts";

/** All of the user's settings. Whoever changes them shares the one object with its update queue. */
export class DesktopSettingsFile {
  private readonly file = new JsonRecordFile(
    () => path.join(app.getPath("userData"), "retrovane-desktop-settings.json"),
    normalizeSettingsRecord,
    [
      "appSettings",
      "audioVideoSettings",
      "controllerSettings",
      "importedSourcePaths",
      "inputMappingProfile",
      "watchFolderPaths",
    ],
  );

  get filePath(): string {
    return this.file.filePath;
  }

  read(): Promise<DesktopSettingsRecord> {
    return this.file.read();
  }

  /** As the saves asked for until now leave it. Fails when the file can't be read for now. */
  readInTurn(): Promise<DesktopSettingsRecord> {
    return this.file.readInTurn();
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

/**
 * Every part is repaired on its own, so a damaged member costs only itself. Parts that only a newer
 * version knows go with the next save.
 */
function normalizeSettingsRecord(stored: unknown): DesktopSettingsRecord {
  const parts = isRecord(stored) ? stored : {};
  let importedSourcePaths: string[] | undefined;
  return {
    appSettings: normalizeAppSettings(parts.appSettings),
    audioVideoSettings: normalizeAudioVideoSettings(parts.audioVideoSettings),
    controllerSettings: isDesktopControllerSettingsSnapshot(parts.controllerSettings)
      ? migrateDesktopControllerSettingsSnapshot(parts.controllerSettings)
      : null,
    /** Thousands, for which no window has to wait. */
    get importedSourcePaths() {
      importedSourcePaths ??= normalizePaths(parts.importedSourcePaths);
      return importedSourcePaths;
    },
    inputMappingProfile: hasMembers(parts.inputMappingProfile, inputMappingProfileTests)
      ? parts.inputMappingProfile
      : null,
    watchFolderPaths: normalizePaths(parts.watchFolderPaths),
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
): value is StoredControllerSettings {
  if (!isRecord(value)) return false;
  const lists = ["macros", "playerAssignments", "profiles", "shortcuts", "systemDefaults"];
  return (
    lists.every((name) => Array.isArray(value[name])) &&
    (value.knownControllers === undefined || Array.isArray(value.knownControllers))
  );
}

export const inputMappingProfileTests: MemberTests<DesktopInputMappingProfile> = {
  gameplayBindings: Array.isArray,
  id: isText,
  maxControllers: isNumber,
  menuBindings: Array.isArray,
  shortcutBindings: (value) => value === undefined || Array.isArray(value),
  title: isText,
};
