import type { PlatformId } from "@retrovane/shared/platform";

export interface ManagedRom {
  gameId: string;
  managedFilePath: string;
  /** The console found when the game was copied, where the copy alone can't tell it. */
  keptSystemId?: PlatformId;
}

export interface ManagedRomImportResult extends ManagedRom {
  /** Every file, of the source and of the copy, that this answer rests on. */
  filePaths: string[];
}

/** A game that isn't brought in, since the user has deleted it. */
export interface DeletedRom {
  deletedGameId: string;
}
