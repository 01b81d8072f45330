/*
 * Reads a backup, matches its games with those of the library, and merges its content through one
 * importer for each kind of data. A preview needs the manifest alone and reports sizes, counts and
 * conflicts, so that the user can decide what to overwrite. An import extracts and validates the
 * archive in a temporary folder first, then applies settings, content and the choice of leading
 * discs in that order. Both paths resolve target games in the same way, and an import reports its
 * progress and its failure through the shared progress service.
 */
import { mkdir } from "node:fs/promises";
import path from "node:path";
import { requireRoom } from "@retrovane/node-kit/free-space";
import { letOthersRun } from "@retrovane/node-kit/slices";
import { explainFailure } from "@retrovane/node-kit/system-reason";
import { createTemporaryPath } from "@retrovane/node-kit/temporary-names";
import type {
  BackupImportRequest,
  BackupImportResult,
  BackupPreview,
  BackupPreviewRequest,
} from "@retrovane/shared/backup";
import { dialog } from "electron";
import type { SavedDisc } from "../disc-sets/disc-set-leader.ts";
import { removeFolder } from "../file-threads/file-threads.ts";
import { DesktopBackupActiveSaveStateImporter } from "./active-save-state-importer.ts";
import { DesktopBackupArchiveCodec, sumSizes } from "./backup-archive-codec.ts";
import { backupFileFilter } from "./backup-export-service.ts";
import type { BackupManifest } from "./backup-manifest.ts";
import type { DesktopBackupCollaborators } from "./create-backups.ts";
import { DesktopBackupDiscLeaderImporter } from "./disc-leader-importer.ts";
import { ExtractedBackup, listGameFiles } from "./extracted-backup.ts";
import { DesktopBackupGameSaveImporter } from "./game-save-importer.ts";
import { DesktopBackupLibraryAssetImporter } from "./library-asset-importer.ts";
import { DesktopBackupLibraryRecordImporter } from "./library-record-importer.ts";
import { groupSaveStateLibraryRecords, groupSaveStateRecords } from "./save-state-groups.ts";
import { DesktopBackupSaveStateLibraryEntryImporter } from "./save-state-library-entry-importer.ts";
import { DesktopBackupSettingsImporter } from "./settings-importer.ts";
import { type BackupTargetGameResolution, resolveBackupTargetGames } from "./target-games.ts";

/** Brings backups back: adds to what the user has, and removes nothing. */
export class DesktopBackupImportService {
  private readonly assetImporter: DesktopBackupLibraryAssetImporter;
  private readonly discLeaderImporter: DesktopBackupDiscLeaderImporter;
  private readonly codec = new DesktopBackupArchiveCodec();
  private readonly gameSaveImporter: DesktopBackupGameSaveImporter;
  private readonly recordImporter: DesktopBackupLibraryRecordImporter;
  private readonly saveStateEntryImporter: DesktopBackupSaveStateLibraryEntryImporter;
  private readonly saveStateImporter: DesktopBackupActiveSaveStateImporter;
  private readonly settingsImporter: DesktopBackupSettingsImporter;

  constructor(private readonly collaborators: DesktopBackupCollaborators) {
    const { getRunningGameId, library, pathResolver, settingsFile } = collaborators;
    this.assetImporter = new DesktopBackupLibraryAssetImporter(pathResolver, library.contentHasher);
    this.discLeaderImporter = new DesktopBackupDiscLeaderImporter(collaborators);
    this.gameSaveImporter = new DesktopBackupGameSaveImporter(pathResolver, getRunningGameId);
    this.recordImporter = new DesktopBackupLibraryRecordImporter(collaborators);
    // Has to exist before the importer of active states, which is given this same instance so that
    // a state can go into the save state library instead of a slot.
    this.saveStateEntryImporter = new DesktopBackupSaveStateLibraryEntryImporter(pathResolver);
    this.saveStateImporter = new DesktopBackupActiveSaveStateImporter(
      pathResolver,
      this.saveStateEntryImporter,
    );
    this.settingsImporter = new DesktopBackupSettingsImporter(settingsFile);
  }

