/*
 * Builds the export and import services of the backups from services that exist already. Both get
 * the same collaborators object, and with it one progress service, which is also returned so that
 * others can subscribe to it. Progress from either service therefore reaches the same listeners.
 */
import { app } from "electron";
import type { DesktopCheatSetFile } from "../../cheats/cheat-set-file.ts";
import type { DesktopSettingsFile } from "../../settings/settings-file.ts";
import type { DesktopLibrary } from "../create-library.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { DesktopBackupExportService } from "./backup-export-service.ts";
import { DesktopBackupImportService } from "./backup-import-service.ts";
import { DesktopBackupProgressService } from "./backup-progress-service.ts";

export interface DesktopBackupCollaborators {
  cheatSetFile: DesktopCheatSetFile;
  getAppVersion(): string;
  /** Of the game that is played now. */
  getRunningGameId(): string | null;
  library: DesktopLibrary;
  pathResolver: DesktopManagedLibraryPathResolver;
  progressService: DesktopBackupProgressService;
  settingsFile: DesktopSettingsFile;
}

export function createDesktopBackups(services: {
  desktopCheatSetFile: DesktopCheatSetFile;
  desktopManagedLibraryPathResolver: DesktopManagedLibraryPathResolver;
  desktopSettingsFile: DesktopSettingsFile;
  /**
   * Is copied to another object and called from there, so it must not depend on `this` being
   * `services`.
   */
  getRunningGameId(): string | null;
  library: DesktopLibrary;
}) {
  const collaborators: DesktopBackupCollaborators = {
    cheatSetFile: services.desktopCheatSetFile,
    // Asks Electron when the version is needed, not when the services are created.
    getAppVersion: () => app.getVersion(),
    getRunningGameId: services.getRunningGameId,
    library: services.library,
    pathResolver: services.desktopManagedLibraryPathResolver,
    progressService: new DesktopBackupProgressService(),
    settingsFile: services.desktopSettingsFile,
  };
  // Returns the very instance that the services report to; a second one would stay idle.
  return {
    desktopBackupExportService: new DesktopBackupExportService(collaborators),
    desktopBackupImportService: new DesktopBackupImportService(collaborators),
    desktopBackupProgressService: collaborators.progressService,
  };
}
