/*
 * Gathers the flat list of save state files of a backup into units that are imported together:
 * slots, and entries that the user kept. Slots are grouped by the ids in their records, kept
 * entries by the first three parts of their archive path. In both cases a group without a state
 * file is dropped, so whoever takes a group can count on its state.
 */
import type { BackupSlotConflict } from "@retrovane/shared/backup";
import { groupBy } from "../group-by.ts";
import { isSafePathSegment } from "../managed/path-segments.ts";
import type { BackupFileRecord } from "./backup-manifest.ts";
import type { GameFile } from "./extracted-backup.ts";
import type { BackupTargetGameResolution } from "./target-games.ts";

/** One slot that a game is saved to. */
export interface BackupSaveStateSlotGroup {
  coreId: string | null;
  previewRecord?: BackupFileRecord;
  resolution: BackupTargetGameResolution;
  slotId: string;
  stateRecord: BackupFileRecord;
}

/** One state that the user kept. */
export interface BackupSaveStateLibraryGroup {
  fileRecords: BackupFileRecord[];
  resolution: BackupTargetGameResolution;
}

/**
 * Serves two purposes with different ids: grouping passes the game's id in the backup, a conflict
 * passes the target id. Without a core the middle part is fixed, as in `g1:legacy:s1`.
 */
export function createSlotConflictKey(
  gameId: string,
  coreId: string | null,
  slotId: string,
): string {
  return `${gameId}:${coreId ?? "legacy"}:${slotId}`;
}

export function createSlotConflict(
  slot: Pick<BackupSaveStateSlotGroup, "coreId" | "resolution" | "slotId">,
  existingUpdatedAt: Date,
): BackupSlotConflict {
  const { coreId, resolution, slotId } = slot;
  const { backupGame, targetGameId } = resolution;
  return {
    backupGameId: backupGame.id,
    coreId,
    existingUpdatedAt: existingUpdatedAt.toISOString(),
    gameTitle: backupGame.title,
    key: createSlotConflictKey(targetGameId, coreId, slotId),
    slotId,
    targetGameId,
  };
}

/** Without slots that have only a picture, and those whose ids can't be file names. */
export function groupSaveStateRecords(files: readonly GameFile[]): BackupSaveStateSlotGroup[] {
  // The ids are checked before grouping, so one bad record can't decide the ids of a group. A
  // record without a core is let through.
  const slots = groupBy(
    files.filter(
      ({ file: { coreId = null, slotId } }) =>
        isSafePathSegment(slotId) && (coreId === null || isSafePathSegment(coreId)),
    ),
    ({ file: { coreId = null, gameId = "", slotId = "" } }) =>
      createSlotConflictKey(gameId, coreId, slotId),
  );
  return [...slots.values()]
    .flatMap((slot) => {
      // If several records of one kind share a slot, the last one counts.
      const find = (kind: string) =>
        slot.findLast(({ file }) => file.saveStateFileKind === kind)?.file;
      const stateRecord = find("state");
      // A group has at least one file, and all its files share game, core and slot, so the first
      // can speak for them.
      const [{ file, resolution }] = slot as [GameFile];
      const { coreId = null, slotId = "" } = file;
      return stateRecord
        ? [{ coreId, previewRecord: find("preview"), resolution, slotId, stateRecord }]
        : [];
    })
    .sort(
      (a, b) =>
        a.resolution.backupGame.id.localeCompare(b.resolution.backupGame.id) ||
        (a.coreId ?? "").localeCompare(b.coreId ?? "") ||
        a.slotId.localeCompare(b.slotId),
    );
}

/**
 * For `save-state-library/g1/e1/state.ss` the group is `save-state-library/g1/e1`. The game in the
 * path must be the one in the record, or the file is ignored.
 */
export function groupSaveStateLibraryRecords(
  files: readonly GameFile[],
): BackupSaveStateLibraryGroup[] {
  const entries = groupBy(
    files.filter(({ file }) => {
      const [root, gameId, entryId] = file.path.split("/");
      return root === "save-state-library" && gameId === file.gameId && isSafePathSegment(entryId);
    }),
    ({ file }) => file.path.split("/").slice(0, 3).join("/"),
  );
  return [...entries.values()]
    .map((entry) => ({
      fileRecords: entry.map(({ file }) => file),
      resolution: (entry[0] as GameFile).resolution,
    }))
    .filter(({ fileRecords }) => findEntryFile(fileRecords, "state.ss"));
}

/**
 * Compares only the last part of the path and gives the first match, or undefined.
 */
export function findEntryFile(
  fileRecords: readonly BackupFileRecord[],
  fileName: string,
): BackupFileRecord | undefined {
  return fileRecords.find((file) => file.path.split("/").at(-1) === fileName);
}
