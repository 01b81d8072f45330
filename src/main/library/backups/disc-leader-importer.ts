import type { BackupImportRequest, BackupSlotConflict } from "@retrovane/shared/backup";
import type { LibraryGame } from "@retrovane/shared/library";
import { type PlatformId, supportsLibraryDiscSets } from "@retrovane/shared/platform";
import { isRecord } from "../../settings/members.ts";
import { findLeader, type SavedDisc } from "../disc-sets/disc-set-leader.ts";
import { neverPlayed } from "../play-metrics/play-metrics-file.ts";
import { isOverwritten } from "./active-save-state-importer.ts";
import type { DesktopBackupCollaborators } from "./create-backups.ts";
import type { ExtractedBackup } from "./extracted-backup.ts";
import { createSlotConflict } from "./save-state-groups.ts";
import type { BackupTargetGameResolution } from "./target-games.ts";

type Backup = Pick<ExtractedBackup, "manifest" | "resolutions">;

/**
 * A game on several discs has the saves of the disc that leads. If a backup has those of another,
 * that one leads from now on, unless the library's own was played: then the user decides.
 */
export class DesktopBackupDiscLeaderImporter {
  constructor(private readonly collaborators: DesktopBackupCollaborators) {}

  async resolveConflicts(backup: Backup): Promise<BackupSlotConflict[]> {
    const ownIds = (await this.findOwnDiscs(backup)).map(({ id }) => id);
    const games = await this.findGamesOf(listSavedDiscs(backup));
    return games
      .filter(({ game }) => ownIds.includes(game.id))
      .flatMap(({ game, savedDiscs }) =>
        savedDiscs
          .filter(({ targetGameId }) => targetGameId !== game.id)
          .map((disc) => createConflict(disc, game)),
      );
  }

  /**
   * Those whose saves must stay in view. To be asked before the import, which may bring saves for any
   * disc. What deleted ones have saved is still there.
   */
  async findOwnDiscs({ resolutions }: Backup): Promise<SavedDisc[]> {
    const discs = resolutions.filter(isDisc);
    if (discs.length === 0) return [];
    const { getRunningGameId, library } = this.collaborators;
    const savedDiscs = await library.discSetFile.findSavedDiscs([
      ...discs.map(({ targetGameId: id }) => ({ id, playMetrics: neverPlayed })),
      ...(await this.readDiscs()),
    ]);
    return [...savedDiscs.values()].filter(
      ({ hasKeptSaves, id }) => hasKeptSaves || id === getRunningGameId(),
    );
  }

  /** Once everything is imported. Gives the discs whose saves are out of view. */
  async chooseLeaders(
    backup: Backup,
    request: BackupImportRequest,
    ownDiscs: readonly SavedDisc[],
  ): Promise<string[]> {
    const games = await this.findGamesOf(listSavedDiscs(backup));
    if (games.length === 0) return [];
    const { getRunningGameId, library } = this.collaborators;
    const ownIds = new Set(ownDiscs.map(({ id }) => id));
    const allDiscs = await this.readDiscs();
    const savedDiscsById = await library.discSetFile.findSavedDiscs(allDiscs);
    const hiddenDiscIds: string[] = [];
    for (const { discIds, game, savedDiscs } of games) {
      const discs = allDiscs.filter(({ id }) => discIds.includes(id));
      const candidates = discs.flatMap(({ id }) => savedDiscsById.get(id) ?? []);
      const savedIds = savedDiscs.map(({ targetGameId }) => targetGameId);
      const chosenIds = savedDiscs
        .filter((disc) => isOverwritten(request, createConflict(disc, game).key))
        .map(({ targetGameId }) => targetGameId)
        .filter((id) => id !== game.id);
      const isOwn = ({ hasKeptSaves, id, lastPlayedAt }: SavedDisc) =>
        hasKeptSaves && (ownIds.has(id) || lastPlayedAt > backup.manifest.createdAt);
      const find = (isCandidate: (disc: SavedDisc) => boolean) =>
        findLeader(candidates.filter(isCandidate), game.id);
      const leader =
        find(({ id }) => id === getRunningGameId()) ??
        find(({ id }) => chosenIds.includes(id)) ??
        find(isOwn) ??
        find(({ id }) => savedIds.includes(id));
      if (!leader) continue;
      hiddenDiscIds.push(...savedIds.filter((id) => id !== leader.id));
      if (leader.id !== game.id) await library.discSetFile.changeLeader(game.id, leader.id);
      await this.moveSettings(discs, leader.id);
    }
    library.changes.notifyChanged();
    return hiddenDiscIds;
  }

