/*
 * Adds up what the library's folders hold, game by game, and returns the totals in the shape a
 * backup's summary has. The snapshot's games come first, then the deleted ones found for them;
 * each is turned into four folders, whose files are listed, counted and summed. The ROM size of
 * each game is also kept, since the systems are counted from those records after the loop.
 */
import { letOthersRun } from "@retrovane/node-kit/slices";
import type { BackupExportSummary } from "@retrovane/shared/backup";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import type { DesktopLibrarySnapshotService } from "../snapshot/library-snapshot-service.ts";
import { findDeletedGames } from "./deleted-games.ts";
import { findGameFolders } from "./game-folders.ts";
import {
  countSaveStateLibraryEntries,
  countStateFiles,
  type FolderFile,
  listFolderFiles,
  sumFolderFileSizes,
} from "./library-folder-files.ts";
import { countSystems } from "./system-records.ts";

/** How much a backup of the whole library would take. */
export class DesktopBackupExportSummaryReader {
  constructor(
    private readonly library: DesktopLibrarySnapshotService,
    private readonly pathResolver: DesktopManagedLibraryPathResolver,
  ) {}

  async readSummary(): Promise<BackupExportSummary> {
    const games = await this.library.readSingleDiscs();
    const counted = [];
    const summary = {
      gameCount: games.length,
      romSizeBytes: 0,
      saveStateCount: 0,
      saveStateLibraryEntryCount: 0,
      screenshotCount: 0,
      settingsIncluded: true,
      totalSizeBytes: 0,
    };
    const deletedGames = await findDeletedGames(this.pathResolver, games);
    // Deleted games add to the sizes and file counts but not to `gameCount`, which was set from
    // the snapshot's games alone.
    for (const game of [...games, ...deletedGames]) {
      // Gives way once per game, so that listing a big library doesn't keep the event loop to
      // itself.
      await letOthersRun();
      const folders = findGameFolders(this.pathResolver, game);
      const roms = listFolderFiles(folders.roms);
      const screenshots = listFolderFiles(folders.screenshots);
      const saveStates = listFolderFiles(folders.saveStates);
      const libraryFiles = listFolderFiles(folders.saveStateLibrary);
      const romSizeBytes = sumFolderFileSizes(roms);
      counted.push({ ...game, platformId: game.systemId, romSizeBytes });
      summary.romSizeBytes += romSizeBytes;
      summary.screenshotCount += screenshots.length;
      summary.saveStateCount += countStateFiles(listPaths(saveStates));
      summary.saveStateLibraryEntryCount += countSaveStateLibraryEntries(listPaths(libraryFiles));
      // ROMs of 100 bytes, a screenshot of 10 and a state of 5 add 115 here, but 100 to
      // `romSizeBytes`.
      summary.totalSizeBytes +=
        romSizeBytes + sumFolderFileSizes([...screenshots, ...saveStates, ...libraryFiles]);
    }
    return { ...summary, systems: countSystems(counted) };
  }
}

function listPaths(files: readonly FolderFile[]): string[] {
  return files.map(({ filePath }) => filePath);
}
