/*
 * Puts the metadata, play metrics, launch preferences, cheat sets and disc sets of an extracted
 * backup into the library's own files. Backup ids are replaced by the target ids that the
 * resolutions give, so what is stored refers to games of this library. The per-game records pass
 * through `readRecords`, which yields one per target game, and then go to an `addMissing` whose
 * count the caller gets. Disc sets come from the resolutions themselves and need every one of
 * them, because a set names other games.
 */
import type { LibraryGameMetadataPayload } from "@retrovane/shared/library";
import type { PlatformId } from "@retrovane/shared/platform";
import { isRecord, repairMembers } from "../../settings/members.ts";
import { findLeader, type SavedDisc, withParent } from "../disc-sets/disc-set-leader.ts";
import { metadataPayloadTests } from "../metadata/game-metadata-record.ts";
import { mapSideBySide } from "../scan/map-side-by-side.ts";
import type { DesktopBackupCollaborators } from "./create-backups.ts";
import type { ExtractedBackup } from "./extracted-backup.ts";

/**
 * The limit given to `mapSideBySide`, both for reading records from the backup and for writing
 * cheat sets.
 */
const filesAtOnce = 8;

/** Without a title of its own a game has the one that its file gives it. */
const unknownMetadata: Omit<LibraryGameMetadataPayload, "libraryGameId"> = {
  coverAssetUrl: null,
  description: "",
  genreTags: [],
  remoteMetadata: null,
  remoteMetadataCache: null,
  title: "",
};

/** Brings back what is recorded about games. A game that has a record keeps it. */
export class DesktopBackupLibraryRecordImporter {
  constructor(private readonly collaborators: DesktopBackupCollaborators) {}

  async importMetadataFiles(backup: ExtractedBackup): Promise<number> {
    const records = await readRecords(backup, "metadata");
    // The target id is spread last, so it replaces whatever id the stored record carries. The
    // third argument supplies the values for members that don't pass their test.
    const payloads = Array.from(records, ([libraryGameId, stored]) =>
      repairMembers({ ...stored, libraryGameId }, metadataPayloadTests, {
        ...unknownMetadata,
        libraryGameId,
      }),
    );
    return this.collaborators.library.metadataFile.addMissing(payloads);
  }

  async importPlayMetricsFiles(backup: ExtractedBackup): Promise<number> {
    const records = await readRecords(backup, "playMetrics");
    return this.collaborators.library.playMetricsFile.addMissing(records);
  }

  async importLaunchPreferenceFiles(backup: ExtractedBackup): Promise<number> {
    const records = await readRecords(backup, "launchPreferences");
    return this.collaborators.library.launchPreferencesFile.addMissing(records);
  }

  async importCheatSetFiles(backup: ExtractedBackup): Promise<number> {
    const records = [...(await readRecords(backup, "cheatSet"))];
    // Each game has its own call here, unlike the other kinds, which hand over all records at
    // once. The keys of a Map are distinct, so no two of the calls that run together are for the
    // same game.
    const counts = await mapSideBySide(records, filesAtOnce, ([gameId, stored]) =>
      this.collaborators.cheatSetFile.addMissing(gameId, stored),
    );
    return counts.reduce((sum, count) => sum + count, 0);
  }

  /**
   * Sets of discs, with their order and the disc that starts. Those of `ownDiscs` that the library
   * shows one by one stay apart, since a set has the saves of one alone; else one of them leads.
   */
  async importDiscSets(
    { resolutions }: ExtractedBackup,
    ownDiscs: readonly SavedDisc[],
  ): Promise<void> {
    // Leads from a game's id in the backup to its id here. It has to be complete before any set is
    // translated, since a set may name discs that come later in the list.
    const targetIds = new Map(
      resolutions.map(({ backupGame, targetGameId }) => [backupGame.id, targetGameId]),
    );
    // A disc that the backup has no game for is dropped and the order of the rest stays: with a→x
    // and c→z, the discs [a, b, c] become [x, z]. A starting disc that can't be translated gives
    // way to the game that carries the set.
    const discSets = resolutions.flatMap(({ backupGame: { discSet, platformId }, targetGameId }) =>
      isRecord(discSet) && Array.isArray(discSet.discLibraryGameIds)
        ? {
            ...discSet,
            bootDiscLibraryGameId: targetIds.get(discSet.bootDiscLibraryGameId) ?? targetGameId,
            discLibraryGameIds: discSet.discLibraryGameIds.flatMap((id) => targetIds.get(id) ?? []),
            parentLibraryGameId: targetGameId,
            systemId: platformId,
          }
        : [],
    );
    const games = resolutions.map(({ backupGame, targetGameId }) => ({
      fileName: backupGame.fileName,
      id: targetGameId,
      systemId: backupGame.platformId as PlatformId,
      title: backupGame.title,
    }));
    const libraryIds = resolutions.map(({ existingIdenticalGameId }) => existingIdenticalGameId);
    // A set is left out when two or more of its own discs match an identical game that the library
    // had. With x and y both among `libraryIds`, `shown` is x, `others` is [y] and nothing is
    // added; with x alone, x is proposed as leader.
    const missing = discSets.flatMap((discSet) => {
      const ownOnes = ownDiscs.filter(({ id }) => discSet.discLibraryGameIds.includes(id));
      const [shown, ...others] = ownOnes.filter(({ id }) => libraryIds.includes(id));
      if (others.length > 0) return [];
      const leader = findLeader(ownOnes, shown?.id ?? discSet.parentLibraryGameId);
      return leader ? withParent(discSet, leader.id) : discSet;
    });
    await this.collaborators.library.discSetFile.addMissing(missing, games);
  }
}

/** By the id of the game that gets them; of several for one game the first counts. */
async function readRecords(
  backup: ExtractedBackup,
  role: "cheatSet" | "launchPreferences" | "metadata" | "playMetrics",
): Promise<Map<string, Record<string, unknown>>> {
  const records = new Map<string, Record<string, unknown>>();
  const files = backup.listFiles(role);
  const values = await mapSideBySide(files, filesAtOnce, ({ file }) => backup.readJson(file));
  // Relies on `values` having the order of `files`. A value that isn't a record is passed over
  // without claiming the game, so a later file for the same game can still count.
  for (const [index, { resolution }] of files.entries()) {
    const stored = values[index];
    const gameId = resolution.targetGameId;
    if (isRecord(stored) && !records.has(gameId)) records.set(gameId, stored);
  }
  return records;
}
