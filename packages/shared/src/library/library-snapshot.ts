import type { LibraryGame } from "./library-game.ts";

export interface DesktopLibraryImportedSource {
  gameCount: number;
  path: string;
}

export interface DesktopLibraryWatchFolder {
  gameCount: number;
  path: string;
}

/** The library as a whole; replaced, never edited in place. */
export interface DesktopLibrarySnapshot {
  featuredGameId: string | null;
  importedSources: DesktopLibraryImportedSource[];
  libraryGames: LibraryGame[];
  watchFolders: DesktopLibraryWatchFolder[];
}

/** The library once files were added to it. */
export interface DesktopLibraryImport extends DesktopLibrarySnapshot {
  /** The user was asked for files and has chosen none. */
  isCancelled?: boolean;
}
