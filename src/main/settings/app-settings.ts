/*
 * Turns whatever the settings file holds into complete application settings, and saves them
 * section by section. The tables of tests say which stored values are acceptable for each member;
 * normalizeAppSettings applies them along with the defaults, then adds the rules a single test
 * can't express, such as rounding and a lower limit. The service hands that function to
 * StoredSettings, which it extends, and its save methods each pass on one section.
 */
import { normalizeOptionalDesktopGamerTag } from "@retrovane/shared/netplay";
import {
  type DesktopAppSettingsSnapshot,
  defaultDesktopAppSettingsSnapshot as defaults,
  desktopArtworkSources,
  desktopAutosaveTimings,
  desktopClipQualities,
  desktopClipReplayLengthSeconds,
  desktopResumeBehaviors,
  isDesktopGameSpeed,
  normalizeDesktopGameSpeed,
  shortestAutosaveIntervalSeconds,
} from "@retrovane/shared/settings";
import { normalizeServiceBaseUrl } from "../backend/service-configuration.ts";
import {
  isBoolean,
  isNumber,
  isOneOf,
  isRecord,
  isText,
  isTextOrNull,
  type MemberTests,
  repairMembers,
} from "./members.ts";
import type { DesktopSettingsFile } from "./settings-file.ts";
import { StoredSettings } from "./stored-settings.ts";

type AppSettings = DesktopAppSettingsSnapshot;

const clipTests: MemberTests<AppSettings["clips"]> = {
  outputFormat: isOneOf("mp4"),
  quality: isOneOf(...desktopClipQualities),
  replayBufferEnabled: isBoolean,
  replayLengthSeconds: isOneOf(...desktopClipReplayLengthSeconds),
};

/**
 * The interval is only tested for being a number here; its range is seen to in
 * normalizeAppSettings.
 */
const gameplayTests: MemberTests<AppSettings["gameplay"]> = {
  appliedCheatsStartEnabled: isBoolean,
  autosaveEnabled: isBoolean,
  autosaveIntervalSeconds: isNumber,
  autosaveTiming: isOneOf(...desktopAutosaveTimings),
  defaultGameSpeed: isDesktopGameSpeed,
  resumeBehavior: isOneOf(...desktopResumeBehaviors),
  resumeFromAutosave: isBoolean,
};

const libraryTests: MemberTests<AppSettings["library"]> = {
  artworkSource: isOneOf(...desktopArtworkSources),
  autoFetchMetadata: isBoolean,
  deleteSourceFilesAfterImport: isBoolean,
  duplicateDetectionEnabled: isBoolean,
  zipArchivesEnabled: isBoolean,
};

/**
 * All members are tested, but of the result only the gamer tag is used.
 */
const netplayTests: MemberTests<AppSettings["netplay"]> = {
  enabled: isBoolean,
  gamerTag: isTextOrNull,
  inputDelayFrames: isNumber,
  relayBaseUrl: isText,
};

const serviceTests: MemberTests<AppSettings["services"]> = {
  artworkEnabled: isBoolean,
  cheatsEnabled: isBoolean,
  metadataEnabled: isBoolean,
};

export class DesktopAppSettingsService extends StoredSettings<"appSettings"> {
  constructor(settingsFile: DesktopSettingsFile) {
    super(settingsFile, "appSettings", normalizeAppSettings);
  }

  saveClipSettings(clips: AppSettings["clips"]): Promise<AppSettings> {
    return this.saveSection({ clips });
  }

  saveGameplaySettings(gameplay: AppSettings["gameplay"]): Promise<AppSettings> {
    return this.saveSection({ gameplay });
  }

  saveLibrarySettings(library: AppSettings["library"]): Promise<AppSettings> {
    return this.saveSection({ library });
  }

  saveNetplaySettings(netplay: AppSettings["netplay"]): Promise<AppSettings> {
    return this.saveSection({ netplay });
  }

  saveServiceSettings(services: AppSettings["services"]): Promise<AppSettings> {
    return this.saveSection({ services });
  }
}

/** Of the netplay section only the gamer tag is the user's to set, and the relay the environment's. */
export function normalizeAppSettings(stored: unknown): AppSettings {
  // Anything but a record, null included, is taken as an empty one, so that reading the sections
  // below can't throw.
  const settings = isRecord(stored) ? stored : {};
  // Taken before the repair, so normalizeDesktopGameSpeed sees the value as it was stored and not
  // what the repair made of it.
  const defaultGameSpeed = isRecord(settings.gameplay) ? settings.gameplay.defaultGameSpeed : null;
  const gameplay = repairMembers(settings.gameplay, gameplayTests, defaults.gameplay);
  const netplay = repairMembers(settings.netplay, netplayTests, defaults.netplay);
  // NaN and infinity count as numbers in JavaScript and would survive both the rounding and
  // Math.max, so they give way to the default here. 45.4 becomes 45, and the result is then raised
  // to the shortest interval if it is below that.
  const interval = Number.isFinite(gameplay.autosaveIntervalSeconds)
    ? Math.round(gameplay.autosaveIntervalSeconds)
    : defaults.gameplay.autosaveIntervalSeconds;
  // The order within the sections matters: what follows a spread replaces the member it brought
  // in. So the corrected interval and speed win over the repaired ones, and the relay and gamer
  // tag over the defaults.
  return {
    clips: repairMembers(settings.clips, clipTests, defaults.clips),
    gameplay: {
      ...gameplay,
      autosaveIntervalSeconds: Math.max(shortestAutosaveIntervalSeconds, interval),
      defaultGameSpeed: normalizeDesktopGameSpeed(defaultGameSpeed),
    },
    library: repairMembers(settings.library, libraryTests, defaults.library),
    netplay: {
      ...defaults.netplay,
      relayBaseUrl:
        normalizeServiceBaseUrl(process.env.RETROVANE_NETPLAY_RELAY_BASE_URL) ??
        defaults.netplay.relayBaseUrl,
      gamerTag: normalizeOptionalDesktopGamerTag(netplay.gamerTag)?.gamerTag ?? null,
    },
    services: repairMembers(settings.services, serviceTests, defaults.services),
  };
}
