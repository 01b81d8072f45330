import path from "node:path";
import type { LibraryDiscSetUpdatePayload, LibraryGame } from "@retrovane/shared/library";
import { JsonRecordFile } from "../../persistence/json-record-file.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { addDetectedDiscSets, type GetDiscKey } from "./disc-set-detection.ts";
import {
  applyDiscSetUpdate,
  removeGamesFromDiscSets,
  tidyGamesFromDiscSets,
} from "./disc-set-edits.ts";
import {
  type DesktopLibraryGameDiscSetRecord,
  normalizeDiscSetEntry,
  normalizeDiscSetRecord,
} from "./disc-set-record.ts";

export class DesktopLibraryGameDiscSetFile {
  private readonly file: JsonRecordFile<DesktopLibraryGameDiscSetRecord>;

  constructor(pathResolver: DesktopManagedLibraryPathResolver) {
    this.file = new JsonRecordFile(
      () => path.join(pathResolver.getPaths().metadataDirectoryPath, "library-game-disc-sets.json"),
      normalizeDiscSetRecord,
      ["discSetsById"],
    );
  }

  get filePath(): string {
    return this.file.filePath;
  }

  read(): Promise<DesktopLibraryGameDiscSetRecord> {
    return this.file.read();
  }

  /** Forms and completes the sets that the games' names tell. */
  reconcileAutoDetectedDiscSets(
    games: readonly LibraryGame[],
    getDiscKey?: GetDiscKey,
  ): Promise<DesktopLibraryGameDiscSetRecord> {
    return this.file.update((record) => addDetectedDiscSets(record, games, getDiscKey));
  }

  /** `games` are all games of the library, single discs included. */
  updateDiscSet(
    payload: LibraryDiscSetUpdatePayload,
    games: readonly LibraryGame[],
  ): Promise<DesktopLibraryGameDiscSetRecord> {
    return this.file.update((record) => applyDiscSetUpdate(record, payload, games));
  }

  deleteLibraryGameReferences(
    libraryGameIds: readonly string[],
  ): Promise<DesktopLibraryGameDiscSetRecord> {
    return this.file.update((record) => removeGamesFromDiscSets(record, libraryGameIds));
  }

  /** For games that the library removes by itself. */
  async tidyLibraryGameReferences(libraryGameIds: readonly string[]): Promise<void> {
    await this.file.update((record) => tidyGamesFromDiscSets(record, libraryGameIds));
  }

  /** For backups: discs that belong to a set stay there, and single ones beside it stay single. */
  async addMissing(stored: readonly (object & { parentLibraryGameId: string })[]): Promise<void> {
    await this.file.update((record) => {
      const discSetsById = { ...record.discSetsById };
      for (const each of stored) {
        const discSet = normalizeDiscSetEntry(each, each.parentLibraryGameId);
        const assigned = Object.values(discSetsById).flatMap((set) => set.discLibraryGameIds);
        if (!discSet || discSet.discLibraryGameIds.length < 2) continue;
        const isFree = discSet.discLibraryGameIds.every((id) => !assigned.includes(id));
        if (isFree) discSetsById[discSet.id] = discSet;
      }
      const isSame = Object.keys(discSetsById).length === Object.keys(record.discSetsById).length;
      if (isSame) return record;
      const { suppressedAutoGroupKeys } = record;
      return { discSetsById, suppressedAutoGroupKeys };
    });
  }

  async write(record: DesktopLibraryGameDiscSetRecord): Promise<void> {
    await this.file.update(() => record);
  }
}
