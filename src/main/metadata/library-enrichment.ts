/*
 * Feeds the resolution queue with games it hasn't passed on yet, and serves the user's wish for a
 * refresh. After the start, a change of the library leads to a new snapshot, and the games whose
 * ids weren't in the one before go to the queue. A refresh goes through the same queue, while the
 * lookup of a single game goes straight to the client and its result back to the caller.
 */
import type {
  LibraryMetadataProgressSnapshot,
  MetadataResolutionResult,
} from "@retrovane/shared/library";
import type { DesktopLibrarySnapshotService } from "../library/snapshot/library-snapshot-service.ts";
import type { DesktopAppSettingsService } from "../settings/app-settings.ts";
import { importsRemoteArtwork } from "./artwork-options.ts";
import type { DesktopRemoteLibraryMetadataClient } from "./metadata-client.ts";
import type { DesktopLibraryMetadataResolutionQueue } from "./resolution-queue.ts";

/** Has every game looked up that the library gets, and those that the user asks for. */
export class DesktopLibraryEnrichmentService {
  /**
   * Holds the ids of the latest snapshot alone, so a game that left the library and comes back
   * counts as new.
   */
  private knownIds: ReadonlySet<string> = new Set();
  private look: Promise<void> | undefined;
  private isOutdated = false;

  constructor(
    private readonly library: DesktopLibrarySnapshotService,
    private readonly queue: DesktopLibraryMetadataResolutionQueue,
    private readonly client: DesktopRemoteLibraryMetadataClient,
    private readonly appSettings: Pick<DesktopAppSettingsService, "getSettings">,
  ) {}

  start(): void {
    // Subscribing comes first, so a change during the first look is noticed.
    this.library.subscribeToChanges(() => this.lookForNewGames());
    this.lookForNewGames();
  }

  subscribeToProgress(listener: (progress: LibraryMetadataProgressSnapshot) => void): () => void {
    return this.queue.subscribeToProgress(listener);
  }

  getProgressSnapshot(): LibraryMetadataProgressSnapshot {
    return this.queue.getProgressSnapshot();
  }

  async refreshMissingLibraryGameMetadata(): Promise<LibraryMetadataProgressSnapshot> {
    const { library, services } = await this.appSettings.getSettings();
    if (!library.autoFetchMetadata || !services.metadataEnabled) throw createDisabledError();
    // Takes the whole snapshot, known games included, unlike the look for new ones.
    this.queue.enqueueSnapshotCandidates(await this.library.getSnapshot(), { forceRefresh: true });
    return this.queue.getProgressSnapshot();
  }

  /** For the game's settings, which store the answer themselves. */
  async resolveLibraryGameMetadata({
    forceRefresh = false,
    libraryGameId,
  }: {
    forceRefresh?: boolean;
    libraryGameId: string;
  }): Promise<MetadataResolutionResult> {
    const settings = await this.appSettings.getSettings();
    // Automatic fetching isn't asked about here: a single game can be looked up while it is off.
    if (!settings.services.metadataEnabled) throw createDisabledError();
    const { libraryGames } = await this.library.getSnapshot();
    const game = libraryGames.find(({ id }) => id === libraryGameId);
    if (!game) throw new Error(`Library game not found: ${libraryGameId}`);
    return this.client.resolveLibraryGameMetadata(game, forceRefresh, {
      importRemoteArtwork: importsRemoteArtwork(settings),
    });
  }

  private lookForNewGames(): void {
    // Set even while a look is running, which then goes round once more instead of a second one
    // starting beside it.
    this.isOutdated = true;
    this.look ??= this.lookUntilCurrent()
      .catch((error) => console.warn("[metadata] library not read", error))
      .finally(() => {
        this.look = undefined;
      });
  }

  private async lookUntilCurrent(): Promise<void> {
    while (this.isOutdated) {
      // Cleared before the read: a change that arrives during it sets the flag again, and would be
      // lost if this came afterwards.
      this.isOutdated = false;
      const snapshot = await this.library.getSnapshot();
      const libraryGames = snapshot.libraryGames.filter(({ id }) => !this.knownIds.has(id));
      this.knownIds = new Set(snapshot.libraryGames.map(({ id }) => id));
      this.queue.enqueueSnapshotCandidates({ ...snapshot, libraryGames });
    }
  }
}

function createDisabledError(): Error {
  return new Error("Metadata lookups are disabled in Settings.");
}
