/*
 * Turns whatever is stored as audio and video settings into a complete snapshot, and saves its
 * three sections one at a time. The test tables name an accepted kind of value for each member,
 * and `repairMembers` uses them to put defaults where a value fails. The normalizer then settles
 * what those tests let through: percentages are rounded and clamped, and device ids and labels are
 * made to agree. The service hands this normalizer to its base class, and the settings file runs
 * the same one on what it reads, so both ends follow one rule.
 */
import {
  type DesktopAudioVideoSettingsSnapshot,
  defaultDesktopAudioVideoSettingsSnapshot as defaults,
  desktopAspectRatios,
  desktopDisplayModes,
  desktopScalings,
  desktopVoiceModes,
  isDesktopCoreGraphicsProfile,
  isDesktopHardwareRenderFrameRateLimit,
  isDesktopShaderPresetId,
  isDesktopVideoPerformanceMode,
  systemDefaultDeviceId,
} from "@retrovane/shared/settings";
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

type AudioVideoSettings = DesktopAudioVideoSettingsSnapshot;

const audioTests: MemberTests<AudioVideoSettings["audio"]> = {
  emulatorVolume: isNumber,
  outputDeviceId: isText,
  outputDeviceLabel: isTextOrNull,
  startMuted: isBoolean,
};

/**
 * `MemberTests` demands an entry for each member, so `hardwareRenderFrameRateLimit` has a test
 * although the normalizer puts the default there in any case.
 */
const videoTests: MemberTests<AudioVideoSettings["video"]> = {
  aspectRatio: isOneOf(...desktopAspectRatios),
  displayMode: isOneOf(...desktopDisplayModes),
  coreGraphicsProfile: isDesktopCoreGraphicsProfile,
  scaling: isOneOf(...desktopScalings),
  hardwareRenderFrameRateLimit: isDesktopHardwareRenderFrameRateLimit,
  performanceMode: isDesktopVideoPerformanceMode,
  shaderPresetId: isDesktopShaderPresetId,
  showFrameRateCounter: isBoolean,
};

const voiceTests: MemberTests<AudioVideoSettings["voice"]> = {
  activationThreshold: isNumber,
  echoCancellationEnabled: isBoolean,
  enabledByDefault: isBoolean,
  inputDeviceId: isText,
  inputDeviceLabel: isTextOrNull,
  mode: isOneOf(...desktopVoiceModes),
  noiseSuppressionEnabled: isBoolean,
  outputDeviceId: isText,
  outputDeviceLabel: isTextOrNull,
  outputVolume: isNumber,
};

export class DesktopAudioVideoSettingsService extends StoredSettings<"audioVideoSettings"> {
  constructor(settingsFile: DesktopSettingsFile) {
    // The key picks this service's part of the settings record, and the normalizer decides what
    // that part may contain.
    super(settingsFile, "audioVideoSettings", normalizeAudioVideoSettings);
  }

  saveAudioSettings(audio: AudioVideoSettings["audio"]): Promise<AudioVideoSettings> {
    // The part goes in under its own name, without the other two, yet the promise gives the whole
    // audio and video snapshot.
    return this.saveSection({ audio });
  }

  saveVideoSettings(video: AudioVideoSettings["video"]): Promise<AudioVideoSettings> {
    return this.saveSection({ video });
  }

  saveVoiceSettings(voice: AudioVideoSettings["voice"]): Promise<AudioVideoSettings> {
    return this.saveSection({ voice });
  }
}

export function normalizeAudioVideoSettings(stored: unknown): AudioVideoSettings {
  // Anything but a plain object counts as empty, so null or an array ends up as the defaults in
  // all three sections.
  const settings = isRecord(stored) ? stored : {};
  const audio = repairMembers(settings.audio, audioTests, defaults.audio);
  const video = repairMembers(settings.video, videoTests, defaults.video);
  const output = normalizeDevice(audio.outputDeviceId, audio.outputDeviceLabel);
  // Members are named one by one because `repairMembers` also carries over stored members it has
  // no test for. Spreading its result here would keep those in the record.
  return {
    audio: {
      emulatorVolume: toPercent(audio.emulatorVolume, defaults.audio.emulatorVolume),
      outputDeviceId: output.id,
      outputDeviceLabel: output.label,
      startMuted: audio.startMuted,
    },
    video: {
      aspectRatio: video.aspectRatio,
      displayMode: video.displayMode,
      coreGraphicsProfile: video.coreGraphicsProfile,
      scaling: video.scaling,
      // Another limit applies to the running game only and is never kept.
      hardwareRenderFrameRateLimit: defaults.video.hardwareRenderFrameRateLimit,
      performanceMode: video.performanceMode,
      shaderPresetId: video.shaderPresetId,
      showFrameRateCounter: video.showFrameRateCounter,
    },
    voice: normalizeVoiceSettings(settings.voice),
  };
}

function normalizeVoiceSettings(stored: unknown): AudioVideoSettings["voice"] {
  // A missing voice section arrives as undefined, for which `repairMembers` gives a copy of the
  // defaults.
  const voice = repairMembers(stored, voiceTests, defaults.voice);
  const input = normalizeDevice(voice.inputDeviceId, voice.inputDeviceLabel);
  const output = normalizeDevice(voice.outputDeviceId, voice.outputDeviceLabel);
  return {
    activationThreshold: toPercent(voice.activationThreshold, defaults.voice.activationThreshold),
    echoCancellationEnabled: voice.echoCancellationEnabled,
    enabledByDefault: voice.enabledByDefault,
    inputDeviceId: input.id,
    inputDeviceLabel: input.label,
    mode: voice.mode,
    noiseSuppressionEnabled: voice.noiseSuppressionEnabled,
    outputDeviceId: output.id,
    outputDeviceLabel: output.label,
    outputVolume: toPercent(voice.outputVolume, defaults.voice.outputVolume),
  };
}

function toPercent(value: number, fallback: number): number {
  // `isNumber` accepts NaN and the infinities, so they are caught here and become the fallback.
  // Finite values are rounded and then held within 0 to 100: 62.5 gives 63, 150 gives 100 and -3
  // gives 0.
  return Number.isFinite(value) ? Math.min(100, Math.max(0, Math.round(value))) : fallback;
}

function normalizeDevice(id: string, label: string | null): { id: string; label: string | null } {
  // The system default is whichever device is current, so a label stored beside it would name a
  // particular one wrongly and is dropped. Other ids keep their label, even when it is null.
  return id === "" || id === systemDefaultDeviceId
    ? { id: systemDefaultDeviceId, label: null }
    : { id, label };
}
