/*
 * Turns a game's stored graphics choice into a selection and names the profile that takes effect
 * on a console. Both answers go through the platform rules of the graphics profiles module.
 */
import type { LibraryGame } from "@retrovane/shared/library";
import type { DesktopCoreGraphicsProfile } from "@retrovane/shared/settings";
import {
  isCoreGraphicsProfileNativeOnlyForPlatform,
  resolveCoreGraphicsProfileDescriptor,
  resolveEffectiveCoreGraphicsProfileForPlatform,
} from "../graphics/core-graphics-profiles.ts";

export type LaunchSelection = DesktopCoreGraphicsProfile | "default";

export function toSupportedSelection({
  launchPreferences,
  systemId,
}: LibraryGame): LaunchSelection {
  const { graphicsProfile } = launchPreferences;
  // Comes before the platform rule, so a native-only console with nothing stored gives "default",
  // not "native".
  if (!graphicsProfile) return "default";
  return isCoreGraphicsProfileNativeOnlyForPlatform(systemId) ? "native" : graphicsProfile;
}

/** What a game of the console is launched with. */
export function getEffectiveProfileLabel(
  systemId: LibraryGame["systemId"],
  profile: DesktopCoreGraphicsProfile,
): string {
  return resolveCoreGraphicsProfileDescriptor(
    resolveEffectiveCoreGraphicsProfileForPlatform(systemId, profile),
  ).label;
}
