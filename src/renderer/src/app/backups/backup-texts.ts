/*
 * Turns backup state into the wording and numbers that the page shows. The functions are pure:
 * they take snapshots, previews or results and return text, a percentage or option lists. Those
 * for Dropbox accept a missing provider and treat it as not configured or not connected, so
 * callers need no loading check of their own.
 */
import type {
  BackupImportResult,
  BackupPreview,
  BackupProgressSnapshot,
  BackupSettingsMode,
  CloudBackupProviderSnapshot,
} from "@retrovane/shared/backup";
import { formatByteCount } from "../format-byte-count.ts";

const settingsWarnings: Record<string, string> = {
  "absolute-paths-require-confirmation":
    "Watch folders and import paths stay on this device unless path metadata restore is explicitly enabled.",
  "legacy-v1-library-backup": "Library-only backup. Settings are not included.",
  "settings-not-included": "Settings were not exported with this backup.",
};

export function createSettingsWarningLabel(warning: string): string {
  // A code without a text of its own is shown as it is rather than hidden.
  return settingsWarnings[warning] ?? warning;
}

/**
 * Each phase has a text for both operations, so the lookup by phase and then operation can't come
 * up empty.
 */
const progressLabels = {
  idle: { export: "Idle", import: "Idle" },
  preparing: { export: "Reading backup files", import: "Preparing restore" },
  writing: { export: "Creating backup", import: "Reading backup" },
  validating: { export: "Validating backup", import: "Checking backup" },
  merging: { export: "Preparing backup", import: "Restoring backup" },
  uploading: { export: "Uploading backup to Dropbox", import: "Uploading backup" },
  finalizing: { export: "Finalizing backup", import: "Finishing restore" },
  complete: { export: "Backup completed", import: "Backup restored" },
  error: { export: "Backup failed", import: "Restore failed" },
} as const;

/**
 * In these phases nothing moves, so counts left in the snapshot are not shown.
 */
const phasesAtRest = ["idle", "complete", "error"];
/**
 * Counts in these phases are bytes for an export only; an import reports plain counts in the same
 * phases.
 */
const phasesInBytes = ["preparing", "validating", "writing", "uploading"];

export function isBackupTaskRunning({ phase }: BackupProgressSnapshot): boolean {
  return !phasesAtRest.includes(phase);
}

export function createBackupProgressLabel(progress: BackupProgressSnapshot): string {
  const { completedCount, operation, phase, totalCount } = progress;
  // Without an operation the export wording is used, which for "idle" is the same as the import
  // wording.
  const label = progressLabels[phase][operation ?? "export"];
  // A total of zero means that the amount isn't known or there is nothing to count, so "0/0" is
  // avoided.
  if (totalCount <= 0 || !isBackupTaskRunning(progress)) return label;
  return operation === "export" && phasesInBytes.includes(phase)
    ? `${label} ${formatByteCount(completedCount)} / ${formatByteCount(totalCount)}`
    : `${label} ${completedCount}/${totalCount}`;
}

/** 100 only once all is done. */
export function getBackupProgressPercent({
  completedCount,
  phase,
  totalCount,
}: BackupProgressSnapshot): number {
  // Checked before the counts, since a finished task may report fewer done than its total: 5 of 9
  // still gives 100.
  if (phase === "complete") return 100;
  // The cap matters through rounding: 999 of 1000 is 99.9, which would round to 100 while work
  // still goes on. A total of zero gives 0 instead of a division by zero.
  return totalCount > 0 ? Math.min(99, Math.round((completedCount / totalCount) * 100)) : 0;
}

export function createSettingsRestoreHint(
  { settings }: BackupPreview,
  settingsMode: BackupSettingsMode,
): string {
  if (!settings.included) {
    return "This backup does not include app settings, shortcuts, macros, or controller profiles.";
  }
  const { controllerProfileCount, knownControllerCount, macroCount, shortcutCount } = settings;
  // Modes other than "merge" get the bare counts, so "skip" and "replace" share a text that
  // promises nothing about merging.
  return settingsMode === "merge"
    ? `Restores app/audio/video defaults and merges ${controllerProfileCount} profiles, ${shortcutCount} shortcuts, ${macroCount} macros, and ${knownControllerCount} known controllers.`
    : `${controllerProfileCount} profiles, ${shortcutCount} shortcuts, ${macroCount} macros, ${knownControllerCount} known controllers.`;
}

export function createImportMessage(
  {
    importedGameCount,
    importedSettings,
    setAsideGameSaveCount,
    skippedIdenticalRomCount,
  }: BackupImportResult,
  settingsMode: BackupSettingsMode,
): string {
  // Worked out in any case but used only if the result says that settings were imported, so a
  // backup without them ends the sentence after the duplicates.
  const settings =
    settingsMode === "replace" ? "; replaced settings" : "; restored settings and merged profiles";
  const imported = `Imported ${importedGameCount} games; skipped ${skippedIdenticalRomCount} duplicates${importedSettings ? settings : ""}.`;
  return setAsideGameSaveCount > 0
    ? `${imported} ${setAsideGameSaveCount} in-game saves of the backup were set aside. Import it again with "Overwrite" to use them.`
    : imported;
}

export function createSettingsErrorMessage(fallback: string, error: unknown): string {
  // Anything can be thrown, so other values are made into text first; null and undefined become an
  // empty string and lead to the fallback.
  const message = error instanceof Error ? error.message : String(error ?? "");
  return message.includes("Secure Dropbox token storage is not available")
    ? "Secure token storage is not available on this system, so Dropbox cannot be connected safely."
    : fallback;
}

type Provider = CloudBackupProviderSnapshot | undefined;

export function createStatusPill(provider: Provider) {
  // The order matters: a provider without configuration counts as "Not configured" whatever its
  // connection says.
  if (!provider?.configured) return { label: "Not configured", variant: "amber" } as const;
  return provider.connected
    ? ({ label: "Connected", variant: "green" } as const)
    : ({ label: "Disconnected", variant: "default" } as const);
}

export function createDropboxHint(provider: Provider): string {
  if (!provider?.configured) {
    return "Set RETROVANE_DROPBOX_APP_KEY to enable Dropbox cloud backups.";
  }
  if (!provider.connected) return "Connect Dropbox to upload and restore .rvbackup archives.";
  // Comes after the connection check, so a failed list is mentioned only while Dropbox is
  // connected.
  if (provider.remoteBackupsStatus === "error") {
    return "Dropbox is connected, but backups could not be loaded.";
  }
  return provider.accountDisplayName === null
    ? "Dropbox is ready for Retrovane backups."
    : `Connected as ${provider.accountDisplayName}.`;
}

export function createCloudBackupListHint(provider: Provider): string {
  // The failure is told apart from an empty list, which would otherwise read as if there were no
  // backups.
  if (provider?.remoteBackupsStatus === "error") return "Dropbox backups could not be loaded.";
  return provider && provider.remoteBackups.length > 0
    ? "Select a Dropbox backup to preview."
    : "No Dropbox backups found.";
}

/**
 * Dropbox stays in the list but can't be picked until it is connected.
 */
export function createPlaceOptions(provider: Provider) {
  return [
    { label: "Local file", value: "local" },
    { disabled: !provider?.connected, label: "Dropbox", value: "dropbox" },
  ] as const;
}
