import type { BackupExportSummary } from "@retrovane/shared/backup";
import { sumSizes } from "./backup-archive-codec.ts";
import type { BackupFileRole, BackupManifest } from "./backup-manifest.ts";
import { countSaveStateLibraryEntries, countStateFiles } from "./library-folder-files.ts";

/** What a new backup holds. */
export function createExportSummary({
  files,
  games,
  settings,
  systems,
}: BackupManifest): BackupExportSummary {
  const listPaths = (role: BackupFileRole) =>
    files.filter((file) => file.role === role).map((file) => file.path);
  return {
    gameCount: games.filter(({ isDeleted }) => !isDeleted).length,
    romSizeBytes: games.reduce((sum, { romSizeBytes }) => sum + romSizeBytes, 0),
    saveStateCount: countStateFiles(listPaths("saveState")),
    saveStateLibraryEntryCount: countSaveStateLibraryEntries(listPaths("saveStateLibrary")),
    screenshotCount: listPaths("screenshot").length,
    settingsIncluded: settings !== null,
    systems,
    totalSizeBytes: sumSizes(files),
  };
}
