import type {
  BackupExportRequest,
  BackupExportResult,
  BackupExportSummary,
} from "@retrovane/shared/backup";
import type { DesktopBackupCollaborators } from "./create-backups.ts";

/** Makes backups, and says how much one of the whole library would take. */
export class DesktopBackupExportService {
  constructor(readonly collaborators: DesktopBackupCollaborators) {}

  async getExportSummary(): Promise<BackupExportSummary> {
    throw new Error("Backups can't be made yet.");
  }

  /** Asks where to save the archive. */
  async exportBackup(_request: BackupExportRequest): Promise<BackupExportResult> {
    throw new Error("Backups can't be made yet.");
  }

  async exportBackupToFile(
    _request: BackupExportRequest,
    _archiveFilePath: string,
  ): Promise<BackupExportResult> {
    throw new Error("Backups can't be made yet.");
  }
}

/** The name that a new backup is given, without its folder. */
export function createBackupFileName(now = new Date()): string {
  return `${sanitizeBackupExportFileName(`Retrovane Backup ${now.toISOString().slice(0, 10)}`)}.rvbackup`;
}

export function sanitizeBackupExportFileName(text: string): string {
  const name = text
    .trim()
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, "_")
    .replace(/\s+/g, " ");
  return name.slice(0, 96) || "Retrovane Backup";
}
