/*
 * Declares the user's general settings, their defaults and the rule for saving when a game ends.
 * The choices come from the lists in setting-choices.ts, so a value added there is accepted here
 * at once. The defaults fill the settings record that a new installation starts from.
 */
import { type DesktopGameSpeed, defaultDesktopGameSpeed } from "./game-speed.ts";
import type {
  DesktopClipQuality,
  DesktopClipReplayLengthSeconds,
  desktopArtworkSources,
  desktopAutosaveTimings,
  desktopResumeBehaviors,
} from "./setting-choices.ts";

/**
 * Only the bound is declared here; nothing in this file holds an interval to it.
 */
export const shortestAutosaveIntervalSeconds = 15;

export interface DesktopAppSettingsSnapshot {
  clips: {
    outputFormat: "mp4";
    quality: DesktopClipQuality;
    replayBufferEnabled: boolean;
    replayLengthSeconds: DesktopClipReplayLengthSeconds;
  };
  gameplay: {
    /** Off: a game starts with all its saved cheats switched off. */
    appliedCheatsStartEnabled: boolean;
    autosaveEnabled: boolean;
    /** At least `shortestAutosaveIntervalSeconds`. */
    autosaveIntervalSeconds: number;
    /**
     * Counts only while autosaveEnabled is on, as shouldAutosaveOnExit shows.
     */
    autosaveTiming: (typeof desktopAutosaveTimings)[number];
    defaultGameSpeed: DesktopGameSpeed;
    resumeBehavior: (typeof desktopResumeBehaviors)[number];
    resumeFromAutosave: boolean;
  };
  library: {
    artworkSource: (typeof desktopArtworkSources)[number];
    autoFetchMetadata: boolean;
    deleteSourceFilesAfterImport: boolean;
    duplicateDetectionEnabled: boolean;
    zipArchivesEnabled: boolean;
  };
  netplay: {
    enabled: boolean;
    /**
     * Null by default, so readers must cope with a player who has no tag.
     */
    gamerTag: string | null;
    /** Without effect: the relay chooses what fits the players' lines. */
    inputDelayFrames: number;
    relayBaseUrl: string;
  };
  services: {
    artworkEnabled: boolean;
    cheatsEnabled: boolean;
    metadataEnabled: boolean;
  };
}

/**
 * Default records refer to this very object instead of a copy, so changing a field in place would
 * change the defaults for every later record as well.
 */
export const defaultDesktopAppSettingsSnapshot: DesktopAppSettingsSnapshot = {
  clips: {
    outputFormat: "mp4",
    quality: "standard",
    replayBufferEnabled: false,
    replayLengthSeconds: 30,
  },
  gameplay: {
    appliedCheatsStartEnabled: true,
    autosaveEnabled: true,
    autosaveIntervalSeconds: 60,
    autosaveTiming: "exitAndInterval",
    defaultGameSpeed: defaultDesktopGameSpeed,
    resumeBehavior: "askFirst",
    resumeFromAutosave: true,
  },
  library: {
    artworkSource: "retrovane-cloud",
    autoFetchMetadata: true,
    deleteSourceFilesAfterImport: false,
    duplicateDetectionEnabled: true,
    zipArchivesEnabled: true,
  },
  netplay: {
    enabled: true,
    gamerTag: null,
    inputDelayFrames: 3,
    relayBaseUrl: "https://netplay.retrovane.example",
  },
  services: { artworkEnabled: true, cheatsEnabled: true, metadataEnabled: true },
};

export function shouldAutosaveOnExit({
  autosaveEnabled,
  autosaveTiming,
}: DesktopAppSettingsSnapshot["gameplay"]): boolean {
  // Both "exitOnly" and "exitAndInterval" pass, and so would any timing added later.
  return autosaveEnabled && autosaveTiming !== "intervalOnly";
}
