export type BackupProgressPhase =
  | "idle"
  | "preparing"
  | "writing"
  | "validating"
  | "merging"
  | "uploading"
  | "finalizing"
  | "complete"
  | "error";

/** Counts are bytes while exporting and uploading, files while importing. */
export interface BackupProgressSnapshot {
  completedCount: number;
  detail: string | null;
  operation: "export" | "import" | null;
  phase: BackupProgressPhase;
  /** 0 while unknown. */
  totalCount: number;
}

export const idleDesktopBackupProgressSnapshot: BackupProgressSnapshot = {
  completedCount: 0,
  detail: null,
  operation: null,
  phase: "idle",
  totalCount: 0,
};
