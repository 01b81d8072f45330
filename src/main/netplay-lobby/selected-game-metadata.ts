/*
 * Finds a title, cover, description and genres for the lobby's selected game while no local
 * library game matches it. Snapshots go to follow, which makes a key of proposal, system and title
 * and starts a lookup only when that key is new. The key also guards the way back: an answer
 * reaches the callback only while its key is still the current one. The metadata client takes
 * library games, so the lobby's candidate is first wrapped in a made-up entry.
 */
import { defaultLibraryGameLaunchPreferences, type LibraryGame } from "@retrovane/shared/library";
import type {
  DesktopNetplayLobbySelectedGameMetadata,
  DesktopNetplayLobbyStateSnapshot,
  LobbyGameCandidate,
} from "@retrovane/shared/netplay";
import { importsRemoteArtwork } from "../metadata/artwork-options.ts";
import type { DesktopRemoteLibraryMetadataClient } from "../metadata/metadata-client.ts";
import type { DesktopAppSettingsService } from "../settings/app-settings.ts";

export interface MetadataSources {
  appSettings: Pick<DesktopAppSettingsService, "getSettings">;
  metadataClient: Pick<DesktopRemoteLibraryMetadataClient, "resolveLibraryGameMetadata">;
}

/** Looks up a selected game that isn't in the library, once for each proposal. */
export class LobbySelectedGameMetadata {
  /**
   * Key of the lookup last begun. It stays after the answer has come, and is null while no game
   * needs a lookup.
   */
  private requestKey: string | null = null;

  constructor(
    private readonly sources: MetadataSources,
    private readonly onFound: (metadata: DesktopNetplayLobbySelectedGameMetadata | null) => void,
  ) {}

  /** For another lobby, which shows the game anew. */
  reset(): void {
    this.requestKey = null;
  }

  follow({ lobby, selectedLocalLibraryGameId }: DesktopNetplayLobbyStateSnapshot): void {
    const selected = lobby?.selectedGame;
    if (!selected || selectedLocalLibraryGameId !== null) {
      // Clearing the key also silences a lookup under way, and lets the same proposal be looked up
      // again if the local copy goes away.
      this.requestKey = null;
      return;
    }
    const { game, proposalId } = selected;
    const key = [proposalId, game.systemId, game.title].join(":");
    if (key === this.requestKey) return;
    // Set before the lookup starts, so that snapshots arriving meanwhile don't start a second one.
    // It stays set after a failure too, so the next snapshot doesn't try again.
    this.requestKey = key;
    this.lookUp(game).then(
      (metadata) => {
        if (key === this.requestKey) this.onFound(metadata);
      },
      () => {}, // the lobby shows the title alone
    );
  }

  private async lookUp(
    game: LobbyGameCandidate,
  ): Promise<DesktopNetplayLobbySelectedGameMetadata | null> {
    const settings = await this.sources.appSettings.getSettings();
    if (!settings.services.metadataEnabled) return null;
    const { metadata, metadataUpdate } =
      await this.sources.metadataClient.resolveLibraryGameMetadata(
        createAdHocLobbyLibraryGame(game),
        false,
        { importRemoteArtwork: importsRemoteArtwork(settings) },
      );
    const { systemId, title } = game;
    // An update wins as a whole. Without one, each field falls back by itself, the title last of
    // all to the one the lobby gave.
    if (metadataUpdate) {
      const { coverAssetUrl, description, genreTags } = metadataUpdate;
      return { coverAssetUrl, description, genreTags, systemId, title: metadataUpdate.title };
    }
    return {
      coverAssetUrl: metadata?.remoteCoverUrl ?? null,
      description: metadata?.about ?? "",
      genreTags: metadata?.genres ?? [],
      systemId,
      title: metadata?.canonicalTitle ?? metadata?.headerTitle ?? title,
    };
  }
}

/** Only for the question to the metadata service; it is stored nowhere. */
export function createAdHocLobbyLibraryGame({ systemId, title }: LobbyGameCandidate): LibraryGame {
  // For system "snes" and title "Game: Part 2!" this gives "lobby-snes-game-part-2": each run of
  // other characters becomes one hyphen, and the one left at the end is cut off.
  const id = `lobby-${systemId}-${title}`
    .slice(0, 200)
    .toLowerCase()
    .replace(/[^a-z0-9._-]+/g, "-")
    .replace(/^-+|-+$/g, "")
    .slice(0, 96);
  return {
    accentColor: "#8c6cff",
    coverAssetUrl: null,
    description: "",
    discSet: null,
    fileName: title,
    genreTags: [],
    id: id || "lobby-game",
    lastPlayedLabel: "Never",
    launchPreferences: defaultLibraryGameLaunchPreferences,
    playMetrics: { lastPlayedAt: null, playCount: 0, secondsPlayed: 0 },
    remoteMetadata: null,
    remoteMetadataCache: null,
    source: { archivePath: "", entryPath: title, kind: "zipEntry" },
    systemId,
    title,
  };
}
