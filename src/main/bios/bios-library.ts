/*
 * Keeps a JSON record of the imported BIOS files and of the one chosen for each requirement, and
 * deletes stored copies that the record gives up. Changes are functions from the old state to the
 * new one, handed to the record file's update; copies on disk are deleted after that update has
 * settled, so the saved list doesn't lose a file it still names. Records come in with their
 * storage path already set: the copying itself is not done here. What is read from disk passes
 * through the normalizer at the end, which drops entries that don't fit.
 */
import { access, rm } from "node:fs/promises";
import path from "node:path";
import type { ManagedBiosFileRecord } from "@retrovane/shared/bios";
import type { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import { JsonRecordFile } from "../persistence/json-record-file.ts";
import {
  hasMembers,
  isNumber,
  isOneOf,
  isRecord,
  isText,
  isTextOrNull,
  type MemberTests,
} from "../settings/members.ts";

interface BiosLibraryFileRecord {
  /** The file that the user chose for each requirement. It may be gone. */
  activeRecordIdByRequirementId: Record<string, string>;
  /** The newest comes last. */
  records: ManagedBiosFileRecord[];
  /**
   * The normalizer writes 2 whatever the stored text says, and nothing here branches on it.
   */
  version: 2;
}

/** The BIOS files that the user imported: a copy of each, and which is used. */
export class DesktopBiosLibraryRepository {
  private readonly file: JsonRecordFile<BiosLibraryFileRecord>;

  constructor(paths: DesktopManagedLibraryPathResolver) {
    this.file = new JsonRecordFile(
      () => paths.getPaths().biosLibraryFilePath,
      normalizeBiosLibraryFileRecord,
      ["activeRecordIdByRequirementId", "records"],
    );
  }

  /** A record whose file is gone is invalid for as long as that lasts. */
  async listRecords(): Promise<ManagedBiosFileRecord[]> {
    const { records } = await this.file.read();
    // A failed access turns into a changed copy of the record and not into a rejection, so one
    // lost file doesn't fail the whole list. The mark is not saved, and the stored status shows
    // again at the next read that finds the file.
    return Promise.all(
      records.map((record) =>
        access(record.storagePath).then(
          () => record,
          () => ({
            ...record,
            validationMessage: "The managed BIOS file is missing.",
            validationStatus: "invalid" as const,
          }),
        ),
      ),
    );
  }

  /**
   * The ids are not checked against the records: one may name a record that the normalizer
   * dropped, so a caller has to cope with an id that matches nothing.
   */
  async getActiveRecordIdByRequirementId(): Promise<Record<string, string>> {
    return (await this.file.read()).activeRecordIdByRequirementId;
  }

  /**
   * Only an entry with the same id makes way, so the requirement's other files stay in the list,
   * though the new one becomes the active one.
   */
  async addRequirementRecord(record: ManagedBiosFileRecord): Promise<void> {
    await this.addRecord(record, ({ id }) => id !== record.id);
  }

  /** The requirement's other files go. */
  async replaceRequirementRecords(record: ManagedBiosFileRecord): Promise<void> {
    const isKept = (other: ManagedBiosFileRecord) => other.requirementId !== record.requirementId;
    const replaced = await this.addRecord(record, isKept);
    // Runs after the new list is saved. If saving fails, addRecord throws first and the earlier
    // copies stay, as the stored list still names them.
    await Promise.all(replaced.map(removeStoredFile));
  }

  async setActiveRecord(recordId: string): Promise<void> {
    await this.file.update((current) => {
      // Looked up inside the update, in the very state that is about to change, so an id that was
      // removed before is refused and never becomes a choice without a record.
      const record = current.records.find(({ id }) => id === recordId);
      if (!record) throw new Error("BIOS file is no longer available.");
      return activate(current, record);
    });
  }

  async removeRecord(recordId: string): Promise<void> {
    // Set inside the update and read after it, to know whether there is a copy to delete. An
    // unknown id leaves both the list and the disk as they were.
    let removed: ManagedBiosFileRecord | undefined;
    await this.file.update((current) => {
      removed = current.records.find(({ id }) => id === recordId);
      if (!removed) return current;
      // The choice goes along with the record, so no requirement keeps pointing to an id that is
      // gone.
      const active = Object.entries(current.activeRecordIdByRequirementId);
      return {
        ...current,
        activeRecordIdByRequirementId: Object.fromEntries(
          active.filter(([, id]) => id !== recordId),
        ),
        records: current.records.filter((record) => record !== removed),
      };
    });
    if (removed) await removeStoredFile(removed);
  }

  /**
   * Saves the record as the newest and active one, and returns those that isKept turned down,
   * whose copies the caller may delete.
   */
  private async addRecord(
    record: ManagedBiosFileRecord,
    isKept: (other: ManagedBiosFileRecord) => boolean,
  ): Promise<ManagedBiosFileRecord[]> {
    let replaced: ManagedBiosFileRecord[] = [];
    try {
      await this.file.update((current) => {
        replaced = current.records.filter((other) => !isKept(other));
        // The new record goes last, which keeps the order by age. With a and b for one requirement
        // and c for another, replacing by d for the first gives c, d and returns a, b.
        const records = [...current.records.filter(isKept), record];
        return activate({ ...current, records }, record);
      });
    } catch (error) {
      // The copy was made before this call; without a saved record nothing would lead to it any
      // more. The error still reaches the caller.
      await removeStoredFile(record);
      throw error;
    }
    return replaced;
  }
}

function activate(
  library: BiosLibraryFileRecord,
  { id, requirementId }: ManagedBiosFileRecord,
): BiosLibraryFileRecord {
  // Other requirements keep their choice, and the library that was passed in is not changed.
  const active = { ...library.activeRecordIdByRequirementId, [requirementId]: id };
  return { ...library, activeRecordIdByRequirementId: active };
}

/** Each file has a folder of its own. */
async function removeStoredFile({ storagePath }: ManagedBiosFileRecord): Promise<void> {
  // The whole parent folder goes, so a storage path must never lie directly in a shared one. A
  // failed deletion is swallowed, or it would hide the error that addRecord is about to rethrow.
  await rm(path.dirname(storagePath), { force: true, recursive: true }).catch(() => {});
}

const memberTests: MemberTests<ManagedBiosFileRecord> = {
  coreId: isTextOrNull,
  fileName: isText,
  id: isText,
  importedAt: isText,
  knownLabel: isTextOrNull,
  platformId: isText,
  region: isTextOrNull,
  requirementId: isText,
  sha256: isText,
  sizeBytes: isNumber,
  storagePath: isText,
  validationMessage: isTextOrNull,
  validationStatus: isOneOf("known", "plausible", "warning", "invalid"),
};

/**
 * Each part falls back by itself: with 5 as the records and a choice map of {"x": "a", "y": 3},
 * the result has no records and the choice {"x": "a"}.
 */
function normalizeBiosLibraryFileRecord(stored: unknown): BiosLibraryFileRecord {
  const { activeRecordIdByRequirementId: active, records } = isRecord(stored) ? stored : {};
  return {
    activeRecordIdByRequirementId: Object.fromEntries(
      Object.entries(isRecord(active) ? active : {}).filter(
        (entry): entry is [string, string] => typeof entry[1] === "string",
      ),
    ),
    records: Array.isArray(records)
      ? records.filter((record): record is ManagedBiosFileRecord => hasMembers(record, memberTests))
      : [],
    version: 2,
  };
}
