/*
 * Takes a batch of game ids through one look-up: it picks the games that are due, hands them to
 * the client in one call, stores the updates and then records how each look-up went. Settings,
 * games and stored metadata are read before the call. The stored metadata from that moment later
 * reveals which games changed while the answer was under way, and their results are dropped. Every
 * requested id has an entry in the returned map, whether or not it was looked up.
 */
import {
  type LibraryGame,
  type LibraryGameMetadataPayload,
  shouldRefreshLibraryGameMetadata,
} from "@retrovane/shared/library";
import type { DesktopArtworkAssetImporter } from "../library/artwork/artwork-asset-importer.ts";
import type { DesktopLibraryGameMetadataFile } from "../library/metadata/game-metadata-file.ts";
import type { StoredGameMetadata } from "../library/metadata/game-metadata-record.ts";
import type { DesktopLibrarySnapshotService } from "../library/snapshot/library-snapshot-service.ts";
import type { DesktopAppSettingsService } from "../settings/app-settings.ts";
import { importsRemoteArtwork } from "./artwork-options.ts";
import {
  createDesktopLibraryGameMetadataLookupStateUpdate,
  type LibraryMetadataJobResult,
  resolveDesktopLibraryMetadataResolutionJobResult,
} from "./lookup-state.ts";
import type { DesktopRemoteLibraryMetadataClient } from "./metadata-client.ts";

export interface MetadataBatchDependencies {
  /**
   * Called at most once per batch, and only when something was stored.
   */
  announceChange(): void;
  appSettings: Pick<DesktopAppSettingsService, "getSettings">;
  artworkImporter: Pick<DesktopArtworkAssetImporter, "deleteArtworkAsset">;
  library: Pick<DesktopLibrarySnapshotService, "getSnapshot" | "readFoundTitles">;
  metadataClient: Pick<
    DesktopRemoteLibraryMetadataClient,
    "isConfigured" | "resolveLibraryGameMetadataBatch"
  >;
  metadataFile: Pick<
    DesktopLibraryGameMetadataFile,
    "read" | "storeUnlessChanged" | "updateLookupStates"
  >;
}

export interface LibraryMetadataProgressReporter {
  /**
   * Takes the number stored in this batch, not a running total.
   */
  addUpdatedCount(count: number): void;
  setActiveBatch(batchSize: number, activeTitle: string | null): void;
}

interface BatchOptions {
  /** Games that are tried again now, though their last failure makes later look-ups wait. */
  failedIds?: ReadonlySet<string>;
  /** Also for games that had better wait. */
  forceRefresh?: boolean;
}

type JobResults = ReadonlyMap<string, LibraryMetadataJobResult>;

/** Looks up one batch of games and stores what is found, under what the user has changed. */
export class DesktopLibraryMetadataResolutionBatchResolver {
  constructor(
    private readonly dependencies: MetadataBatchDependencies,
    private readonly progress: LibraryMetadataProgressReporter,
  ) {}

