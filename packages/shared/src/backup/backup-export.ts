/*
 * Types for making a backup: the request picks categories, consoles and a destination, and the
 * result tells what was written and where.
 */
import type { BackupCategories, BackupRomScope, BackupSystemRecord } from "./backup-contents.ts";
import type { CloudBackupProviderRequest, CloudBackupRemoteEntry } from "./cloud-backup.ts";

export interface BackupExportSummary {
  gameCount: number;
  romSizeBytes: number;
  saveStateCount: number;
  saveStateLibraryEntryCount: number;
  screenshotCount: number;
  settingsIncluded: boolean;
  systems: BackupSystemRecord[];
  totalSizeBytes: number;
}

export interface BackupExportRequest {
  /** Categories left out count as chosen. */
  categories: Partial<BackupCategories>;
  /**
   * `kind` tells the two forms apart; only the cloud one has a `providerId`, beside `kind` and not
   * nested.
   */
  destination?: { kind: "local" } | ({ kind: "cloud" } & CloudBackupProviderRequest);
  romScope: BackupRomScope;
}

/** All null when the user cancelled. */
export interface BackupExportResult {
  cloudBackup: CloudBackupRemoteEntry | null;
  filePath: string | null;
  /** Names what couldn't be read. */
  leftOutNotice: string | null;
  summary: BackupExportSummary | null;
}
