/*
 * Answers the page's requests about backups, both on this computer and in the cloud. Local work
 * goes straight to the export and import services. An export to the cloud is handed to a helper
 * together with the means to upload, while a cloud preview is downloaded first and then read like
 * a local file. The calls made here to the cloud service run through one wrapper that reports them
 * to telemetry.
 */
import path from "node:path";
import { shell } from "electron";
import type { DesktopCloudBackupService } from "../cloud-backup/cloud-backup-service.ts";
import {
  type CloudBackupOperation,
  withCloudBackupTelemetry,
} from "../cloud-backup/cloud-backup-telemetry.ts";
import { exportToCloud } from "../cloud-backup/export-to-cloud.ts";
import {
  type DesktopBackupExportService,
  isBackupFileName,
} from "../library/backups/backup-export-service.ts";
import type { DesktopBackupImportService } from "../library/backups/backup-import-service.ts";
import type { DesktopBackupProgressService } from "../library/backups/backup-progress-service.ts";
import type { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import type { DesktopLibrarySnapshotService } from "../library/snapshot/library-snapshot-service.ts";
import type { DesktopTelemetryService } from "../telemetry/telemetry-service.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";

export function createBackupHandlers({
  desktopBackupExportService: exports,
  desktopBackupImportService: imports,
  desktopBackupProgressService: progress,
  desktopCloudBackupService: cloud,
  desktopLibrarySnapshotService: library,
  desktopManagedLibraryPathResolver: pathResolver,
  desktopTelemetryService: telemetry,
}: {
  desktopBackupExportService: DesktopBackupExportService;
  desktopBackupImportService: DesktopBackupImportService;
  desktopBackupProgressService: DesktopBackupProgressService;
  desktopCloudBackupService: DesktopCloudBackupService;
  desktopLibrarySnapshotService: DesktopLibrarySnapshotService;
  desktopManagedLibraryPathResolver: DesktopManagedLibraryPathResolver;
  desktopTelemetryService: Pick<DesktopTelemetryService, "recordEvent">;
}): { backup: PageRequestHandlers<"backup">; cloudBackup: PageRequestHandlers<"cloudBackup"> } {
  // Takes the call as a function, so that the telemetry wrapper is the one to start it and can
  // follow it to its end. Operation and provider only label the event; the result's type passes
  // through unchanged.
  const askCloud = <Result>(
    operation: CloudBackupOperation,
    providerId: string,
    run: () => Promise<Result>,
  ) => withCloudBackupTelemetry(telemetry, { operation, providerId, run });
  return {
    backup: {
      getDesktopBackupExportSummary: () => exports.getExportSummary(),
      getDesktopBackupProgressSnapshot: () => progress.getSnapshot(),
      exportDesktopBackup: async (request) => {
        const { destination } = request;
        // A request without a destination counts as a local one, as does any kind other than
        // "cloud".
        if (destination?.kind !== "cloud") return exports.exportBackup(request);
        return exportToCloud(request, destination, {
          exports,
          pathResolver,
          progress,
          // The helper decides when to upload and gets only this function, not the cloud service,
          // so the upload can't bypass telemetry. The provider is taken from the file that is
          // being sent.
          upload: (file, onProgress) =>
            askCloud("export_upload", file.providerId, () =>
              cloud.uploadBackupFile(file, onProgress),
            ),
        });
      },
      previewDesktopBackup: async (request) => {
        const { source } = request;
        if (source?.kind !== "cloud") return imports.previewBackup(request);
        // Only the download is measured as a cloud operation; reading the backup afterwards is
        // local work.
        const backupFilePath = await askCloud("preview_download", source.providerId, () =>
          cloud.downloadBackup(source),
        );
        // The source is replaced along with the path: the import service is given a local file and
        // needn't know that it came from a provider.
        return imports.previewBackup({ backupFilePath, source: { kind: "local" } });
      },
      importDesktopBackup: async (request) => {
        const result = await imports.importBackup(request);
        // Has to follow the import, since a snapshot taken earlier wouldn't show what it added. A
        // failed import throws before this line and gives the page no snapshot.
        const librarySnapshot = await library.refreshAfterExternalLibraryMutation();
        return { ...result, librarySnapshot };
      },
      revealDesktopBackup: async (request) => {
        // Typed as unknown because the declared type proves nothing about what the page really
        // sends; even the request may be absent.
        const filePath: unknown = request?.backupFilePath;
        // The checks run from left to right, so the path functions are only given a string. As
        // both names are constants, TypeScript remembers the result and accepts the path as a
        // string further down.
        const isBackup =
          typeof filePath === "string" && path.isAbsolute(filePath) && isBackupFileName(filePath);
        if (!isBackup) throw new Error("Backup file path is invalid.");
        shell.showItemInFolder(filePath);
      },
    },
    cloudBackup: {
      // This request carries no provider, so the label for telemetry is fixed.
      getDesktopCloudBackupSnapshot: () =>
        askCloud("snapshot", "dropbox", () => cloud.getSnapshot()),
      connectDesktopCloudBackup: (request) =>
        askCloud("connect", request.providerId, () => cloud.connect(request)),
      disconnectDesktopCloudBackup: (request) =>
        askCloud("disconnect", request.providerId, () => cloud.disconnect(request)),
      deleteDesktopCloudBackup: (request) =>
        askCloud("delete", request.providerId, () => cloud.deleteBackup(request)),
    },
  };
}