  async resolveLibraryGameIds(
    libraryGameIds: readonly string[],
    { failedIds, forceRefresh = false }: BatchOptions = {},
  ): Promise<JobResults> {
    const { appSettings, library, metadataClient, metadataFile } = this.dependencies;
    const settings = await appSettings.getSettings();
    const { autoFetchMetadata } = settings.library;
    const isWanted = autoFetchMetadata && settings.services.metadataEnabled;
    // Nothing is read or reported in this case, and the client is asked about its configuration
    // only when the settings want metadata.
    if (!isWanted || !(await metadataClient.isConfigured())) {
      return new Map(libraryGameIds.map((id) => [id, "cancelled"]));
    }
    const importRemoteArtwork = importsRemoteArtwork(settings);
    const { libraryGames } = await library.getSnapshot();
    const { libraryGameLookupStateById: lookupStates, libraryGameMetadataById: before } =
      await metadataFile.read();
    // One moment for the whole batch: it decides which games are due and is also the time from
    // which the new look-up states are made.
    const now = Date.now();

    const gameById = new Map(libraryGames.map((game) => [game.id, game]));
    // Drops ids that are no longer in the library. A game without a stored wait counts as 0 and is
    // due; one that waits until now + 5000 is skipped unless it is in failedIds or the refresh is
    // forced. Even then shouldRefreshLibraryGameMetadata has the last word.
    const games = libraryGameIds.flatMap((id) => {
      const game = gameById.get(id);
      const waitsUntil = lookupStates[id]?.nextAttemptAfter ?? 0;
      const isDue = forceRefresh || failedIds?.has(id) || waitsUntil <= now;
      return game && isDue && shouldRefreshLibraryGameMetadata(game, importRemoteArtwork)
        ? game
        : [];
    });
    // Reported for an empty batch as well, then as "0 games".
    this.progress.setActiveBatch(
      games.length,
      games.length === 1 && games[0] ? games[0].title : `${games.length} games`,
    );
    // Games that were not due or need no refresh also count as completed; only ids without a game
    // are cancelled.
    const jobResults = new Map<string, LibraryMetadataJobResult>(
      libraryGameIds.map((id) => [id, gameById.has(id) ? "completed" : "cancelled"]),
    );
    if (games.length === 0) return jobResults;

    const results = await metadataClient.resolveLibraryGameMetadataBatch(games, forceRefresh, {
      importRemoteArtwork,
    });
    // Only results without an update replace the entry. One with an update stays completed, even
    // if storing later passes it over.
    for (const result of results) {
      if (result.metadataUpdate) continue;
      jobResults.set(
        result.libraryGameId,
        resolveDesktopLibraryMetadataResolutionJobResult(result),
      );
    }
    const updates = results.flatMap(({ metadataUpdate }) => metadataUpdate ?? []);
    // Must come before the look-up states, since it tells which games to leave out of them. A game
    // edited or deleted meanwhile gets no new state from this outdated answer.
    const passedOverIds = await this.store(updates, gameById, before);
    await metadataFile.updateLookupStates(
      results
        .filter(({ libraryGameId }) => !passedOverIds.has(libraryGameId))
        .map((result) =>
          createDesktopLibraryGameMetadataLookupStateUpdate(
            result,
            lookupStates[result.libraryGameId],
            now,
          ),
        ),
    );
    return jobResults;
  }

  /** Gives the ids of the games that the user has edited or deleted since. */
  private async store(
    updates: readonly LibraryGameMetadataPayload[],
    gameById: ReadonlyMap<string, LibraryGame>,
    before: Readonly<Record<string, StoredGameMetadata>>,
  ): Promise<ReadonlySet<string>> {
    if (updates.length === 0) return new Set();
    const { announceChange, artworkImporter, library, metadataFile } = this.dependencies;
    const foundTitles = await library.readFoundTitles();
    const payloads = updates.map((update) => {
      const { libraryGameId } = update;
      const game = gameById.get(libraryGameId);
      // A title that the user typed outlives the update, while the rest of the update is still
      // stored.
      const isTyped =
        game && isTypedTitle(game, before[libraryGameId], foundTitles.get(libraryGameId));
      return isTyped ? { ...update, title: game.title } : update;
    });
    // Gives the ids that were really stored; the others no longer matched what was read before the
    // look-up.
    const storedIds = await metadataFile.storeUnlessChanged(payloads, before);
    const passedOver = payloads.filter(({ libraryGameId }) => !storedIds.has(libraryGameId));
    for (const { coverAssetUrl, libraryGameId } of passedOver) {
      // The cover of a dropped update would be left without a game. It stays when the game already
      // showed the same one before the look-up, as deleting it would take away a cover in use.
      if (coverAssetUrl && coverAssetUrl !== gameById.get(libraryGameId)?.coverAssetUrl) {
        await artworkImporter.deleteArtworkAsset(coverAssetUrl);
      }
    }
    if (storedIds.size > 0) {
      this.progress.addUpdatedCount(storedIds.size);
      announceChange();
    }
    return new Set(passedOver.map(({ libraryGameId }) => libraryGameId));
  }
}

/** Neither the file's own title nor the service's last one: it is the user's. */
function isTypedTitle(
  { remoteMetadata, title }: LibraryGame,
  stored: StoredGameMetadata | undefined,
  foundTitle: string | undefined,
): boolean {
  // Without stored metadata, the title gives way to the one found.
  if (!stored) return false;
  const { canonicalTitle, headerTitle } = remoteMetadata ?? {};
  const remoteTitles = [canonicalTitle, headerTitle, stored.lookedUpTitle];
  // With "game_v1" from the file and "Game" from the service, "My Game" is the user's, but "Game"
  // is not. Missing titles are undefined and match nothing.
  return title !== foundTitle && !remoteTitles.includes(title);
}
