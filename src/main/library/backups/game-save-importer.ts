import { existsSync } from "node:fs";
import { rename, rmdir } from "node:fs/promises";
import path from "node:path";
import { letOthersRun } from "@retrovane/node-kit/slices";
import type { BackupImportRequest, BackupSlotConflict } from "@retrovane/shared/backup";
import { groupBy } from "../group-by.ts";
import { isGameSave } from "../managed/game-saves.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { isSafePathSegment, sanitizePathSegment } from "../managed/path-segments.ts";
import { isOverwritten } from "./active-save-state-importer.ts";
import { resolveRelativeGameContentPath } from "./archive-paths.ts";
import type { BackupFileRecord, BackupManifest } from "./backup-manifest.ts";
import {
  type ExtractedBackup,
  forEachGame,
  type GameFile,
  listGameFiles,
} from "./extracted-backup.ts";
import { listFolderFiles } from "./library-folder-files.ts";
import { hasContentOf } from "./place-file.ts";
import { createSlotConflict } from "./save-state-groups.ts";
import type { BackupTargetGameResolution } from "./target-games.ts";

/** Where the page lists slots, these saves are one of them. */
const slotId = "in-game save";

/** What one game saved with one core. Battery, clock and cards belong to one moment. */
interface GameSave {
  coreId: string;
  fileByRelativePath: Map<string, BackupFileRecord>;
  folderPath: string;
  resolution: BackupTargetGameResolution;
}

type SaveComparison = "different" | "equal" | "missing";

/** Brings back battery saves and memory cards. The library's own stay unless the user says so. */
export class DesktopBackupGameSaveImporter {
  constructor(
    private readonly pathResolver: DesktopManagedLibraryPathResolver,
    private readonly getRunningGameId: () => string | null,
  ) {}

  async resolveConflicts(
    manifest: BackupManifest,
    resolutions: readonly BackupTargetGameResolution[],
  ): Promise<BackupSlotConflict[]> {
    const conflicts: BackupSlotConflict[] = [];
    await letOthersRun();
    for (const save of this.groupFiles(listGameFiles(manifest, resolutions, "gameSave"))) {
      if ((await compare(save)) !== "different") continue;
      const files = listFolderFiles(save.folderPath).filter((file) =>
        isGameSave(file.relativePath),
      );
      const times = files.map(({ modifiedMs }) => modifiedMs);
      conflicts.push(createSlotConflict({ ...save, slotId }, new Date(Math.max(...times))));
    }
    return conflicts;
  }

  /** Gives the number of saves that were set aside for the library's own. */
  async importGameSaves(backup: ExtractedBackup, request: BackupImportRequest): Promise<number> {
    let setAsideCount = 0;
    const savedAt = toFolderSuffix(backup.manifest.createdAt);
    await forEachGame(this.groupFiles(backup.listFiles("gameSave")), async (save) => {
      const { fileByRelativePath, folderPath, resolution } = save;
      const comparison = await compare(save);
      if (comparison === "equal") return;
      const { key } = createSlotConflict({ ...save, slotId }, new Date());
      const isRunning = resolution.targetGameId === this.getRunningGameId();
      const isReplaced = comparison === "missing" || isOverwritten(request, key);
      if (isRunning || !isReplaced) {
        const besidePath = `${folderPath}.backup-${savedAt}`;
        if (!existsSync(besidePath)) await backup.moveFolder(fileByRelativePath, besidePath);
        setAsideCount += 1;
        return;
      }
      await setAside(folderPath);
      await backup.moveFolder(fileByRelativePath, folderPath);
    });
    return setAsideCount;
  }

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

/** Also a folder in which only files lie that were cut off while they were written. */
async function setAside(folderPath: string): Promise<void> {
  await rmdir(folderPath).catch(() => {}); // an empty one
  if (!existsSync(folderPath)) return;
  const now = toFolderSuffix(new Date().toISOString());
  await rename(folderPath, `${folderPath}.before-import-${now}`);
}

async function compare({ fileByRelativePath, folderPath }: GameSave): Promise<SaveComparison> {
  const existing = listFolderFiles(folderPath);
  const hasSave = existing.some(({ relativePath }) => isGameSave(relativePath));
  const brought = [...fileByRelativePath].filter(([relativePath]) => isGameSave(relativePath));
  if (existing.length === 0 || (brought.length > 0 && !hasSave)) return "missing";
  for (const [relativePath, file] of brought) {
    if (!(await hasContentOf(path.join(folderPath, relativePath), file))) return "different";
  }
  return "equal";
}

function toFolderSuffix(time: string): string {
  return sanitizePathSegment(time.replace(/[:.]/g, "-")).slice(0, 40);
}
