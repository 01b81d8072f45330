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
