import type { DesktopLibrarySnapshot } from "../library/index.ts";
import type { BackupCategories, BackupSystemRecord } from "./backup-contents.ts";
import type { CloudBackupRemoteFileRequest } from "./cloud-backup.ts";

export interface BackupPreviewRequest {
  /** Null lets the user choose a file. */
  backupFilePath?: string | null;
  source?: { kind: "local" } | ({ kind: "cloud" } & CloudBackupRemoteFileRequest);
}

export interface BackupSettingsPreview {
  appSettingsIncluded: boolean;
  audioVideoSettingsIncluded: boolean;
  controllerProfileCount: number;
  controllerSettingsIncluded: boolean;
  importedSourcePathCount: number;
  included: boolean;
  inputMappingProfileIncluded: boolean;
  knownControllerCount: number;
  macroCount: number;
  shortcutCount: number;
  systemMappingCount: number;
  warnings: (
    | "legacy-v1-library-backup"
    | "settings-not-included"
    | "absolute-paths-require-confirmation"
  )[];
  watchFolderPathCount: number;
}

/** A save-state slot that the backup holds and the library has too. */
export interface BackupSlotConflict {
  backupGameId: string;
  coreId: string | null;
  existingUpdatedAt: string;
  gameTitle: string;
  key: string;
  slotId: string;
  targetGameId: string;
}

export interface BackupPreview {
  appVersion: string;
  backupFilePath: string;
  createdAt: string;
  differentHashGameCount: number;
  gameCount: number;
  identicalRomCount: number;
  romSizeBytes: number;
  saveStateCount: number;
  saveStateLibraryEntryCount: number;
  screenshotCount: number;
  selectedCategories: BackupCategories;
  settings: BackupSettingsPreview;
  slotConflicts: BackupSlotConflict[];
  systems: BackupSystemRecord[];
  totalSizeBytes: number;
}

export type BackupSettingsMode = "merge" | "replace" | "skip";
export type BackupSlotConflictMode = "overwrite" | "keepBoth";

export interface BackupImportRequest {
  activeSaveSlotConflictMode?: BackupSlotConflictMode;
  backupFilePath: string;
  /** Keys of `BackupSlotConflict`s whose existing slots give way. */
  overwriteActiveSaveSlotKeys?: string[];
  /** Also takes over the folders of the library, together with the mode "replace". */
  restorePathMetadata?: boolean;
  settingsMode?: BackupSettingsMode;
}

export interface BackupImportResult {
  importedGameCount: number;
  importedSaveStateCount: number;
  importedSaveStateLibraryEntryCount: number;
  importedScreenshotCount: number;
  importedSettings: boolean;
  mergedCheatSetCount: number;
  mergedMetadataCount: number;
  mergedPlayMetricsCount: number;
  /** Saves of the games' own, where the library has others that weren't to be overwritten. */
  setAsideGameSaveCount: number;
  skippedIdenticalRomCount: number;
}

export interface BackupImportReply extends BackupImportResult {
  librarySnapshot: DesktopLibrarySnapshot;
}
