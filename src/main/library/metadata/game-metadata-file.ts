/*
 * Keeps the metadata, lookup states and deletion marks of games in one JSON file. The methods that
 * change something pass a function to the file's update, which gets the current record and returns
 * the next one, so decisions about deleted or edited games are made on the record as it is then
 * and not on an earlier copy. Storing metadata lifts a game's deletion mark and clears its lookup
 * state, and deleting does the reverse: it sets the mark and drops both entries. Methods for late
 * or restored data differ from updateMany only in which payloads they let through to
 * storeMetadata.
 */
import path from "node:path";
import { isDeepStrictEqual } from "node:util";
import type {
  LibraryGameMetadataLookupState,
  LibraryGameMetadataLookupStateUpdate,
  LibraryGameMetadataPayload,
} from "@retrovane/shared/library";
import { JsonRecordFile } from "../../persistence/json-record-file.ts";
import { requireMembers } from "../../settings/members.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import {
  type DesktopLibraryGameMetadataRecord as MetadataRecord,
  metadataPayloadTests,
  normalizeGameMetadataRecord,
  type StoredGameMetadata,
} from "./game-metadata-record.ts";

/** What the user and the metadata service say about games beyond what a scan finds out. */
export class DesktopLibraryGameMetadataFile {
  private readonly file: JsonRecordFile<MetadataRecord>;

  constructor(pathResolver: DesktopManagedLibraryPathResolver) {
    // The path is passed as a function, so the resolver isn't asked for it while the object is
    // being built. What is read from disk goes through the normalizer, so the methods below can
    // rely on a complete record.
    this.file = new JsonRecordFile(
      () => path.join(pathResolver.getPaths().metadataDirectoryPath, "library-game-metadata.json"),
      normalizeGameMetadataRecord,
      ["libraryGameMetadataById"],
    );
  }

  get filePath(): string {
    return this.file.filePath;
  }

  read(): Promise<MetadataRecord> {
    return this.file.read();
  }

  async readLookupStates(): Promise<Record<string, LibraryGameMetadataLookupState>> {
    return (await this.read()).libraryGameLookupStateById;
  }

  update(payload: LibraryGameMetadataPayload): Promise<MetadataRecord> {
    return this.updateMany([payload]);
  }

  /** Brings deleted games back, as restored backups do. */
  async updateMany(payloads: readonly LibraryGameMetadataPayload[]): Promise<MetadataRecord> {
    // With nothing to store the file is only read.
    if (payloads.length === 0) return this.read();
    // The payloads are checked before the update begins, so that a bad one stops the whole batch
    // instead of leaving half of it stored.
    for (const payload of payloads) requireMembers("The metadata", payload, metadataPayloadTests);
    return this.file.update((record) => storeMetadata(record, payloads));
  }

  /** For backups: games that have metadata keep it. Gives the number of the others. */
  async addMissing(payloads: readonly LibraryGameMetadataPayload[]): Promise<number> {
    // The number is known only inside the update, where the current record shows which games have
    // metadata. It is therefore set from there and returned after the wait.
    let count = 0;
    await this.file.update((record) => {
      const missing = payloads.filter(
        (each) => !record.libraryGameMetadataById[each.libraryGameId],
      );
      count = missing.length;
      return count > 0 ? storeMetadata(record, missing) : record;
    });
    return count;
  }

  /** For what may arrive late: a game deleted meanwhile stays deleted. */
  async updateManyUnlessDeleted(
    payloads: readonly LibraryGameMetadataPayload[],
  ): Promise<MetadataRecord> {
    for (const payload of payloads) requireMembers("The metadata", payload, metadataPayloadTests);
    return this.file.update((record) => {
      // The marks are read inside the update, so a deletion that was stored while the metadata was
      // being fetched still counts.
      const deleted = new Set(record.deletedLibraryGameIds);
      const kept = payloads.filter(({ libraryGameId }) => !deleted.has(libraryGameId));
      return kept.length > 0 ? storeMetadata(record, kept) : record;
    });
  }

  /**
   * For what was looked up since `before` was read: a game that the user has edited or deleted
   * meanwhile stays as it is. Gives the ids of the others.
   */
  async storeUnlessChanged(
    payloads: readonly LibraryGameMetadataPayload[],
    before: MetadataRecord["libraryGameMetadataById"],
  ): Promise<ReadonlySet<string>> {
    let storedIds: ReadonlySet<string> = new Set();
    await this.file.update((record) => {
      const deleted = new Set(record.deletedLibraryGameIds);
      // Contents are compared, because the current record needn't hold the same objects as the one
      // read before. A game that had no metadata then and has none now compares undefined with
      // undefined and is stored.
      const kept = payloads.filter(
        ({ libraryGameId: id }) =>
          !deleted.has(id) && isDeepStrictEqual(record.libraryGameMetadataById[id], before[id]),
      );
      storedIds = new Set(kept.map(({ libraryGameId }) => libraryGameId));
      return kept.length > 0 ? storeMetadata(record, kept) : record;
    });
    return storedIds;
  }

