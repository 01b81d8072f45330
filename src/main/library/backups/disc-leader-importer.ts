import type { BackupImportRequest, BackupSlotConflict } from "@retrovane/shared/backup";
import type { LibraryGame } from "@retrovane/shared/library";
import { type PlatformId, supportsLibraryDiscSets } from "@retrovane/shared/platform";
import { isRecord } from "../../settings/members.ts";
import { findLeader, isPlayed } from "../disc-sets/disc-set-leader.ts";
import { withSavedPlay } from "../disc-sets/saved-games.ts";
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
    const keptGameIds = await this.findKeptGameIds(backup);
    const games = await this.findGamesOf(listSavedDiscs(backup));
    return games
      .filter(({ game }) => keptGameIds.has(game.id))
      .flatMap(({ game, savedDiscs }) =>
        savedDiscs
          .filter(({ targetGameId }) => targetGameId !== game.id)
          .map((disc) => createConflict(disc, game)),
      );
  }

  /**
   * The library's games whose own saves must stay in view. To be asked before the import, which may
   * bring saves for any disc.
   */
  async findKeptGameIds({ resolutions }: Backup): Promise<ReadonlySet<string>> {
    if (!resolutions.some(isDisc)) return new Set();
    const { getRunningGameId, library } = this.collaborators;
    const { libraryGames } = await library.snapshotService.getSnapshot();
    const shownIds = new Set(libraryGames.map(({ id }) => id));
    const kept = (await this.readDiscs()).filter(
      (disc) => shownIds.has(disc.id) && (isPlayed(disc) || disc.id === getRunningGameId()),
    );
    return new Set(kept.map(({ id }) => id));
  }

  /** Once everything is imported. Gives the number of discs whose saves are out of view. */
  async chooseLeaders(
    backup: Backup,
    request: BackupImportRequest,
    keptGameIds: ReadonlySet<string>,
  ): Promise<number> {
    const games = await this.findGamesOf(listSavedDiscs(backup));
    if (games.length === 0) return 0;
    const { getRunningGameId, library } = this.collaborators;
    const allDiscs = await this.readDiscs();
    let setAsideCount = 0;
    for (const { discIds, game, savedDiscs } of games) {
      const discs = allDiscs.filter(({ id }) => discIds.includes(id));
      const savedIds = savedDiscs.map(({ targetGameId }) => targetGameId);
      const chosenIds = savedDiscs
        .filter((disc) => isOverwritten(request, createConflict(disc, game).key))
        .map(({ targetGameId }) => targetGameId);
      const leader =
        discs.find(({ id }) => id === getRunningGameId()) ??
        findLeader(discs.filter(({ id }) => chosenIds.includes(id))) ??
        findLeader(discs.filter(({ id }) => keptGameIds.has(id))) ??
        findLeader(discs.filter(({ id }) => savedIds.includes(id)));
      if (!leader) continue;
      setAsideCount += savedIds.filter((id) => id !== leader.id).length;
      if (leader.id !== game.id) await library.discSetFile.changeLeader(game.id, leader.id);
      await this.completeSettings(leader, discs);
    }
    library.changes.notifyChanged();
    return setAsideCount;
  }

  /** Cheats and graphics profile are the game's, whichever disc they were chosen for. */
  private async completeSettings(leader: LibraryGame, discs: readonly LibraryGame[]) {
    const { cheatSetFile, library } = this.collaborators;
    for (const { id, launchPreferences } of discs.filter((disc) => disc !== leader)) {
      await library.launchPreferencesFile.addMissing(new Map([[leader.id, launchPreferences]]));
      const cheatSets = await cheatSetFile.listCheatSets(id);
      await cheatSetFile.addMissing(leader.id, { cheatSets });
    }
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

  private async readDiscs(): Promise<LibraryGame[]> {
    const { library, pathResolver } = this.collaborators;
    const games = await library.snapshotService.readSingleDiscs();
    return withSavedPlay(games, pathResolver.getPaths());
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
