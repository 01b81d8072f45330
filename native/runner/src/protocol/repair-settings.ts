/*
 * Replaces settings that a game can't be launched with by usable ones, working on copies so that
 * the caller's objects stay as they were. Volume and playback speed have fixed ranges, while clip
 * quality and replay length fall back to the app's defaults.
 */
import type { ClipRecordingSettings, RunnerLoadRomPayload } from "@retrovane/shared/emulation";
import {
  defaultDesktopAppSettingsSnapshot,
  defaultDesktopAudioVideoSettingsSnapshot,
  desktopClipQualities,
} from "@retrovane/shared/settings";

type AudioSettings = RunnerLoadRomPayload["audioSettings"];

/** No game fails for a setting: one that can't be played with gives way. */
export function repairLaunch(launch: RunnerLoadRomPayload): RunnerLoadRomPayload {
  const { audioSettings, clipRecordingSettings, playbackSpeedRatio } = launch;
  return {
    ...launch,
    audioSettings: repairAudioSettings(audioSettings),
    clipRecordingSettings: repairClipSettings(clipRecordingSettings),
    playbackSpeedRatio: isPlayableSpeed(playbackSpeedRatio) ? playbackSpeedRatio : 1,
  };
}

export function repairAudioSettings(settings: AudioSettings): AudioSettings {
  const { emulatorVolume } = settings;
  // A volume of 130 becomes 100 and -5 becomes 0, but NaN, Infinity or a string takes the default.
  return {
    ...settings,
    emulatorVolume: Number.isFinite(emulatorVolume)
      ? Math.min(Math.max(emulatorVolume, 0), 100)
      : defaultDesktopAudioVideoSettingsSnapshot.audio.emulatorVolume,
  };
}

export function isPlayableSpeed(ratio: unknown): boolean {
  // Both limits are allowed; NaN fails the comparisons and so counts as unplayable.
  return typeof ratio === "number" && ratio >= 0.1 && ratio <= 10;
}

function repairClipSettings(settings: ClipRecordingSettings): ClipRecordingSettings {
  const { quality, replayLengthSeconds } = settings;
  const { clips } = defaultDesktopAppSettingsSnapshot;
  // A length of 0, below 0 or NaN gives way to the default; there is no upper limit.
  return {
    ...settings,
    quality: desktopClipQualities.includes(quality) ? quality : clips.quality,
    replayLengthSeconds: replayLengthSeconds > 0 ? replayLengthSeconds : clips.replayLengthSeconds,
  };
}