  /** Asks for a file when the request names none; null when the user cancels. */
  async previewBackup(request: BackupPreviewRequest): Promise<BackupPreview | null> {
    // The dialog opens when the request has no path at all. The path in use goes back with the
    // preview, so the caller can import the same file without asking again.
    const backupFilePath = request.backupFilePath ?? (await chooseBackupFile());
    if (!backupFilePath) return null;
    const manifest = await this.codec.readManifest(backupFilePath);
    // Resolved against the library as it is now. An import resolves again, since the library may
    // change between the preview and the user's decision.
    const resolutions = await this.resolveTargetGames(manifest);
    const listFiles = (role: "saveState" | "saveStateLibrary") =>
      listGameFiles(manifest, resolutions, role);
    const roms = manifest.files.filter(({ role }) => role === "rom");
    // Gives other work a turn before the counting below, which goes through the whole manifest
    // several times without a pause.
    await letOthersRun();
    // Deleted games are left out of gameCount, but their files still count towards the sizes. The
    // conflicts are gathered one after the other: slots first, then in-game saves, then discs, and
    // the list keeps that order.
    return {
      appVersion: manifest.appVersion,
      backupFilePath,
      createdAt: manifest.createdAt,
      differentHashGameCount: resolutions.filter((each) => each.differentHashConflict).length,
      gameCount: manifest.games.filter(({ isDeleted }) => !isDeleted).length,
      identicalRomCount: resolutions.filter((each) => each.existingIdenticalGameId).length,
      romSizeBytes: sumSizes(roms),
      saveStateCount: groupSaveStateRecords(listFiles("saveState")).length,
      saveStateLibraryEntryCount: groupSaveStateLibraryRecords(listFiles("saveStateLibrary"))
        .length,
      screenshotCount: manifest.files.filter(({ role }) => role === "screenshot").length,
      selectedCategories: manifest.selectedCategories,
      settings: this.settingsImporter.createPreview(manifest),
      slotConflicts: [
        ...(await this.saveStateImporter.resolveSlotConflicts(manifest, resolutions)),
        ...(await this.gameSaveImporter.resolveConflicts(manifest, resolutions)),
        ...(await this.discLeaderImporter.resolveConflicts({ manifest, resolutions })),
      ],
      systems: manifest.systems,
      totalSizeBytes: sumSizes(manifest.files),
    };
  }

  /** Nothing changes before the whole archive has proved sound. */
  async importBackup(request: BackupImportRequest): Promise<BackupImportResult> {
    const { library, pathResolver, progressService } = this.collaborators;
    const { romsDirectoryPath } = pathResolver.getPaths();
    // What a killed import leaves there is removed when the application starts.
    const temporaryPath = createTemporaryPath(path.join(romsDirectoryPath, "backup"));
    try {
      // A first, cheap look at the manifest: it gives the sizes for the space check and stops an
      // unreadable archive before a folder is made. Everything that is merged later comes from the
      // manifest that the extraction returns.
      const { files } = await this.codec.readManifest(request.backupFilePath);
      // Being recursive, this also creates the ROM folder where a new profile has none, so the
      // space check has a folder to measure. The files are extracted below that same folder, which
      // makes it the right place to ask about.
      await mkdir(temporaryPath, { recursive: true });
      await requireRoom(romsDirectoryPath, sumSizes(files));
      const extractedPath = path.join(temporaryPath, "files");
      const manifest = await this.codec.extractValidatedArchive(
        request.backupFilePath,
        extractedPath,
        progressService,
      );
      // Matching waits until the archive is validated, so no decision about the library rests on a
      // damaged one.
      const resolutions = await this.resolveTargetGames(manifest);
      const backup = new ExtractedBackup(extractedPath, manifest, resolutions);
      const importedSettings = await this.settingsImporter.importSettings(backup, request);
      const totalCount = files.length;
      progressService.update({
        completedCount: 0,
        detail: "Merging backup into managed library",
        operation: "import",
        phase: "merging",
        totalCount,
      });
      // Has to happen before the content is merged: afterwards the library's own discs could no
      // longer be told from those that the backup brought. Both the merge of disc sets and the
      // choice of leaders need this earlier picture.
      const ownDiscs = await this.discLeaderImporter.findOwnDiscs(backup);
      // The ids are split off because the result reports only how many saves were set aside, while
      // the next steps need to know which.
      const { setAsideGameIds, ...counts } = await library.snapshotService.runBetweenScans(() =>
        this.importContent(backup, request, ownDiscs),
      );
      const hiddenDiscIds = await this.discLeaderImporter.chooseLeaders(backup, request, ownDiscs);
      // A game whose save was already set aside must not count twice. With "a" set aside and "a"
      // and "b" hidden, "b" remains here and the result says 1 + 1 = 2.
      const otherDiscIds = hiddenDiscIds.filter((id) => !setAsideGameIds.includes(id));
      progressService.update({
        completedCount: totalCount,
        detail: "Backup import complete",
        operation: "import",
        phase: "complete",
        totalCount,
      });
      return {
        ...counts,
        importedSettings,
        setAsideGameSaveCount: setAsideGameIds.length + otherDiscIds.length,
        skippedIdenticalRomCount: resolutions.filter((each) => each.existingIdenticalGameId).length,
      };
    } catch (error) {
      // The progress display and the caller get the same explained failure. The fallback text
      // serves when that failure has an empty message.
      const failure = explainFailure(error as Error, "The backup can't be imported");
      const detail = failure.message || "Backup import failed";
      progressService.update({ detail, operation: "import", phase: "error" });
      throw failure;
    } finally {
      // Runs after success as well, and also when the manifest couldn't be read and the folder was
      // never made, so removal has to cope with a missing folder.
      await removeFolder(temporaryPath);
    }
  }

