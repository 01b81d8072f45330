import type { LibraryGame } from "@retrovane/shared/library";
import type { LobbyGameCandidate } from "@retrovane/shared/netplay";
import type { DesktopLibrarySnapshotService } from "../library/snapshot/library-snapshot-service.ts";
import type { DesktopNetplayFileHasher } from "../netplay/file-hasher.ts";
import { findGameContent, hashGameContent } from "../netplay/game-content.ts";

/** Where this installation has a proposed game. */
export interface LocalRom {
  filePath: string;
  /** Null for a ROM that was lent. */
  libraryGameId: string | null;
}

/** Looks for proposed games in the library and among the ROMs that were lent in this lobby. */
export class DesktopNetplayLocalRomFinder {
  private readonly lentRomPaths = new Map<string, string>();

  constructor(
    private readonly library: Pick<DesktopLibrarySnapshotService, "listKnownGames">,
    private readonly hasher: DesktopNetplayFileHasher,
  ) {}

  async find(game: LobbyGameCandidate): Promise<LocalRom | null> {
    return (await this.findInLibrary(game)) ?? (await this.findLentRom(game));
  }

  async findInLibrary(game: LobbyGameCandidate): Promise<LocalRom | null> {
    for (const libraryGame of await this.library.listKnownGames()) {
      const { id, source, systemId } = libraryGame;
      if (systemId !== game.systemId || source.kind !== "file") continue;
      // A file that can't be read is no match.
      if (await this.isSameGame(libraryGame, game).catch(() => false)) {
        return { filePath: source.filePath, libraryGameId: id };
      }
    }
    return null;
  }

  addLentRom(sha256: string, filePath: string): void {
    this.lentRomPaths.set(sha256, filePath);
  }

  forgetLentRoms(): void {
    this.lentRomPaths.clear();
  }

  private async findLentRom({ contentSha256 }: LobbyGameCandidate): Promise<LocalRom | null> {
    const filePath = contentSha256 && this.lentRomPaths.get(contentSha256);
    if (!filePath) return null;
    const sha256 = await this.hasher.hashFile(filePath).catch(() => null);
    return sha256 === contentSha256 ? { filePath, libraryGameId: null } : null;
  }

  /** Reads only files of the right size: others would take minutes for nothing. */
  private async isSameGame(
    libraryGame: LibraryGame,
    { contentSha256, romSizeBytes }: LobbyGameCandidate,
  ): Promise<boolean> {
    if (!contentSha256) return false;
    const content = await findGameContent(libraryGame);
    if (romSizeBytes != null && romSizeBytes !== content.sizeBytes) return false;
    return (await hashGameContent(content, this.hasher)) === contentSha256;
  }
}
