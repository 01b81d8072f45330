/*
 * Makes library games with neutral values, and a library that lists the given ones, so that a test
 * names just the members it depends on.
 */
import { defaultLibraryGameLaunchPreferences, type LibraryGame } from "@retrovane/shared/library";

/** A game of the library, as far as netplay looks at it. */
export function createTestGame(filePath: string, changes: Partial<LibraryGame> = {}): LibraryGame {
  // The id is the path, so games at different paths differ without further effort. The changes are
  // spread last and can replace any member, the id included.
  return {
    accentColor: "#000000",
    coverAssetUrl: null,
    description: "",
    discSet: null,
    fileName: "game",
    genreTags: [],
    id: filePath,
    lastPlayedLabel: "Never",
    launchPreferences: defaultLibraryGameLaunchPreferences,
    playMetrics: { lastPlayedAt: null, playCount: 0, secondsPlayed: 0 },
    remoteMetadata: null,
    remoteMetadataCache: null,
    source: { filePath, kind: "file" },
    systemId: "snes",
    title: "Game",
    ...changes,
  };
}

export function createTestLibrary(...libraryGames: LibraryGame[]) {
  return { listKnownGames: async () => libraryGames };
}
