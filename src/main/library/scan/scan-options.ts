import type { DesktopSettingsRecord } from "@retrovane/shared/settings";

export interface DesktopLibraryScanOptions {
  /** Discs of one game appear as one. On unless switched off. */
  discSetResolutionEnabled?: boolean;
  /** Games with the same content appear once. */
  duplicateDetectionEnabled?: boolean;
  /** Ends the search for new games: the next scan goes on with it. */
  signal?: AbortSignal;
  /** ZIP and 7z archives yield games. */
  zipArchivesEnabled?: boolean;
}

export function createDesktopLibraryScanOptions({
  appSettings: { library },
}: DesktopSettingsRecord): DesktopLibraryScanOptions {
  return {
    duplicateDetectionEnabled: library.duplicateDetectionEnabled,
    zipArchivesEnabled: library.zipArchivesEnabled,
  };
}
