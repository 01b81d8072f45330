import type { PlatformId } from "@retrovane/shared/platform";

/** A game as the library holds it. */
export interface ManagedRom {
  gameId: string;
  contentKey: string;
  managedFilePath: string;
  /** The console found when the game was copied, where the copy alone can't tell it. */
  keptSystemId?: PlatformId;
  /** Games that turned out to be parts of this one. */
  outgrownGameIds: string[];
}

/** A game that isn't brought in, since the user has deleted it. */
export interface DeletedRom {
  deletedGameId: string;
}

/** What a scan knows about games by their ids. */
export interface LibraryGameIds {
  /** A game on this list is not brought in again. The user may delete others meanwhile. */
  deletedLibraryGameIds: Set<string>;
  /** Games that the user has played or edited. */
  knownLibraryGameIds: ReadonlySet<string>;
}
