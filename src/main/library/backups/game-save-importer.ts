/*
 * Compares the in-game saves of a backup with those in the library and brings them in, one folder
 * per game and core. Both the conflict list and the import group the manifest's files into such
 * folders and compare each with its counterpart. An equal one is left alone; a missing one, or one
 * the user chose to overwrite, is restored; otherwise the backup's folder is put beside the
 * library's. A restore builds the new folder completely, fits it to the save states that stay, and
 * only then swaps it in.
 */
import { existsSync } from "node:fs";
import { cp, rm, rmdir, utimes } from "node:fs/promises";
import path from "node:path";
import { renamePatiently } from "@retrovane/node-kit/held-files";
import { letOthersRun } from "@retrovane/node-kit/slices";
import { createTemporaryPath } from "@retrovane/node-kit/temporary-names";
import type { BackupImportRequest, BackupSlotConflict } from "@retrovane/shared/backup";
import { singlePlayerSaveStateSlotIds } from "@retrovane/shared/emulation";
import { ignoreMissing } from "../find-file.ts";
import { groupBy } from "../group-by.ts";
import { coreNoteFileName, earlierSavesFolderName, isGameSave } from "../managed/game-saves.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { isSafePathSegment, sanitizePathSegment } from "../managed/path-segments.ts";
import { DesktopSaveStateSlotService } from "../save-states/save-state-slots.ts";
import { isOverwritten } from "./active-save-state-importer.ts";
import { resolveRelativeGameContentPath } from "./archive-paths.ts";
import type { BackupFileRecord, BackupManifest } from "./backup-manifest.ts";
import {
  type ExtractedBackup,
  forEachGame,
  type GameFile,
  listGameFiles,
} from "./extracted-backup.ts";
import { type FolderFile, listFolderFiles } from "./library-folder-files.ts";
import { hasContentOf } from "./place-file.ts";
import { createSlotConflict } from "./save-state-groups.ts";
import type { BackupTargetGameResolution } from "./target-games.ts";

/** Where the page lists slots, these saves are one of them. */
const slotId = "in-game save";

/** What one game saved with one core. Battery, clock and cards belong to one moment. */
interface GameSave {
  coreId: string;
  /**
   * Keyed by the path inside the core's folder, which is the same in the backup and in the
   * library.
   */
  fileByRelativePath: Map<string, BackupFileRecord>;
  /**
   * The library's folder for this game and core; it need not exist yet.
   */
  folderPath: string;
  resolution: BackupTargetGameResolution;
}

type SaveComparison = "different" | "equal" | "missing";

/** Brings back battery saves and memory cards. The library's own stay unless the user says so. */
export class DesktopBackupGameSaveImporter {
  private readonly slotService: DesktopSaveStateSlotService;

  constructor(
    private readonly pathResolver: DesktopManagedLibraryPathResolver,
    private readonly getRunningGameId: () => string | null,
  ) {
    this.slotService = new DesktopSaveStateSlotService(pathResolver);
  }

  /**
   * Lists the saves the user has to decide about: those whose content differs from the library's.
   * Nothing is moved.
   */
  async resolveConflicts(
    manifest: BackupManifest,
    resolutions: readonly BackupTargetGameResolution[],
  ): Promise<BackupSlotConflict[]> {
    const conflicts: BackupSlotConflict[] = [];
    await letOthersRun();
    for (const save of this.groupFiles(listGameFiles(manifest, resolutions, "gameSave"))) {
      if ((await compare(save)) !== "different") continue;
      const times = listSaves(save.folderPath).map(({ modifiedMs }) => modifiedMs);
      // Never the maximum of nothing: "different" is only returned when the library's folder holds
      // at least one save.
      conflicts.push(createSlotConflict({ ...save, slotId }, new Date(Math.max(...times))));
    }
    return conflicts;
  }

  /** Gives the game of each save that was set aside for the library's own. */
  async importGameSaves(
    backup: ExtractedBackup,
    request: BackupImportRequest,
    backupStatePaths: ReadonlySet<string>,
  ): Promise<string[]> {
    // One entry per save, so a game with saves of two cores can appear twice.
    const setAsideGameIds: string[] = [];
    // Taken from the backup's own time, not the present one, so importing the same backup again
    // leads to the same folder name.
    const savedAt = toFolderSuffix(backup.manifest.createdAt);
    const groupFiles = (files: readonly GameFile[]) => this.groupFiles(files);
    await forEachGame(backup.listFiles("gameSave"), groupFiles, async (save) => {
      const { fileByRelativePath, folderPath, resolution } = save;
      const comparison = await compare(save);
      if (comparison === "equal") return;
      const { key } = createSlotConflict({ ...save, slotId }, new Date());
      const isRunning = resolution.targetGameId === this.getRunningGameId();
      const isReplaced = comparison === "missing" || isOverwritten(request, key);
      // A running game's save is set aside even if the user chose to overwrite it or the library
      // has none.
      if (isRunning || !isReplaced) {
        const besidePath = `${folderPath}.backup-${savedAt}`;
        // A folder from an earlier import is left as it is, but the game is reported again.
        if (!existsSync(besidePath)) await backup.moveFolder(fileByRelativePath, besidePath);
        setAsideGameIds.push(resolution.targetGameId);
        return;
      }
      await this.restore(backup, save, backupStatePaths);
    });
    return setAsideGameIds;
  }

