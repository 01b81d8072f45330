import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import { createDesktopLibrary } from "../../src/main/library/create-library.ts";
import { DesktopManagedLibraryPathResolver } from "../../src/main/library/managed/managed-library-paths.ts";
import { DesktopSettingsFile } from "../../src/main/settings/settings-file.ts";

export function createLibrary() {
  return createDesktopLibrary(
    new DesktopManagedLibraryPathResolver(),
    new DesktopSettingsFile(),
    defaultPlatformDescriptors,
  );
}
