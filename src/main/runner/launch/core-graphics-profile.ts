/*
 * Fits the configured graphics profile to the console and operating system by handing all three to
 * the shared limit function.
 */
import type { PlatformId } from "@retrovane/shared/platform";
import {
  type DesktopCoreGraphicsProfile,
  limitCoreGraphicsProfileForPlatform,
} from "@retrovane/shared/settings";

export function resolveDesktopCoreGraphicsProfileForLaunch({
  configuredCoreGraphicsProfile,
  platformId,
  runtimePlatform = process.platform,
}: {
  configuredCoreGraphicsProfile: DesktopCoreGraphicsProfile;
  platformId: PlatformId;
  /**
   * Left out, it is the system that this process runs on.
   */
  runtimePlatform?: NodeJS.Platform;
}): DesktopCoreGraphicsProfile {
  return limitCoreGraphicsProfileForPlatform(
    platformId,
    configuredCoreGraphicsProfile,
    runtimePlatform,
  );
}
