import path from "node:path";
import type { LibraryDiscSetUpdatePayload, LibraryGame } from "@retrovane/shared/library";
import { JsonRecordFile } from "../../persistence/json-record-file.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { addDetectedDiscSets, type GetDiscKey } from "./disc-set-detection.ts";
import { applyDiscSetUpdate, removeGamesFromDiscSets } from "./disc-set-edits.ts";
import { type DesktopLibraryGameDiscSetRecord, normalizeDiscSetRecord } from "./disc-set-record.ts";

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

  /** Forms the sets that the games' names tell; what belongs to a set stays as it is. */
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

  async write(record: DesktopLibraryGameDiscSetRecord): Promise<void> {
    await this.file.update(() => record);
  }
}
