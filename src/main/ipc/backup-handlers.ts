import path from "node:path";
import { shell } from "electron";
import type { DesktopBackupExportService } from "../library/backups/backup-export-service.ts";
import type { DesktopBackupImportService } from "../library/backups/backup-import-service.ts";
import type { DesktopBackupProgressService } from "../library/backups/backup-progress-service.ts";
import type { DesktopLibrarySnapshotService } from "../library/snapshot/library-snapshot-service.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";

export function createBackupHandlers({
  desktopBackupExportService: exports,
  desktopBackupImportService: imports,
  desktopBackupProgressService: progress,
  desktopLibrarySnapshotService: library,
}: {
  desktopBackupExportService: DesktopBackupExportService;
  desktopBackupImportService: DesktopBackupImportService;
  desktopBackupProgressService: DesktopBackupProgressService;
  desktopLibrarySnapshotService: DesktopLibrarySnapshotService;
}): PageRequestHandlers<"backup"> {
  return {
    getDesktopBackupExportSummary: () => exports.getExportSummary(),
    getDesktopBackupProgressSnapshot: () => progress.getSnapshot(),
    exportDesktopBackup: (request) => exports.exportBackup(request),
    previewDesktopBackup: (request) => imports.previewBackup(request),
    importDesktopBackup: async (request) => {
      const before = await library.getSnapshot();
      const result = await imports.importBackup(request);
      const librarySnapshot = await library.refreshAfterExternalLibraryMutation(before);
      return { ...result, librarySnapshot };
    },
    revealDesktopBackup: async (request) => {
      const filePath: unknown = request?.backupFilePath;
      const isBackup =
        typeof filePath === "string" && path.isAbsolute(filePath) && /\.rvbackup$/i.test(filePath);
      if (!isBackup) throw new Error("Backup file path is invalid.");
      shell.showItemInFolder(filePath);
    },
  };
}
