import type { LibraryGame } from "@retrovane/shared/library";

/** A Game Boy game that was just added; its title is also its id. */
export function createLibraryGame(title: string, changes: Partial<LibraryGame> = {}): LibraryGame {
  return {
    accentColor: "#9b5cff",
    coverAssetUrl: null,
    description: "",
    discSet: null,
    fileName: `${title}.gb`,
    genreTags: [],
    id: title,
    lastPlayedLabel: "Not played on desktop yet",
    launchPreferences: { graphicsProfile: null },
    playMetrics: { lastPlayedAt: null, playCount: 0, secondsPlayed: 0 },
    remoteMetadata: null,
    remoteMetadataCache: null,
    source: { filePath: `/${title}.gb`, kind: "file" },
    systemId: "gb",
    title,
    ...changes,
  };
}
