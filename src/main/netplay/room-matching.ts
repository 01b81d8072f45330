/*
 * Settles which library game a netplay session plays. A host's game is looked up by id, a guest's
 * chosen game is also checked against the room's system and ROM hash, and a ROM lent for the
 * session gets a record built for it once its hash agrees. Both lookups share one helper, which
 * reads the game list afresh on each call and throws the caller's message when the id is gone.
 * Nothing is remembered between calls.
 */
import {
  borrowedGameIdStart,
  defaultLibraryGameLaunchPreferences,
  type LibraryGame,
} from "@retrovane/shared/library";
import type { NetplayRoom } from "@retrovane/shared/netplay";
import type { PlatformId } from "@retrovane/shared/platform";
import type { DesktopLibrarySnapshotService } from "../library/snapshot/library-snapshot-service.ts";
import type { DesktopNetplayFileHasher } from "./file-hasher.ts";
import { findGameContent, hashGameContent } from "./game-content.ts";

type Library = Pick<DesktopLibrarySnapshotService, "listKnownGames">;

/** Finds the game that a host plays. */
export class DesktopNetplayLibraryGameResolver {
  constructor(private readonly library: Library) {}

  requireLibraryGame(libraryGameId: string): Promise<LibraryGame> {
    return requireGame(this.library, libraryGameId, "The active game is no longer in the library.");
  }
}

/** Makes sure that a guest's game is that of the room. */
export class DesktopNetplayRoomMatcher {
  constructor(
    private readonly library: Library,
    private readonly hasher: DesktopNetplayFileHasher,
  ) {}

  async requireMatchingLibraryGame(
    libraryGameId: string,
    expectedRomSha256: string,
    expectedSystemId: PlatformId,
  ): Promise<LibraryGame> {
    const message = "The selected game is no longer in the library.";
    const game = await requireGame(this.library, libraryGameId, message);
    if (game.source.kind !== "file") {
      throw new Error("Netplay requires a managed local ROM file.");
    }
    // Comes before the hashing below, so a game of another system is refused without that work.
    if (game.systemId !== expectedSystemId) {
      throw new Error("The selected game is for a different system.");
    }
    // The hashes are compared as plain strings, so both sides have to write them in the same form,
    // letter case included.
    if ((await hashGameContent(await findGameContent(game), this.hasher)) !== expectedRomSha256) {
      throw new Error("The selected ROM does not match the invite hash.");
    }
    return game;
  }

  /** For a ROM that was lent for the session. The game never joins the library. */
  async createTemporaryLibraryGame({
    filePath,
    room: { inviteCode, session },
  }: {
    filePath: string;
    room: NetplayRoom;
  }): Promise<LibraryGame> {
    const { romSha256, systemId, title } = session.game;
    // The lent file is hashed as it is, without the content lookup that library games go through.
    const sha256 = await this.hasher.hashFile(filePath);
    if (sha256 !== romSha256) {
      throw new Error("The temporary ROM does not match the invite hash.");
    }
    // The id joins the invite code to the first 12 characters of the hash: code "ABCD" with a hash
    // that starts 0123456789abcdef ends in "ABCD-0123456789ab". The same ROM in the same room
    // therefore gets the same id again.
    return {
      accentColor: "#7c3aed",
      coverAssetUrl: null,
      description: "",
      discSet: null,
      fileName: `${title}.rom`,
      genreTags: [],
      id: `${borrowedGameIdStart}${inviteCode}-${sha256.slice(0, 12)}`,
      lastPlayedLabel: "Temporary multiplayer session",
      launchPreferences: defaultLibraryGameLaunchPreferences,
      playMetrics: { lastPlayedAt: null, playCount: 0, secondsPlayed: 0 },
      remoteMetadata: null,
      remoteMetadataCache: null,
      source: { filePath, kind: "file" },
      systemId,
      title,
    };
  }
}

async function requireGame(library: Library, id: string, message: string): Promise<LibraryGame> {
  const games = await library.listKnownGames();
  const game = games.find((candidate) => candidate.id === id);
  if (!game) throw new Error(message);
  return game;
}