  async updateLookupStates(
    updates: readonly LibraryGameMetadataLookupStateUpdate[],
  ): Promise<MetadataRecord> {
    if (updates.length === 0) return this.read();
    return this.file.update((record) => {
      const deleted = new Set(record.deletedLibraryGameIds);
      const states = { ...record.libraryGameLookupStateById };
      // An update matters if it brings a state or if there is a state to clear. Clearing what
      // isn't there returns the record as it came.
      const isNews = updates.some(
        ({ libraryGameId, lookupState }) => lookupState ?? states[libraryGameId],
      );
      if (!isNews) return record;
      for (const { libraryGameId, lookupState } of updates) {
        // A null state clears the entry. So does a state for a deleted game, which must not gain a
        // new entry through a late look-up.
        if (lookupState && !deleted.has(libraryGameId)) states[libraryGameId] = lookupState;
        else delete states[libraryGameId];
      }
      return { ...record, libraryGameLookupStateById: states };
    });
  }

  async restoreDeletedLibraryGameIds(libraryGameIds: readonly string[]): Promise<MetadataRecord> {
    if (libraryGameIds.length === 0) return this.read();
    // Only the mark goes. The metadata was dropped when the game was deleted and doesn't come back
    // with it.
    return this.file.update((record) => ({
      ...record,
      deletedLibraryGameIds: without(record.deletedLibraryGameIds, libraryGameIds),
    }));
  }

  delete({ libraryGameId }: { libraryGameId: string }): Promise<MetadataRecord> {
    return this.deleteMany([libraryGameId]);
  }

  async deleteMany(libraryGameIds: readonly string[]): Promise<MetadataRecord> {
    if (libraryGameIds.length === 0) return this.read();
    // The set keeps the first place of an id: "a", "b" and another "a" stay "a", "b". Ids without
    // metadata are marked too, since scans go by the mark.
    return this.file.update((record) => ({
      deletedLibraryGameIds: [...new Set([...record.deletedLibraryGameIds, ...libraryGameIds])],
      libraryGameLookupStateById: omit(record.libraryGameLookupStateById, libraryGameIds),
      libraryGameMetadataById: omit(record.libraryGameMetadataById, libraryGameIds),
    }));
  }

  async write(record: MetadataRecord): Promise<void> {
    // Replaces the record whatever it holds now, but still goes through update like the other
    // changes.
    await this.file.update(() => record);
  }
}

/**
 * Returns a new record and leaves the old one untouched. A payload replaces the former entry whole
 * instead of being merged with it; the looked-up title is the one thing carried over. If an id
 * occurs twice, the later payload wins.
 */
function storeMetadata(
  record: MetadataRecord,
  payloads: readonly LibraryGameMetadataPayload[],
): MetadataRecord {
  const ids = payloads.map(({ libraryGameId }) => libraryGameId);
  return {
    deletedLibraryGameIds: without(record.deletedLibraryGameIds, ids),
    libraryGameLookupStateById: omit(record.libraryGameLookupStateById, ids),
    libraryGameMetadataById: {
      ...record.libraryGameMetadataById,
      ...Object.fromEntries(
        payloads.map((payload) => {
          const id = payload.libraryGameId;
          return [id, keepLookedUpTitle(payload, record.libraryGameMetadataById[id])];
        }),
      ),
    },
  };
}

/** A title would pass for the user's once the look-up that it came from is no longer there. */
function keepLookedUpTitle(
  payload: LibraryGameMetadataPayload,
  former: StoredGameMetadata | undefined,
): StoredGameMetadata {
  // Metadata that brings its own look-up needs no reminder, and a game stored for the first time
  // has none to keep.
  if (payload.remoteMetadata || !former) return payload;
  const { canonicalTitle, headerTitle } = former.remoteMetadata ?? {};
  // The former entry may itself have lost its look-up, so its remembered title is the last choice.
  // That way the title outlasts several edits in a row: a look-up called "A" is still known after
  // the second edit without one.
  const lookedUpTitle = canonicalTitle ?? headerTitle ?? former.lookedUpTitle;
  return lookedUpTitle ? { ...payload, lookedUpTitle } : payload;
}

function without(ids: readonly string[], removed: readonly string[]): string[] {
  // A set keeps this quick for long lists. The order of the remaining ids doesn't change.
  const gone = new Set(removed);
  return ids.filter((id) => !gone.has(id));
}

function omit<Value>(
  valueById: Record<string, Value>,
  removed: readonly string[],
): Record<string, Value> {
  const gone = new Set(removed);
  // Builds a new object, so the record that the update was given stays intact.
  return Object.fromEntries(Object.entries(valueById).filter(([id]) => !gone.has(id)));
}
