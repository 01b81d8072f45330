/*
 * Adds states from a backup to the library's collection of kept states, each in a folder of its
 * own under a new id. Two paths lead there: entries that were already kept in the backup, and
 * slots whose state would otherwise clash with the one in the library. Both first ask `hasEntry`
 * whether the state is there, then build the metadata and hand the files to `addEntry`. The new id
 * is random, so that question is the only thing that stops a second import from adding everything
 * again.
 */
import { randomUUID } from "node:crypto";
import { writeFile } from "node:fs/promises";
import path from "node:path";
import { readJsonFile } from "@retrovane/node-kit/atomic-file";
import { saveStateTextLimits } from "@retrovane/shared/emulation";
import { isRecord } from "../../settings/members.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { isSafePathSegment } from "../managed/path-segments.ts";
import {
  normalizeSaveStateLibraryNotesFormat,
  normalizeTags,
  normalizeTitle,
} from "../media/entry-texts.ts";
import {
  normalizeSaveStateLibraryNotes,
  type SaveStateLibraryEntryMetadata,
} from "../save-states/save-state-metadata.ts";
import type { BackupFileRecord } from "./backup-manifest.ts";
import { type ExtractedBackup, forEachGame } from "./extracted-backup.ts";
import { listNames } from "./library-folder-files.ts";
import { hasContentOf } from "./place-file.ts";
import {
  type BackupSaveStateLibraryGroup,
  type BackupSaveStateSlotGroup,
  findEntryFile,
  groupSaveStateLibraryRecords,
} from "./save-state-groups.ts";

const metadataFileName = "metadata.json";

/** Brings back the states that the user kept, each once. */
export class DesktopBackupSaveStateLibraryEntryImporter {
  constructor(private readonly pathResolver: DesktopManagedLibraryPathResolver) {}

  /**
   * Counts only the entries that were added; those that the library had already don't raise the
   * number.
   */
  async importSaveStateLibraryEntries(backup: ExtractedBackup): Promise<number> {
    let count = 0;
    const files = backup.listFiles("saveStateLibrary");
    await forEachGame(files, groupSaveStateLibraryRecords, async (entry) => {
      if (await this.importEntry(backup, entry)) count += 1;
    });
    return count;
  }

  /** For a slot in which the library has another state. */
  async keepSlot(
    backup: ExtractedBackup,
    { coreId, previewRecord, resolution, slotId, stateRecord }: BackupSaveStateSlotGroup,
  ): Promise<boolean> {
    const { backupGame, targetGameId } = resolution;
    // No time is passed, so any kept entry of this game with the same content is enough. A slot
    // has no time of keeping that could tell two entries apart.
    if (await this.hasEntry(targetGameId, stateRecord)) return false;
    const now = new Date().toISOString();
    await this.addEntry(
      backup,
      new Map([
        ["state.ss", stateRecord],
        ...(previewRecord ? [["preview.png", previewRecord] as const] : []),
      ]),
      {
        coreId,
        createdAt: now,
        gameId: targetGameId,
        gameTitle: backupGame.title,
        id: randomUUID(),
        notes: "",
        notesFormat: "plainText",
        sourceSlotId: slotId,
        tags: ["Backup"],
        title: `Backup ${slotId}`,
        updatedAt: now,
      },
    );
    return true;
  }

  private async importEntry(
    backup: ExtractedBackup,
    { fileRecords, resolution: { backupGame, targetGameId } }: BackupSaveStateLibraryGroup,
  ): Promise<boolean> {
    // Metadata is optional: without it, or when it isn't a record, `source` is empty and each text
    // below falls back to its default. A member of the wrong type counts as absent too.
    const metadataRecord = findEntryFile(fileRecords, metadataFileName);
    const stored = metadataRecord && (await backup.readJson(metadataRecord));
    const source = isRecord(stored) ? stored : {};
    const readText = (name: string) => {
      const value = source[name];
      return typeof value === "string" ? value : undefined;
    };
    // The cast holds because `groupSaveStateLibraryRecords` drops groups without this file.
    const stateRecord = findEntryFile(fileRecords, "state.ss") as BackupFileRecord;
    // Stays undefined when the backup doesn't tell the time, and must not be replaced by `now`
    // before the check: no entry would have that time, and each import would add the state once
    // more.
    const createdAt = readText("createdAt");
    if (await this.hasEntry(targetGameId, stateRecord, createdAt)) return false;
    const now = new Date().toISOString();
    const files = new Map(
      fileRecords.map((file) => [file.path.split("/").at(-1) ?? "", file] as const),
    );
    // The old metadata names the backup's game and entry ids. `addEntry` writes a new file under
    // this name with the ids that hold here.
    files.delete(metadataFileName);
    await this.addEntry(backup, files, {
      coreId: readText("coreId") ?? null,
      createdAt: createdAt ?? now,
      gameId: targetGameId,
      gameTitle: readText("gameTitle") ?? backupGame.title,
      id: randomUUID(),
      notes: normalizeSaveStateLibraryNotes(readText("notes")),
      notesFormat: normalizeSaveStateLibraryNotesFormat(readText("notesFormat")),
      sourceSlotId: readText("sourceSlotId") ?? "imported",
      tags: normalizeTags(readTexts(source.tags)),
      title: normalizeTitle(readText("title"), saveStateTextLimits.title) ?? "Imported Save State",
      updatedAt: readText("updatedAt") ?? now,
    });
    return true;
  }

  /** The entry appears as a whole. */
  private async addEntry(
    backup: ExtractedBackup,
    files: ReadonlyMap<string, BackupFileRecord>,
    metadata: SaveStateLibraryEntryMetadata,
  ): Promise<void> {
    // The ids in the metadata also decide the folder, so the two can't disagree. Files whose names
    // can't be path segments are left behind, and the metadata is written into the folder that
    // `moveFolder` hands to the callback.
    const { gameId, id } = metadata;
    await backup.moveFolder(
      [...files].filter(([fileName]) => isSafePathSegment(fileName)),
      this.pathResolver.resolveSaveStateLibraryEntryDirectoryPath(gameId, id),
      (folderPath) =>
        writeFile(path.join(folderPath, metadataFileName), JSON.stringify(metadata, null, 2)),
    );
  }

  /** The same state may be kept twice under two titles: the time at which it was kept tells them. */
  private async hasEntry(
    gameId: string,
    stateRecord: BackupFileRecord,
    createdAt?: string,
  ): Promise<boolean> {
    const { saveStateLibraryDirectoryPath } = this.pathResolver.getPaths();
    // A game without a folder yields no names, so the answer is false. A folder that can't be read
    // throws instead, which ends the import of the entry rather than adding a possible duplicate.
    for (const id of await listNames(path.join(saveStateLibraryDirectoryPath, gameId))) {
      const folderPath = path.join(saveStateLibraryDirectoryPath, gameId, id);
      // The size is compared before the hash, so most differing states needn't be read.
      if (!(await hasContentOf(path.join(folderPath, "state.ss"), stateRecord))) continue;
      if (createdAt === undefined) return true;
      const metadata = await readJsonFile(path.join(folderPath, metadataFileName)).catch(
        () => null,
      );
      // Equal content with another time, or with metadata that can't be read, is no match, and the
      // search goes on with the next entry.
      if (isRecord(metadata) && metadata.createdAt === createdAt) return true;
    }
    return false;
  }
}

/**
 * Drops members that aren't strings; anything but an array gives an empty list.
 */
function readTexts(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((each) => typeof each === "string") : [];
}
