import type {
  DesktopControllerSettingsSnapshot,
  StoredControllerSettings,
} from "./controller-settings.ts";
import {
  defaultControllerSettingsSchemaVersion,
  migrateDesktopControllerSettingsSnapshot,
} from "./controller-settings-migration.ts";

/** The least that a settings file can hold, with the members of a test. */
export function storedSettings(members: StoredControllerSettings = {}): StoredControllerSettings {
  return {
    advanced: { axisThreshold: 0.55, deadzone: 0.18, menuButtonOpensOnRelease: true },
    knownControllers: [],
    macros: [],
    playerAssignments: [],
    profiles: [],
    shortcuts: [],
    systemDefaults: [],
    ...members,
  };
}

/** The same as everybody but the migration sees it. */
export function completeSettings(
  members: StoredControllerSettings = {},
): DesktopControllerSettingsSnapshot {
  return migrateDesktopControllerSettingsSnapshot({
    ...storedSettings(members),
    schemaVersion: defaultControllerSettingsSchemaVersion,
  });
}
