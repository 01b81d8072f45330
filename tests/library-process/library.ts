/*
 * Puts together the application's own library and backup services for programs that run without
 * its window. Both functions use the one path resolver and settings file made here, while each
 * call builds a library anew.
 */
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import { DesktopCheatSetFile } from "../../src/main/cheats/cheat-set-file.ts";
import { createDesktopBackups } from "../../src/main/library/backups/create-backups.ts";
import { createDesktopLibrary } from "../../src/main/library/create-library.ts";
import { DesktopManagedLibraryPathResolver } from "../../src/main/library/managed/managed-library-paths.ts";
import { DesktopSettingsFile } from "../../src/main/settings/settings-file.ts";

const pathResolver = new DesktopManagedLibraryPathResolver();
const settingsFile = new DesktopSettingsFile();

export function createLibrary() {
  return createDesktopLibrary(pathResolver, settingsFile, defaultPlatformDescriptors);
}

export function createBackups() {
  const library = createLibrary();
  const services = createDesktopBackups({
    desktopCheatSetFile: new DesktopCheatSetFile(pathResolver),
    desktopManagedLibraryPathResolver: pathResolver,
    desktopSettingsFile: settingsFile,
    // Backups are told that no game is running.
    getRunningGameId: () => null,
    library,
  });
  // Callers get the very library that the backups work on, so they can make it ready first.
  return { ...services, library };
}
