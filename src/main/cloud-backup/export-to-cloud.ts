/*
 * Exports a backup into a temporary folder, uploads it from there and removes the folder, whatever
 * the outcome. The progress service hears of each stage: the upload starts with empty counts, then
 * follows the uploaded bytes, and ends as complete or as an error. The result is that of the local
 * export, with the remote entry added.
 */
import { mkdir, rm } from "node:fs/promises";
import path from "node:path";
import { createTemporaryPath } from "@retrovane/node-kit/temporary-names";
import type {
  BackupExportRequest,
  BackupExportResult,
  CloudBackupProviderRequest,
  CloudBackupRemoteEntry,
  CloudBackupUploadRequest,
} from "@retrovane/shared/backup";
import {
  createBackupFileName,
  type DesktopBackupExportService,
} from "../library/backups/backup-export-service.ts";
import type { DesktopBackupProgressService } from "../library/backups/backup-progress-service.ts";
import type { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import type { ReportUploadProgress } from "./dropbox-upload.ts";

const uploading = {
  detail: "Uploading backup to Dropbox",
  operation: "export",
  phase: "uploading",
} as const;

/** The archive lies on the disk only until it is uploaded. */
export async function exportToCloud(
  request: BackupExportRequest,
  { providerId }: CloudBackupProviderRequest,
  {
    exports,
    pathResolver,
    progress,
    upload,
  }: {
    exports: DesktopBackupExportService;
    pathResolver: DesktopManagedLibraryPathResolver;
    progress: DesktopBackupProgressService;
    /**
     * Handed in as a function, so the provider is passed along with the file and not chosen here.
     */
    upload(
      request: CloudBackupUploadRequest,
      onProgress: ReportUploadProgress,
    ): Promise<CloudBackupRemoteEntry>;
  },
): Promise<BackupExportResult> {
  // The system's own temporary folder may lie in memory. What a killed export leaves here is removed
  // when the application starts.
  const { romsDirectoryPath } = pathResolver.getPaths();
  const temporaryPath = createTemporaryPath(path.join(romsDirectoryPath, "cloud-backup-export"));
  const backupFilePath = path.join(temporaryPath, createBackupFileName());
  try {
    // Inside the try, so that a folder that can't be made is also reported as a failed export.
    await mkdir(temporaryPath, { recursive: true });
    const result = await exports.exportBackupToFile(request, backupFilePath);
    // Zero counts stand until the upload gives its first report with the real size.
    progress.update({ ...uploading, completedCount: 0, totalCount: 0 });
    const cloudBackup = await upload({ backupFilePath, providerId }, (uploaded) =>
      progress.update({
        ...uploading,
        completedCount: uploaded.completedBytes,
        totalCount: uploaded.totalBytes,
      }),
    );
    progress.update({
      completedCount: cloudBackup.sizeBytes,
      detail: "Backup completed",
      operation: "export",
      phase: "complete",
      totalCount: cloudBackup.sizeBytes,
    });
    // The path is null because the archive is gone by the time the caller gets this.
    return { ...result, cloudBackup, filePath: null };
  } catch (error) {
    progress.update({ detail: "Cloud backup export failed", operation: "export", phase: "error" });
    throw error;
  } finally {
    // A failed removal is ignored; otherwise it would replace the result or hide the error that is
    // on its way.
    await rm(temporaryPath, { force: true, recursive: true }).catch(() => {});
  }
}
