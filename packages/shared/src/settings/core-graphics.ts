import type { PlatformId } from "../platform/index.ts";
import type { DesktopCoreGraphicsProfile } from "./value-sets.ts";

const dolphinNotice = "Dolphin platforms use Native until enhanced profiles are validated.";

/** Why a console is held at the Native profile on every operating system. */
const nativeOnlyNotices: Partial<Record<PlatformId, string>> = {
  "3ds": "Nintendo 3DS uses Native until Azahar enhanced profiles are validated.",
  gamecube: dolphinNotice,
  ps1: "PlayStation uses Native until enhanced SwanStation profiles are validated.",
  saturn: "Sega Saturn uses Native for software-rendered output.",
  wii: dolphinNotice,
};

const macN64Notice =
  "Nintendo 64 uses Native on macOS until enhanced graphics profiles are validated.";

/** Null where the console takes other profiles too. */
export function getNativeOnlyNotice(
  platformId: PlatformId,
  runtimePlatform: string | null,
): string | null {
  if (platformId === "n64" && runtimePlatform === "darwin") return macN64Notice;
  return nativeOnlyNotices[platformId] ?? null;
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
