import { type PlatformId, platformTraits } from "../platform/index.ts";
import type { DesktopCoreGraphicsProfile } from "./setting-choices.ts";

const macN64Notice =
  "Nintendo 64 uses Native on macOS until enhanced graphics profiles are validated.";

/** Null where the console takes other profiles too. */
export function getNativeOnlyNotice(
  platformId: PlatformId,
  runtimePlatform: string | null,
): string | null {
  if (platformId === "n64" && runtimePlatform === "darwin") return macN64Notice;
  return platformTraits[platformId].nativeOnlyNotice;
}

/** What an operating system makes of a profile. */
export function limitCoreGraphicsProfile(
  profile: DesktopCoreGraphicsProfile,
  runtimePlatform: string | null,
): DesktopCoreGraphicsProfile {
  return runtimePlatform === "darwin" && profile !== "native" ? "balanced" : profile;
}

/** The profile that a console's games really run with. */
export function limitCoreGraphicsProfileForPlatform(
  platformId: PlatformId,
  profile: DesktopCoreGraphicsProfile,
  runtimePlatform: string | null,
): DesktopCoreGraphicsProfile {
  return getNativeOnlyNotice(platformId, runtimePlatform) === null
    ? limitCoreGraphicsProfile(profile, runtimePlatform)
    : "native";
}
