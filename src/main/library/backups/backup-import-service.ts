import type {
  BackupImportRequest,
  BackupImportResult,
  BackupPreview,
  BackupPreviewRequest,
} from "@retrovane/shared/backup";
import type { DesktopBackupCollaborators } from "./create-backups.ts";

/** Brings backups back: adds to what the user has, and removes nothing. */
export class DesktopBackupImportService {
  constructor(readonly collaborators: DesktopBackupCollaborators) {}

  /** Asks for a file when the request names none; null when the user cancels. */
  async previewBackup(_request: BackupPreviewRequest): Promise<BackupPreview | null> {
    throw new Error("Backups can't be read yet.");
  }

  async importBackup(_request: BackupImportRequest): Promise<BackupImportResult> {
    throw new Error("Backups can't be read yet.");
  }
}
