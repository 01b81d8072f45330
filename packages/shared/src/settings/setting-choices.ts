/*
 * Lists the values that the settings can take. Each list is a constant from which the types are
 * derived, so adding a value widens the type as well. Some lists also come with a guard made by
 * isMemberOf, for checking values whose type isn't known.
 */
import { isMemberOf } from "../is-member-of.ts";

/**
 * On macOS any profile but "native" ends up as "balanced", so "sharp" and "ultra" have no effect
 * of their own there.
 */
export const desktopCoreGraphicsProfiles = ["native", "balanced", "sharp", "ultra"] as const;
export type DesktopCoreGraphicsProfile = (typeof desktopCoreGraphicsProfiles)[number];
export const isDesktopCoreGraphicsProfile = isMemberOf(desktopCoreGraphicsProfiles);

/** In frames a second. */
export const desktopHardwareRenderFrameRateLimits = [30, 45, 60] as const;
/**
 * A union of the numbers themselves, so 50 doesn't compile as a limit.
 */
export type DesktopHardwareRenderFrameRateLimit =
  (typeof desktopHardwareRenderFrameRateLimits)[number];
export const isDesktopHardwareRenderFrameRateLimit = isMemberOf(
  desktopHardwareRenderFrameRateLimits,
);

export const desktopVideoPerformanceModes = ["auto", "performance", "quality"] as const;
export type DesktopVideoPerformanceMode = (typeof desktopVideoPerformanceModes)[number];
export const isDesktopVideoPerformanceMode = isMemberOf(desktopVideoPerformanceModes);

export const desktopShaderPresetIds = [
  "off",
  "sharpPixels",
  "softPixels",
  "highContrastPixels",
  "colorBoost",
  "posterized",
  "warmRetroTv",
  "nightMode",
  "crtScanlines",
  "dimCrt",
  "crtGlow",
  "fadedArcade",
  "vhsLite",
  "lcdHandheld",
  "softHandheld",
  "gameBoyGreen",
  "amberMonochrome",
  "coolBlueMonochrome",
  "blackAndWhite",
  "warmBlackAndWhite",
] as const;
export type DesktopShaderPresetId = (typeof desktopShaderPresetIds)[number];
export const isDesktopShaderPresetId = isMemberOf(desktopShaderPresetIds);

export const desktopClipQualities = ["standard", "high"] as const;
export type DesktopClipQuality = (typeof desktopClipQualities)[number];

/**
 * The name without a plural serves twice: this list is a value, and the type below is one length
 * from it.
 */
export const desktopClipReplayLengthSeconds = [30, 45, 60] as const;
export type DesktopClipReplayLengthSeconds = (typeof desktopClipReplayLengthSeconds)[number];

/**
 * shouldAutosaveOnExit excludes only "intervalOnly", so a new timing would save on exit unless
 * that check changes too.
 */
export const desktopAutosaveTimings = ["exitOnly", "intervalOnly", "exitAndInterval"] as const;
export const desktopResumeBehaviors = ["askFirst", "always"] as const;
export const desktopArtworkSources = ["retrovane-cloud", "manual"] as const;
export const desktopAspectRatios = ["source", "wide"] as const;
export const desktopDisplayModes = ["windowed", "fullscreenWindow", "fullscreen"] as const;
export const desktopScalings = ["fit", "integer", "stretch"] as const;
export const desktopVoiceModes = ["voiceActivation", "pushToTalk", "mutedOnJoin"] as const;
