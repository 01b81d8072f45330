import { DesktopCheatSetFile } from "../../../cheats/cheat-set-file.ts";
import { DesktopManagedLibraryPathResolver } from "../../managed/managed-library-paths.ts";
import { startTestLibrary } from "../../testing/test-library.ts";
import { DesktopBackupExportService } from "../backup-export-service.ts";
import { DesktopBackupImportService } from "../backup-import-service.ts";
import { DesktopBackupProgressService } from "../backup-progress-service.ts";
import type { DesktopBackupCollaborators } from "../create-backups.ts";

/** The real services over the user-data folder that the test gives the shell. */
export function startTestBackups() {
  const library = startTestLibrary();
  const pathResolver = new DesktopManagedLibraryPathResolver();
  const running: { gameId: string | null } = { gameId: null };
  const collaborators: DesktopBackupCollaborators = {
    cheatSetFile: new DesktopCheatSetFile(pathResolver),
    getAppVersion: () => "1.2.3",
    getRunningGameId: () => running.gameId,
    library,
    pathResolver,
    progressService: new DesktopBackupProgressService(),
    settingsFile: library.settingsFile,
  };
  return {
    ...collaborators,
    exportService: new DesktopBackupExportService(collaborators),
    importService: new DesktopBackupImportService(collaborators),
    library,
    running,
  };
}

export type TestBackups = ReturnType<typeof startTestBackups>;