  /**
   * Cheats and graphics profile are the game's, whichever disc they were chosen for. Left behind, they
   * would come back with the next import after the user has removed them.
   */
  private async moveSettings(discs: readonly LibraryGame[], leaderId: string) {
    const { cheatSetFile, library } = this.collaborators;
    const { launchPreferencesFile } = library;
    for (const { id, launchPreferences } of discs.filter((disc) => disc.id !== leaderId)) {
      const preferences = new Map([[leaderId, launchPreferences]]);
      const isMoved = (await launchPreferencesFile.addMissing(preferences)) > 0;
      if (isMoved) await launchPreferencesFile.delete(id);
      const cheatSets = await cheatSetFile.listCheatSets(id);
      await cheatSetFile.addMissing(leaderId, { cheatSets });
      for (const { id: cheatSetId } of cheatSets) {
        await cheatSetFile.deleteCheatSet({ cheatSetId, gameId: id });
      }
    }
  }

  private async readDiscs(): Promise<LibraryGame[]> {
    const games = await this.collaborators.library.snapshotService.readSingleDiscs();
    return games.filter(({ systemId }) => supportsLibraryDiscSets(systemId));
  }

  /** The games that have some of these discs among others. */
  private async findGamesOf(discs: readonly BackupTargetGameResolution[]) {
    if (discs.length === 0) return [];
    const { libraryGames } = await this.collaborators.library.snapshotService.getSnapshot();
    return libraryGames
      .map((game) => {
        const discIds = game.discSet?.discs.map(({ libraryGameId }) => libraryGameId) ?? [];
        const savedDiscs = discs.filter(({ targetGameId }) => discIds.includes(targetGameId));
        return { discIds, game, savedDiscs };
      })
      .filter(({ savedDiscs }) => savedDiscs.length > 0);
  }
}

/** Nobody knows the console of a deleted game. */
function isDisc({ backupGame }: BackupTargetGameResolution): boolean {
  return backupGame.isDeleted || supportsLibraryDiscSets(backupGame.platformId as PlatformId);
}

/** The discs whose saves the user had in view when the backup was made. */
function listSavedDiscs({ manifest, resolutions }: Backup): BackupTargetGameResolution[] {
  const savedIds = new Set(
    manifest.files
      .filter(({ role }) => ["gameSave", "saveState", "saveStateLibrary"].includes(role))
      .map(({ gameId }) => gameId),
  );
  const hiddenIds = new Set<unknown>(
    manifest.games.flatMap(({ discSet, id }) =>
      isRecord(discSet) && Array.isArray(discSet.discLibraryGameIds)
        ? discSet.discLibraryGameIds.filter((discId) => discId !== id)
        : [],
    ),
  );
  return resolutions.filter(
    (resolution) =>
      isDisc(resolution) &&
      savedIds.has(resolution.backupGame.id) &&
      !hiddenIds.has(resolution.backupGame.id),
  );
}

function createConflict(
  resolution: BackupTargetGameResolution,
  { discSet, playMetrics }: LibraryGame,
): BackupSlotConflict {
  const lastPlayedAt = new Date(playMetrics.lastPlayedAt ?? Date.now());
  const disc = discSet?.discs.find((each) => each.libraryGameId === resolution.targetGameId);
  return {
    ...createSlotConflict({ coreId: null, resolution, slotId: "disc" }, lastPlayedAt),
    // Where the page lists slots, all that the disc has saved is one of them.
    slotId: `saves of ${disc?.label}`,
  };
}