  /** The games come last: whatever ends the import before, none appears without what belongs to it. */
  private async importContent(
    backup: ExtractedBackup,
    request: BackupImportRequest,
    ownDiscs: readonly SavedDisc[],
  ) {
    // Covers go in ahead of the metadata whose URLs point at them.
    await this.assetImporter.importArtworkFiles(backup);
    const mergedMetadataCount = await this.recordImporter.importMetadataFiles(backup);
    const mergedPlayMetricsCount = await this.recordImporter.importPlayMetricsFiles(backup);
    await this.recordImporter.importLaunchPreferenceFiles(backup);
    const mergedCheatSetCount = await this.recordImporter.importCheatSetFiles(backup);
    await this.recordImporter.importDiscSets(backup, ownDiscs);
    const importedScreenshotCount = await this.assetImporter.importScreenshotFiles(backup);
    // States come before in-game saves, because importing those needs the paths of the states that
    // came from the backup.
    const slots = await this.saveStateImporter.importActiveSaveStateFiles(backup, request);
    const keptStateCount = await this.saveStateEntryImporter.importSaveStateLibraryEntries(backup);
    const setAsideGameIds = await this.gameSaveImporter.importGameSaves(
      backup,
      request,
      slots.backupStatePaths,
    );
    // A game of several files, such as a sheet and its track, is listed once for each, hence the
    // Set below. Games without a ROM in the backup aren't in this list, so a deleted game isn't
    // restored for its saves alone.
    const restoredIds = backup.listFiles("rom").map(({ resolution }) => resolution.targetGameId);
    const { snapshotService } = this.collaborators.library;
    await snapshotService.restoreImportedBackupGames([...new Set(restoredIds)]);
    const importedGameCount = await this.assetImporter.importRomFiles(backup);
    // Follows the ROMs, as only then is it settled which games of the backup the library still
    // lacks.
    await this.assetImporter.rememberMissingGames(backup);
    // Entries come from two sources: states that found their slot taken and were kept beside it,
    // and the entries that the backup itself holds.
    return {
      importedGameCount,
      importedSaveStateCount: slots.importedSaveStateCount,
      importedSaveStateLibraryEntryCount: slots.importedSaveStateLibraryEntryCount + keptStateCount,
      importedScreenshotCount,
      mergedCheatSetCount,
      mergedMetadataCount,
      mergedPlayMetricsCount,
      setAsideGameIds,
    };
  }

  /**
   * Matches against single discs and not against sets, because a backup lists each disc as a game
   * of its own. The hasher is saved once the matching is through, for previews and imports alike.
   */
  private async resolveTargetGames(
    manifest: BackupManifest,
  ): Promise<BackupTargetGameResolution[]> {
    const { library, pathResolver } = this.collaborators;
    const resolutions = await resolveBackupTargetGames(
      manifest,
      await library.snapshotService.readSingleDiscs(),
      library.contentHasher,
      pathResolver.getPaths().romsDirectoryPath,
    );
    await library.contentHasher.save();
    return resolutions;
  }
}

/**
 * Returns undefined when the user cancels, which previewBackup turns into null. The filter is the
 * one that the export service defines, so both agree on the extension.
 */
async function chooseBackupFile(): Promise<string | undefined> {
  const { canceled, filePaths } = await dialog.showOpenDialog({
    title: "Choose Retrovane Backup",
    filters: [backupFileFilter],
    properties: ["openFile"],
  });
  return canceled ? undefined : filePaths[0];
}
