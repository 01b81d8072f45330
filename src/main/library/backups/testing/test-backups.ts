/*
 * Builds the backup services for tests on top of a test library, with one path resolver shared by
 * the cheat file and the services so that they work on the same folders.
 */
import { DesktopCheatSetFile } from "../../../cheats/cheat-set-file.ts";
import { DesktopManagedLibraryPathResolver } from "../../managed/managed-library-paths.ts";
import { startTestLibrary } from "../../testing/test-library.ts";
import { createDesktopBackups } from "../create-backups.ts";

/** The real services over the user-data folder that the test gives the shell. */
export function startTestBackups() {
  const library = startTestLibrary();
  const pathResolver = new DesktopManagedLibraryPathResolver();
  const cheatSetFile = new DesktopCheatSetFile(pathResolver);
  const running: { gameId: string | null } = { gameId: null };
  const services = createDesktopBackups({
    desktopCheatSetFile: cheatSetFile,
    desktopManagedLibraryPathResolver: pathResolver,
    desktopSettingsFile: library.settingsFile,
    // Read at each call, so a test can set running.gameId at any time to act as if that game were
    // running.
    getRunningGameId: () => running.gameId,
    library,
  });
  return {
    cheatSetFile,
    exportService: services.desktopBackupExportService,
    importService: services.desktopBackupImportService,
    library,
    pathResolver,
    progressService: services.desktopBackupProgressService,
    running,
  };
}

export type TestBackups = ReturnType<typeof startTestBackups>;
