/*
 * Turns the stored voice percentages into the fractions used here: a threshold of 45 becomes 0.45,
 * and a volume above 100 is cut to 1. The other members pass unchanged.
 */
import type { DesktopAudioVideoSettingsSnapshot } from "@retrovane/shared/settings";
import { toUnitRange } from "./unit-range.ts";

export type StoredVoiceSettings = DesktopAudioVideoSettingsSnapshot["voice"];

/** The stored settings, with fractions in place of percentages. */
export type VoiceSettings = Omit<StoredVoiceSettings, "activationThreshold"> & {
  threshold: number;
};

export function mapDesktopVoiceSettings(stored: StoredVoiceSettings): VoiceSettings {
  const { activationThreshold, outputVolume, ...same } = stored;
  return {
    ...same,
    outputVolume: toUnitRange(outputVolume / 100),
    threshold: toUnitRange(activationThreshold / 100),
  };
}
