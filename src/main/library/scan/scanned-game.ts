/*
 * Fills in a complete library game from scan findings alone. What a scan can't know gets a neutral
 * value: null, no tags, default preferences, never played.
 */
import { defaultLibraryGameLaunchPreferences, type LibraryGame } from "@retrovane/shared/library";
import { platformTraits } from "@retrovane/shared/platform";
import { createLastPlayedLabel } from "../play-metrics/last-played-label.ts";
import { neverPlayed } from "../play-metrics/play-metrics-file.ts";
import type { FoundGame } from "./source-findings.ts";

/** A game as the scan alone knows it. */
export function createScannedLibraryGame(found: FoundGame): LibraryGame {
  // The default preferences and neverPlayed are the same objects for every game, so changing them
  // in place would change all games.
  return {
    accentColor: platformTraits[found.systemId].accentColor,
    coverAssetUrl: null,
    description: found.description,
    discSet: null,
    fileName: found.fileName,
    genreTags: [],
    id: found.gameId,
    lastPlayedLabel: createLastPlayedLabel(neverPlayed),
    launchPreferences: defaultLibraryGameLaunchPreferences,
    playMetrics: neverPlayed,
    remoteMetadata: null,
    remoteMetadataCache: null,
    source: { kind: "file", filePath: found.managedFilePath },
    systemId: found.systemId,
    title: found.title,
  };
}
