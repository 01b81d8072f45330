/*
 * Puts the save states of a backup back into the slots of the managed library.
 * resolveSlotConflicts only looks and reports which slots hold another state;
 * importActiveSaveStateFiles does the work, using the request's answers to those conflicts. Both
 * group the records into slots and find the files through resolveFiles, so they judge the same
 * places. A slot is either already equal, kept as a library entry, or moved into place.
 */
import { letOthersRun } from "@retrovane/node-kit/slices";
import type { BackupImportRequest, BackupSlotConflict } from "@retrovane/shared/backup";
import { findManagedFile } from "../find-file.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import type { BackupManifest } from "./backup-manifest.ts";
import { type ExtractedBackup, forEachGame, listGameFiles } from "./extracted-backup.ts";
import { hasContentOf, moveIntoPlace } from "./place-file.ts";
import {
  type BackupSaveStateSlotGroup,
  createSlotConflict,
  groupSaveStateRecords,
} from "./save-state-groups.ts";
import type { DesktopBackupSaveStateLibraryEntryImporter } from "./save-state-library-entry-importer.ts";
import type { BackupTargetGameResolution } from "./target-games.ts";

export interface ImportedSlots {
  /** Where the library now has the state that the backup has. */
  backupStatePaths: ReadonlySet<string>;
  /**
   * Counts states moved into place. Slots that already had the same state are left out, though
   * their paths are in backupStatePaths.
   */
  importedSaveStateCount: number;
  importedSaveStateLibraryEntryCount: number;
}

/** Brings back the slots that games are saved to. */
export class DesktopBackupActiveSaveStateImporter {
  constructor(
    private readonly pathResolver: DesktopManagedLibraryPathResolver,
    private readonly entryImporter: DesktopBackupSaveStateLibraryEntryImporter,
  ) {}

  /** Slots that the library has with another state. */
  async resolveSlotConflicts(
    manifest: BackupManifest,
    resolutions: readonly BackupTargetGameResolution[],
  ): Promise<BackupSlotConflict[]> {
    const conflicts: BackupSlotConflict[] = [];
    await letOthersRun();
    for (const slot of groupSaveStateRecords(listGameFiles(manifest, resolutions, "saveState"))) {
      const { stateFilePath } = this.resolveFiles(slot);
      const existing = findManagedFile(stateFilePath);
      // An empty slot is no conflict, and neither is one with the same content.
      if (existing && !(await hasContentOf(stateFilePath, slot.stateRecord))) {
        conflicts.push(createSlotConflict(slot, existing.mtime));
      }
    }
    return conflicts;
  }

  /** A state that would have to give way is kept in the save-state library instead. */
  async importActiveSaveStateFiles(
    backup: ExtractedBackup,
    request: BackupImportRequest,
  ): Promise<ImportedSlots> {
    const backupStatePaths = new Set<string>();
    let importedSaveStateCount = 0;
    let importedSaveStateLibraryEntryCount = 0;
    const files = backup.listFiles("saveState");
    await forEachGame(files, groupSaveStateRecords, async (slot) => {
      const { previewFilePath, stateFilePath } = this.resolveFiles(slot);
      const existing = findManagedFile(stateFilePath);
      if (existing && (await hasContentOf(stateFilePath, slot.stateRecord))) {
        // Nothing needs moving, but the path is still reported, since the library has the backup's
        // state there.
        backupStatePaths.add(stateFilePath);
        return;
      }
      // The key is built as in resolveSlotConflicts, so it matches the keys reported there. An
      // empty slot skips this and is simply filled.
      if (existing && !isOverwritten(request, createSlotConflict(slot, existing.mtime).key)) {
        const isAdded = await this.entryImporter.keepSlot(backup, slot);
        // Counted only if the entry importer reports an addition. The slot's path isn't added to
        // backupStatePaths, because the library's own state stays there.
        if (isAdded) importedSaveStateLibraryEntryCount += 1;
        return;
      }
      if (slot.previewRecord) {
        const previewPath = backup.resolvePath(slot.previewRecord);
        // A preview that can't be moved is given up, so that it doesn't cost the user the state
        // itself. A failure to move the state, below, is passed on.
        await moveIntoPlace(previewPath, previewFilePath).catch(() => {});
      }
      await moveIntoPlace(backup.resolvePath(slot.stateRecord), stateFilePath);
      backupStatePaths.add(stateFilePath);
      importedSaveStateCount += 1;
    });
    return { backupStatePaths, importedSaveStateCount, importedSaveStateLibraryEntryCount };
  }

  private resolveFiles({ coreId, resolution: { targetGameId }, slotId }: BackupSaveStateSlotGroup) {
    const paths = this.pathResolver;
    // States recorded without a core have paths of their own, so the same slot id with and without
    // a core is looked up separately.
    return coreId === null
      ? {
          previewFilePath: paths.resolveSaveStatePreviewFilePath(targetGameId, slotId),
          stateFilePath: paths.resolveSaveStateFilePath(targetGameId, slotId),
        }
      : {
          previewFilePath: paths.resolveCoreSaveStatePreviewFilePath(targetGameId, coreId, slotId),
          stateFilePath: paths.resolveCoreSaveStateFilePath(targetGameId, coreId, slotId),
        };
  }
}

/**
 * Holds when the request overwrites everything or names this very slot. Without a list of keys the
 * second test is false, so the library's state is kept by default.
 */
export function isOverwritten(request: BackupImportRequest, conflictKey: string): boolean {
  return (
    request.activeSaveSlotConflictMode === "overwrite" ||
    request.overwriteActiveSaveSlotKeys?.includes(conflictKey) === true
  );
}
