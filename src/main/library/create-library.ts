/*
 * Creates the objects of the game library and connects them by passing the same instances to those
 * that work together. The record files, the archive reader and the ROM repository go to both the
 * scanner and the snapshot service, while the change object links the snapshot service with the
 * play metrics tracker. Some of these services need each other, which is solved with callbacks
 * that look up the other one only when called. The order of the statements therefore matters.
 */
import { DesktopArchiveReaderFactory } from "@retrovane/node-kit/archive/archive-reader-factory";
import type { PlatformDescriptor } from "@retrovane/shared/platform";
import type { DesktopSettingsFile } from "../settings/settings-file.ts";
import { DesktopLibraryGameAssetDeletionService } from "./cleanup/game-asset-deletion-service.ts";
import { DesktopLibraryGameDiscSetFile } from "./disc-sets/disc-set-file.ts";
import { DesktopLibraryChanges } from "./library-changes.ts";
import { DesktopManagedLibraryDirectoryService } from "./managed/managed-library-directory-service.ts";
import type { DesktopManagedLibraryPathResolver } from "./managed/managed-library-paths.ts";
import { DesktopManagedRomRepository } from "./managed/managed-rom-repository.ts";
import { DesktopLibraryGameMetadataFile } from "./metadata/game-metadata-file.ts";
import { DesktopRomPlatformResolver } from "./platform-probe/rom-platform-resolver.ts";
import { DesktopLibraryGamePlayMetricsFile } from "./play-metrics/play-metrics-file.ts";
import {
  ConsolePlayMetricsFailureReporter,
  DesktopPlayMetricsTracker,
  type PlayMetricsFailureReporter,
} from "./play-metrics/play-metrics-tracker.ts";
import { DesktopLibraryGameLaunchPreferencesFile } from "./preferences/launch-preferences-file.ts";
import { DesktopLibraryScanner } from "./scan/library-scanner.ts";
import { DesktopLibrarySnapshotService } from "./snapshot/library-snapshot-service.ts";
import { DesktopLibraryWatchService } from "./watching/library-watch-service.ts";
import { DesktopProjectWatchFolderService } from "./watching/project-watch-folder-service.ts";
import {
  ImportedSourceSelectionDialog,
  WatchFolderSelectionDialog,
} from "./watching/selection-dialogs.ts";

/** Builds the services of the game library, each once. */
export function createDesktopLibrary(
  pathResolver: DesktopManagedLibraryPathResolver,
  settingsFile: DesktopSettingsFile,
  platforms: readonly PlatformDescriptor[],
  playMetricsFailureReporter: PlayMetricsFailureReporter = new ConsolePlayMetricsFailureReporter(),
) {
  // These four go to the scanner and the snapshot service and are returned as well, so the users
  // of a record share one object for it.
  const records = {
    discSetFile: new DesktopLibraryGameDiscSetFile(pathResolver),
    launchPreferencesFile: new DesktopLibraryGameLaunchPreferencesFile(pathResolver),
    metadataFile: new DesktopLibraryGameMetadataFile(pathResolver),
    playMetricsFile: new DesktopLibraryGamePlayMetricsFile(pathResolver),
  };
  const archiveReaderFactory = new DesktopArchiveReaderFactory();
  const repository = new DesktopManagedRomRepository(pathResolver, archiveReaderFactory);
  const changes = new DesktopLibraryChanges();
  // snapshotService is declared further down. The callback may name it because it runs later;
  // called from within this constructor, it would throw a ReferenceError.
  const watchService = new DesktopLibraryWatchService(pathResolver, () =>
    snapshotService.lookThroughWatchFoldersLater(),
  );
  // Takes the finished watchService, which is why that one is built first and gets its way back as
  // a callback.
  const snapshotService = new DesktopLibrarySnapshotService({
    ...records,
    archiveReaderFactory,
    changes,
    assetDeletionService: new DesktopLibraryGameAssetDeletionService(pathResolver),
    // The tracker doesn't exist yet at this point. Asking it on each call also gives the game
    // played at that moment instead of a value fixed at start.
    getPlayedGameId: () => playMetricsTracker.playedGameId,
    importedSourceSelectionDialog: new ImportedSourceSelectionDialog(platforms),
    projectWatchFolderService: new DesktopProjectWatchFolderService(),
    repository,
    scanner: new DesktopLibraryScanner({
      ...records,
      archiveReaderFactory,
      platformResolver: new DesktopRomPlatformResolver(platforms),
      repository,
    }),
    settingsFile,
    watchFolderSelectionDialog: new WatchFolderSelectionDialog(),
    watchService,
  });
  // Must get the same changes object as the snapshot service, since a second one would separate
  // the two.
  const playMetricsTracker = new DesktopPlayMetricsTracker(
    records.playMetricsFile,
    changes,
    playMetricsFailureReporter,
  );
  const directoryService = new DesktopManagedLibraryDirectoryService(pathResolver);
  // The scanner, the archive reader and the repository stay inside; of the repository only its
  // hasher is handed out, as contentHasher.
  return {
    ...records,
    changes,
    contentHasher: repository.hasher,
    directoryService,
    playMetricsTracker,
    snapshotService,
    watchService,
  };
}

/**
 * Follows from the object returned above, so a service added there shows up in the type by itself.
 */
export type DesktopLibrary = ReturnType<typeof createDesktopLibrary>;
