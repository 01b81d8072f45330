import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import type { DesktopAppSettingsSnapshot } from "@retrovane/shared/settings";
import { onTestFinished } from "vitest";
import { DesktopSettingsFile } from "../../settings/settings-file.ts";
import { createDesktopLibrary } from "../create-library.ts";
import { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";

/** The real services over the user-data folder that the test gives the shell. */
export function startTestLibrary() {
  const pathResolver = new DesktopManagedLibraryPathResolver();
  const settingsFile = new DesktopSettingsFile();
  const library = createDesktopLibrary(pathResolver, settingsFile, defaultPlatformDescriptors);
  onTestFinished(() => library.watchService.stopWatching());
  return {
    ...library,
    changeWatchFolders: (watchFolderPaths: string[]) =>
      settingsFile.update((record) => ({ ...record, watchFolderPaths })),
    paths: pathResolver.getPaths(),
    settingsFile,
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