  /** What the library has there gives way once the new folder is whole, and stays beside it. */
  private async restore(
    backup: ExtractedBackup,
    save: GameSave,
    backupStatePaths: ReadonlySet<string>,
  ): Promise<void> {
    const { fileByRelativePath, folderPath } = save;
    // Called before the new folder takes its place, while the library's folder still lies at
    // `folderPath` and can be copied from.
    const complete = (newPath: string) => this.fitToOwnStates(newPath, save, backupStatePaths);
    if (!existsSync(folderPath)) {
      return backup.moveFolder(fileByRelativePath, folderPath, complete);
    }
    const newPath = createTemporaryPath(folderPath);
    const now = toFolderSuffix(new Date().toISOString());
    const formerPath = `${folderPath}.before-import-${now}`;
    try {
      await backup.moveFolder(fileByRelativePath, newPath, complete);
      await renamePatiently(folderPath, formerPath);
      // If the new folder can't take the place, the former one gets its name back and the error
      // still goes to the caller.
      await renamePatiently(newPath, folderPath).catch(async (error) => {
        await renamePatiently(formerPath, folderPath);
        throw error;
      });
      // `rmdir` fails on a folder with files in it, so former saves survive this and only an empty
      // folder goes.
      await rmdir(formerPath).catch(() => {}); // an empty one
    } finally {
      // After a successful swap nothing lies there any more; after a failure this removes the
      // half-finished folder.
      await rm(newPath, { force: true, recursive: true });
    }
  }

  /** States that the library keeps go on with their core, and don't undo the save unasked. */
  private async fitToOwnStates(
    newPath: string,
    { coreId, folderPath, resolution: { targetGameId: gameId } }: GameSave,
    backupStatePaths: ReadonlySet<string>,
  ): Promise<void> {
    // Copies from the library's folder what the new one lacks: `force: false` leaves files that
    // are already there untouched.
    const keep = (name: string) =>
      cp(path.join(folderPath, name), path.join(newPath, name), {
        force: false,
        preserveTimestamps: true,
        recursive: true,
      }).catch(ignoreMissing);
    if (existsSync(folderPath)) await keep(earlierSavesFolderName);
    const statesPath = path.dirname(this.pathResolver.resolveSaveStateFilePath(gameId, "any"));
    // States the backup brings are not the library's own, even where they lie in the same folder.
    const ownStatePaths = listFolderFiles(statesPath)
      .map(({ filePath }) => filePath)
      .filter((filePath) => filePath.endsWith(".ss") && !backupStatePaths.has(filePath));
    if (ownStatePaths.length === 0) return; // as for nearly all of thousands of games
    const ownSlotIds: string[] = [];
    for (const slotId of singlePlayerSaveStateSlotIds) {
      const { stateFilePath } = await this.slotService.findSlotFiles({ coreId, gameId, slotId });
      // Only states in this core's slots matter; those of another core don't touch this save.
      if (ownStatePaths.includes(stateFilePath)) ownSlotIds.push(slotId);
    }
    if (ownSlotIds.length === 0) return;
    // Removed first because `keep` doesn't overwrite. If the library has no such note, the new
    // folder ends up without one too.
    await rm(path.join(newPath, coreNoteFileName), { force: true });
    await keep(coreNoteFileName);
    if (!ownSlotIds.includes("autosave")) return;
    const [newest] = listSaves(newPath).sort((a, b) => b.modifiedMs - a.modifiedMs);
    // The newest save gets the present time, which makes it later than the autosave that the
    // library keeps.
    if (newest) await utimes(newest.filePath, new Date(), new Date());
  }

  /**
   * Turns single files into saves. A remaining path of `mgba/battery.srm` gives the core `mgba`
   * and the relative path `battery.srm`; files whose first segment can't be a folder name are
   * dropped.
   */
  private groupFiles(files: readonly GameFile[]): GameSave[] {
    const located = files.map(({ file, resolution }) => {
      const { id } = resolution.backupGame;
      const [coreId = "", ...names] = resolveRelativeGameContentPath(
        file.path,
        "game-saves",
        id,
      ).split(path.sep);
      return { coreId, file, relativePath: path.join(...names), resolution };
    });
    const saves = groupBy(
      located.filter(({ coreId }) => isSafePathSegment(coreId)),
      ({ coreId, resolution }) => `${resolution.backupGame.id}/${coreId}`,
    );
    return [...saves.values()].map((save) => {
      // A group exists only because a file was put into it, so the first entry is there; game and
      // core are the same for the rest.
      const [{ coreId, resolution }] = save as [(typeof located)[number]];
      return {
        coreId,
        fileByRelativePath: new Map(save.map(({ file, relativePath }) => [relativePath, file])),
        folderPath: this.pathResolver.resolveCoreSaveDataDirectoryPath(
          resolution.targetGameId,
          coreId,
        ),
        resolution,
      };
    });
  }
}

function listSaves(folderPath: string): FolderFile[] {
  return listFolderFiles(folderPath).filter(({ relativePath }) => isGameSave(relativePath));
}

/**
 * Looks only at the files the backup brings: a further save that just the library has still gives
 * "equal". Files that aren't saves, such as notes, don't make a difference either.
 */
async function compare({ fileByRelativePath, folderPath }: GameSave): Promise<SaveComparison> {
  const existing = listFolderFiles(folderPath);
  const hasSave = existing.some(({ relativePath }) => isGameSave(relativePath));
  const brought = [...fileByRelativePath].filter(([relativePath]) => isGameSave(relativePath));
  // A folder with files but no save counts as missing when the backup has one, so it is restored
  // without asking.
  if (existing.length === 0 || (brought.length > 0 && !hasSave)) return "missing";
  for (const [relativePath, file] of brought) {
    if (!(await hasContentOf(path.join(folderPath, relativePath), file))) return "different";
  }
  return "equal";
}

/**
 * Colons are not allowed in Windows file names: `10:20:30.5` becomes `10-20-30-5` before it is
 * sanitized and cut.
 */
function toFolderSuffix(time: string): string {
  return sanitizePathSegment(time.replace(/[:.]/g, "-")).slice(0, 40);
}
