/*
 * Looks a game up in the library, checks that it can be played together, and describes it by hash,
 * size, core and system. The checks come before the content is located and hashed, so an
 * unsuitable game is refused before its files are read. Each refusal is an error with a message in
 * plain words.
 */
import { normalizeFileExtension } from "@retrovane/node-kit/file-extension";
import {
  type DesktopNetplayCreateLobbyRequest,
  type LobbyGameCandidate,
  resolveCreateNetplayModeSupport,
} from "@retrovane/shared/netplay";
import type { PlatformDescriptor } from "@retrovane/shared/platform";
import type { DesktopLibrarySnapshotService } from "../library/snapshot/library-snapshot-service.ts";
import type { DesktopNetplayFileHasher } from "../netplay/file-hasher.ts";
import { findGameContent, hashGameContent } from "../netplay/game-content.ts";

/** Turns a game of the library into one that a lobby can be asked to play. */
export class DesktopNetplayLobbyGameCandidateBuilder {
  constructor(
    private readonly library: Pick<DesktopLibrarySnapshotService, "listKnownGames">,
    private readonly hasher: DesktopNetplayFileHasher,
    private readonly platforms: readonly PlatformDescriptor[],
  ) {}

  async buildForLibraryGame(
    libraryGameId: string,
    startStateLabel?: string | null,
  ): Promise<LobbyGameCandidate> {
    // Read anew for each request, since the game may have left the library after it was chosen.
    const games = await this.library.listKnownGames();
    const game = games.find(({ id }) => id === libraryGameId);
    if (!game) throw new Error("The selected game is no longer in the library.");
    // A game without a disc set counts as one disc.
    if ((game.discSet?.discCount ?? 1) > 1) {
      throw new Error("Multiplayer lobbies do not support multi-disc games yet.");
    }
    // Also lets the lines below read filePath, which they need for the extension and for the
    // lending check.
    if (game.source.kind !== "file") {
      throw new Error("Multiplayer lobbies need a managed local ROM file.");
    }
    const { systemId, title } = game;
    const platform = this.platforms.find(({ id }) => id === systemId);
    if (!platform) throw new Error("This game's system is not available for multiplayer.");
    const coreId = platform.defaultCoreId;
    // The core is the platform's default one, and support is judged for this pair of core and
    // system.
    if (!resolveCreateNetplayModeSupport({ coreId, platformId: systemId }).supported) {
      throw new Error("Multiplayer is not available for this system yet.");
    }
    const content = await findGameContent(game);
    const fileExtension = normalizeFileExtension(game.source.filePath);
    // Optional keys are left out, not set to undefined: spreading false adds nothing. isLendable
    // appears only when the content's first file is not the game's own file, and is then false.
    return {
      contentSha256: await hashGameContent(content, this.hasher),
      coreId,
      ...(fileExtension !== "" && { fileExtension }),
      ...(content.filePaths[0] !== game.source.filePath && { isLendable: false }),
      romSizeBytes: content.sizeBytes,
      systemId,
      title,
      ...(startStateLabel != null && { startStateLabel }),
    };
  }

  /** The game that a new lobby begins with, if any. */
  async resolveInitialGame({
    initialGame,
    initialLibraryGameId,
  }: DesktopNetplayCreateLobbyRequest): Promise<LobbyGameCandidate | undefined> {
    // A ready candidate wins over an id and is passed on unchecked; with neither, the lobby starts
    // without a game.
    if (initialGame || initialLibraryGameId == null) return initialGame;
    return this.buildForLibraryGame(initialLibraryGameId);
  }
}
