/*
 * Keeps the disc set record in a JSON file and runs each change as a function from the stored
 * record to the next one. The rules for edits, detection and leadership come from pure functions
 * elsewhere; the class adds what they can't know, such as which discs have saves on disk.
 * Reconciling depends on its order: former records are brought up to date, saves are looked up,
 * returned discs are noted, and only then are sets formed and leaders chosen.
 */
import path from "node:path";
import type { LibraryDiscSetUpdatePayload, LibraryGame } from "@retrovane/shared/library";
import { supportsLibraryDiscSets } from "@retrovane/shared/platform";
import { JsonRecordFile } from "../../persistence/json-record-file.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { type DiscSetSurroundings, updateDiscSets } from "./disc-set-detection.ts";
import {
  applyDiscSetUpdate,
  type GameIds,
  removeGamesFromDiscSets,
  tidyGamesFromDiscSets,
  withKeptSaves,
} from "./disc-set-edits.ts";
import { type PlayedDisc, type SavedDisc, withParent } from "./disc-set-leader.ts";
import type { NamedGame } from "./disc-set-match.ts";
import {
  type DesktopLibraryGameDiscSetRecord,
  normalizeDiscSetEntry,
  normalizeDiscSetRecord,
} from "./disc-set-record.ts";
import { updateFormerRecord } from "./former-disc-sets.ts";
import { findSavedDiscs } from "./saved-games.ts";

export class DesktopLibraryGameDiscSetFile {
  private readonly file: JsonRecordFile<DesktopLibraryGameDiscSetRecord>;

  constructor(private readonly pathResolver: DesktopManagedLibraryPathResolver) {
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
    surroundings: Omit<DiscSetSurroundings, "savedDiscs">,
  ): Promise<DesktopLibraryGameDiscSetRecord> {
    return this.file.update(async (record) => {
      const current = await updateFormerRecord(record, games, surroundings.getDiscKey);
      const discs = games.filter(({ systemId }) => supportsLibraryDiscSets(systemId));
      // This reads the file while the update is still under way, so `read` must not wait for a
      // running update. The kept ids it uses are those in the file, not those in `current`.
      const savedDiscs = await this.findSavedDiscs(discs);
      // Once they are started again, their play time is that of the new start alone.
      const returnedDiscs = discs.filter(
        ({ id, playMetrics }) => !playMetrics.lastPlayedAt && savedDiscs.get(id)?.hasKeptSaves,
      );
      // A disc without a last play that still has kept saves was deleted and imported again. It
      // must be noted now: after its next start it has a last play, and the filter above no longer
      // picks it.
      const returnedIds = returnedDiscs.map(({ id }) => id);
      return updateDiscSets(withKeptSaves(current, returnedIds), games, {
        ...surroundings,
        savedDiscs,
      });
    });
  }

  /**
   * The noted ids go along because the play time of a disc that came back covers only its new
   * start and would not show that its saves matter.
   */
  async findSavedDiscs(discs: readonly PlayedDisc[]): Promise<ReadonlyMap<string, SavedDisc>> {
    const { keptSavesLibraryGameIds } = await this.file.read();
    return findSavedDiscs(discs, this.pathResolver.getPaths(), keptSavesLibraryGameIds);
  }

  /** `games` are all games of the library, single discs included. */
  updateDiscSet(
    payload: LibraryDiscSetUpdatePayload,
    games: readonly LibraryGame[],
  ): Promise<DesktopLibraryGameDiscSetRecord> {
    // A refusal is thrown inside the callback, before there is a new record to store.
    return this.file.update((record) => applyDiscSetUpdate(record, payload, games));
  }

  /** Lets another disc of the set stand for the game, whatever was played on the others before. */
  async changeLeader(discSetId: string, discId: string): Promise<void> {
    // The set moves to a new key: a set stored under a, with b as the new leader, is afterwards
    // found under b alone. The boot disc moves along if it was a, and stays if the user had chosen
    // another. An unknown set, or a disc outside it, leaves the record as it is.
    await this.file.update((record) => {
      const { [discSetId]: discSet, ...others } = record.discSetsById;
      if (!discSet?.discLibraryGameIds.includes(discId)) return record;
      // The new leader is noted as having kept saves, since `findLeader` prefers such a disc and
      // would otherwise turn to another one that has them.
      return {
        ...withKeptSaves(record, [discId]),
        discSetsById: { ...others, [discId]: withParent(discSet, discId) },
      };
    });
  }

  deleteLibraryGameReferences(
    libraryGameIds: readonly string[],
    library: GameIds,
  ): Promise<DesktopLibraryGameDiscSetRecord> {
    // It makes no difference whether `library` still has the deleted games, as they are taken out
    // before the remaining discs are looked up there.
    return this.file.update((record) => removeGamesFromDiscSets(record, libraryGameIds, library));
  }

  /** For games that the library removes by itself. */
  async tidyLibraryGameReferences(libraryGameIds: readonly string[]): Promise<void> {
    await this.file.update((record) => tidyGamesFromDiscSets(record, libraryGameIds));
  }

  /** For backups, with all their games: what the library has put together or left apart stays so. */
  async addMissing(
    stored: readonly (object & { parentLibraryGameId: string })[],
    games: readonly NamedGame[],
  ): Promise<void> {
    await this.file.update(async (record) => {
      const known = Object.values(record.discSetsById);
      // Discs that are in a set or were detached by the user are settled, and a backup may not
      // move them.
      const settled = new Set(known.flatMap((discSet) => discSet.discLibraryGameIds));
      for (const id of record.detachedLibraryGameIds ?? []) settled.add(id);
      const missing: DesktopLibraryGameDiscSetRecord["discSetsById"] = {};
      for (const each of stored) {
        const discSet = normalizeDiscSetEntry(each, each.parentLibraryGameId);
        const discIds = discSet?.discLibraryGameIds ?? [];
        // One settled disc is enough to skip the whole set; it is not added in part.
        if (!discSet || discIds.length < 2 || discIds.some((id) => settled.has(id))) continue;
        if (record.suppressedAutoGroupKeys.includes(discSet.autoGroupKey ?? "")) continue;
        missing[discSet.id] = discSet;
        // Sets from the backup must not overlap either: after [a, b] is taken, [b, c] is skipped
        // because b is settled.
        for (const id of discIds) settled.add(id);
      }
      if (Object.keys(missing).length === 0) return record;
      // Only the added sets pass through the update for former records, so the sets already stored
      // stay untouched.
      const { detachedLibraryGameIds = [], discSetsById } = await updateFormerRecord(
        { discSetsById: missing, suppressedAutoGroupKeys: [] },
        games,
      );
      return {
        ...record,
        detachedLibraryGameIds: record.detachedLibraryGameIds?.concat(detachedLibraryGameIds),
        discSetsById: { ...record.discSetsById, ...discSetsById },
      };
    });
  }

  /**
   * Replaces the stored record as a whole, whatever it holds by then. A change that builds on the
   * stored state belongs inside `update`, as in the other methods.
   */
  async write(record: DesktopLibraryGameDiscSetRecord): Promise<void> {
    await this.file.update(() => record);
  }
}
