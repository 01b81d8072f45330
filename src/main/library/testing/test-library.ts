/*
 * Runs the real library services over a folder of the test's choosing. Call useUserDataFolder
 * first, since startTestLibrary reads the paths while it runs. Both register their cleanup with
 * onTestFinished, so they belong inside a test or its beforeEach hook.
 */
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import type { DesktopAppSettingsSnapshot } from "@retrovane/shared/settings";
import { app } from "electron";
import { onTestFinished, vi } from "vitest";
import { DesktopSettingsFile } from "../../settings/settings-file.ts";
import { createDesktopLibrary } from "../create-library.ts";
import { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";

/** Keeps the application's own watch folder in there, too. */
export function useUserDataFolder(folderPath: string): void {
  app.setPath("userData", folderPath);
  // Only this spy is undone after the test; the userData path stays until another call sets it.
  const getAppPath = vi.spyOn(app, "getAppPath").mockReturnValue(folderPath);
  onTestFinished(() => getAppPath.mockRestore());
}

/** The real services over the user-data folder that the test gives the shell. */
export function startTestLibrary() {
  const pathResolver = new DesktopManagedLibraryPathResolver();
  const settingsFile = new DesktopSettingsFile();
  const library = createDesktopLibrary(pathResolver, settingsFile, defaultPlatformDescriptors);
  onTestFinished(() => library.watchService.stopWatching());
  return {
    ...library,
    // Replaces the whole list instead of adding to it.
    changeWatchFolders: (watchFolderPaths: string[]) =>
      settingsFile.update((record) => ({ ...record, watchFolderPaths })),
    paths: pathResolver.getPaths(),
    /** With everything that lies in the watch folders now. */
    scan: async () => {
      // The snapshot is taken only after the look through the folders has finished.
      await library.snapshotService.lookThroughWatchFolders();
      return library.snapshotService.getSnapshot();
    },
    settingsFile,
    // Merges only the given keys: { autoFetchMetadata: false } leaves artworkSource as it was.
    changeLibrarySettings: (changes: Partial<DesktopAppSettingsSnapshot["library"]>) =>
      settingsFile.update((record) => ({
        ...record,
        appSettings: {
          ...record.appSettings,
          library: { ...record.appSettings.library, ...changes },
        },
      })),
  };
}

export type TestLibrary = ReturnType<typeof startTestLibrary>;
