import type { ManagedGame } from "../managed/managed-game.ts";
import type { LibraryGameIds } from "../managed/managed-rom-repository.ts";
import { FileStamps } from "./file-stamps.ts";

export interface ScanOptions {
  /** Ends the search for new games: the next one goes on with it. */
  signal?: AbortSignal;
  /** ZIP and 7z archives yield games. */
  zipArchivesEnabled?: boolean;
}

/** What holds for one look at games from its start to its end. */
export class ScanRun {
  readonly stamps = new FileStamps();
  /** Games that turned out to be parts of others. */
  readonly outgrownGameIds = new Set<string>();
  /** So many files of watch folders were new or had changed. */
  importedFiles = 0;

  constructor(
    readonly ids: LibraryGameIds,
    private readonly managedGames: ReadonlyMap<string, ManagedGame>,
    readonly options: ScanOptions = {},
  ) {}

  /** True as long as the game needs nothing from its source: deleted ones don't, either. */
  hasGame(gameId: string): boolean {
    const game = this.managedGames.get(gameId);
    const isThere = game?.isWhole === true && game.primaryFilePaths.length > 0;
    return isThere || this.ids.deletedLibraryGameIds.has(gameId);
  }
}
