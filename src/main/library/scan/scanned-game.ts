import { defaultLibraryGameLaunchPreferences, type LibraryGame } from "@retrovane/shared/library";
import type { PlatformId } from "@retrovane/shared/platform";
import { createLastPlayedLabel } from "../play-metrics/last-played-label.ts";
import { neverPlayed } from "../play-metrics/play-metrics-file.ts";
import type { FoundGame } from "./source-findings.ts";

const defaultAccentColor = "#9b5cff";

const accentColorByPlatformId: Partial<Record<PlatformId, string>> = {
  "3ds": "#ff4f72",
  dreamcast: "#ff6f4d",
  gamecube: "#6f5cff",
  gb: "#78c850",
  gba: "#9b5cff",
  gbc: "#52d4ff",
  genesis: "#52d4ff",
  gg: "#2fd07f",
  n64: "#ffc44d",
  nes: "#ff5fa2",
  ps1: "#d9d8cf",
  psp: "#49d6ff",
  saturn: "#f6c34d",
  sms: "#ff335f",
  snes: "#ff8d4d",
  wii: "#5fc8ff",
};

/** A game as the scan alone knows it. */
export function createScannedLibraryGame(found: FoundGame): LibraryGame {
  return {
    accentColor: accentColorByPlatformId[found.systemId] ?? defaultAccentColor,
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
