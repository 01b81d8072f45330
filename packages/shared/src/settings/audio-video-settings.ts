/*
 * Declares the settings for game sound, picture and voice chat, with their defaults. Sound and
 * voice each name their own output device, so the two can play through different ones.
 */
import type {
  DesktopCoreGraphicsProfile,
  DesktopHardwareRenderFrameRateLimit,
  DesktopShaderPresetId,
  DesktopVideoPerformanceMode,
  desktopAspectRatios,
  desktopDisplayModes,
  desktopScalings,
  desktopVoiceModes,
} from "./setting-choices.ts";

/** Volumes and thresholds are percentages. A device's label is null when the system chooses it. */
export interface DesktopAudioVideoSettingsSnapshot {
  audio: {
    emulatorVolume: number;
    /**
     * Holds systemDefaultDeviceId when no particular device is chosen; the label is then null.
     */
    outputDeviceId: string;
    outputDeviceLabel: string | null;
    startMuted: boolean;
  };
  video: {
    aspectRatio: (typeof desktopAspectRatios)[number];
    /**
     * A wish, not the final word: limitCoreGraphicsProfileForPlatform may lower it for a console
     * or on macOS.
     */
    coreGraphicsProfile: DesktopCoreGraphicsProfile;
    displayMode: (typeof desktopDisplayModes)[number];
    hardwareRenderFrameRateLimit: DesktopHardwareRenderFrameRateLimit;
    performanceMode: DesktopVideoPerformanceMode;
    scaling: (typeof desktopScalings)[number];
    shaderPresetId: DesktopShaderPresetId;
    showFrameRateCounter: boolean;
  };
  voice: {
    /**
     * On another scale than the threshold in the voice controls, whose default is 0.2, while the
     * default here is 35.
     */
    activationThreshold: number;
    echoCancellationEnabled: boolean;
    enabledByDefault: boolean;
    inputDeviceId: string;
    inputDeviceLabel: string | null;
    mode: (typeof desktopVoiceModes)[number];
    noiseSuppressionEnabled: boolean;
    outputDeviceId: string;
    outputDeviceLabel: string | null;
    outputVolume: number;
  };
}

/** The device id that leaves the choice to the operating system. */
export const systemDefaultDeviceId = "systemDefault";

/**
 * Shared by reference between default records, so it must be copied before a field is changed.
 */
export const defaultDesktopAudioVideoSettingsSnapshot: DesktopAudioVideoSettingsSnapshot = {
  audio: {
    emulatorVolume: 80,
    outputDeviceId: systemDefaultDeviceId,
    outputDeviceLabel: null,
    startMuted: false,
  },
  video: {
    aspectRatio: "source",
    coreGraphicsProfile: "native",
    displayMode: "windowed",
    hardwareRenderFrameRateLimit: 60,
    performanceMode: "auto",
    scaling: "fit",
    shaderPresetId: "off",
    showFrameRateCounter: false,
  },
  voice: {
    activationThreshold: 35,
    echoCancellationEnabled: true,
    enabledByDefault: true,
    inputDeviceId: systemDefaultDeviceId,
    inputDeviceLabel: null,
    mode: "voiceActivation",
    noiseSuppressionEnabled: true,
    outputDeviceId: systemDefaultDeviceId,
    outputDeviceLabel: null,
    outputVolume: 80,
  },
};
