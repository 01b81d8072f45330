import { app } from "electron";
import type { DesktopSettingsFile } from "../../settings/settings-file.ts";
import type { DesktopLibrary } from "../create-library.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { DesktopBackupExportService } from "./backup-export-service.ts";
import { DesktopBackupImportService } from "./backup-import-service.ts";
import { DesktopBackupProgressService } from "./backup-progress-service.ts";

export interface DesktopBackupCollaborators {
  getAppVersion(): string;
  library: DesktopLibrary;
  pathResolver: DesktopManagedLibraryPathResolver;
  progressService: DesktopBackupProgressService;
  settingsFile: DesktopSettingsFile;
}

export function createDesktopBackups(services: {
  desktopManagedLibraryPathResolver: DesktopManagedLibraryPathResolver;
  desktopSettingsFile: DesktopSettingsFile;
  library: DesktopLibrary;
}) {
  const collaborators: DesktopBackupCollaborators = {
    getAppVersion: () => app.getVersion(),
    library: services.library,
    pathResolver: services.desktopManagedLibraryPathResolver,
    progressService: new DesktopBackupProgressService(),
    settingsFile: services.desktopSettingsFile,
  };
  return {
    desktopBackupExportService: new DesktopBackupExportService(collaborators),
    desktopBackupImportService: new DesktopBackupImportService(collaborators),
    desktopBackupProgressService: collaborators.progressService,
  };
}
