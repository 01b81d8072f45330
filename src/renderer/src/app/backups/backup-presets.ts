/*
 * Defines named sets of backup categories and finds which name, if one fits, describes a given
 * set. The mode is derived from the categories and not stored beside them, so the two can't drift
 * apart.
 */
import type { BackupCategories } from "@retrovane/shared/backup";

export type BackupPresetMode = "settingsOnly" | "fullSetup" | "libraryArchive" | "custom";

export const backupPresetCategories = {
  settingsOnly: { roms: false, saveStates: false, screenshots: false, settings: true },
  fullSetup: { roms: false, saveStates: true, screenshots: true, settings: true },
  libraryArchive: { roms: true, saveStates: true, screenshots: true, settings: true },
} satisfies Partial<Record<BackupPresetMode, BackupCategories>>;

export const defaultBackupCategories: BackupCategories = backupPresetCategories.fullSetup;

/**
 * Listed by hand for the comparison below; a category left out here would be ignored when presets
 * are matched.
 */
const categoryNames = ["roms", "saveStates", "screenshots", "settings"] as const;

export function resolveBackupPresetMode(categories: BackupCategories): BackupPresetMode {
  const presets = Object.entries(backupPresetCategories) as [BackupPresetMode, BackupCategories][];
  const preset = presets.find(([, chosen]) =>
    categoryNames.every((name) => chosen[name] === categories[name]),
  );
  // No match means a mix of the user's own: full setup without settings, for example, is "custom".
  return preset?.[0] ?? "custom";
}
