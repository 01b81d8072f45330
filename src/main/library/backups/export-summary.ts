/*
 * Sums up a backup from its manifest alone, without touching the disk. Games, systems and settings
 * are read off at once; the file list, which can be long, is counted slice by slice, and each
 * slice adds to the same totals.
 */
import { sliceForOthers } from "@retrovane/node-kit/slices";
import type { BackupExportSummary } from "@retrovane/shared/backup";
import { sumSizes } from "./backup-archive-codec.ts";
import type { BackupFileRole, BackupManifest } from "./backup-manifest.ts";
import { countSaveStateLibraryEntries, countStateFiles } from "./library-folder-files.ts";

/** What a new backup holds. */
export async function createExportSummary({
  files,
  games,
  settings,
  systems,
}: BackupManifest): Promise<BackupExportSummary> {
  // Deleted games are left out of the count but not of the ROM size: games of 30 and 20 bytes, the
  // second deleted, give 1 and 50.
  const summary = {
    gameCount: games.filter(({ isDeleted }) => !isDeleted).length,
    romSizeBytes: games.reduce((sum, { romSizeBytes }) => sum + romSizeBytes, 0),
    saveStateCount: 0,
    saveStateLibraryEntryCount: 0,
    screenshotCount: 0,
    settingsIncluded: settings !== null,
    systems,
    totalSizeBytes: 0,
  };
  for await (const someFiles of sliceForOthers(files)) {
    const listPaths = (role: BackupFileRole) =>
      someFiles.filter((file) => file.role === role).map((file) => file.path);
    summary.saveStateCount += countStateFiles(listPaths("saveState"));
    summary.saveStateLibraryEntryCount += countSaveStateLibraryEntries(
      listPaths("saveStateLibrary"),
    );
    summary.screenshotCount += listPaths("screenshot").length;
    summary.totalSizeBytes += sumSizes(someFiles);
  }
  return summary;
}
