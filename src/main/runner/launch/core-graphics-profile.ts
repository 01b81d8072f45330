import type { PlatformId } from "@retrovane/shared/platform";
import type { DesktopCoreGraphicsProfile } from "@retrovane/shared/settings";

/** Some consoles and operating systems can't take every profile. */
export function resolveDesktopCoreGraphicsProfileForLaunch({
  configuredCoreGraphicsProfile,
  platformId,
  runtimePlatform = process.platform,
}: {
  configuredCoreGraphicsProfile: DesktopCoreGraphicsProfile;
  platformId: PlatformId;
  runtimePlatform?: NodeJS.Platform;
}): DesktopCoreGraphicsProfile {
  if (platformId === "3ds") return "native";
  if (runtimePlatform !== "darwin") return configuredCoreGraphicsProfile;
  if (platformId === "n64") return "native";
  return configuredCoreGraphicsProfile === "native" ? "native" : "balanced";
}
