/*
 * Turns stored controller settings into the one mapping that is used while a game runs. Settings
 * in the current form, and any call with overrides, go to the runtime composer. Older ones are
 * resolved here: the console's default selects a whole mapping, and each player's bindings are
 * then taken from the profile assigned to that player, with the selected one as the stand-by.
 */
import { automaticControllerProfileId } from "./controller-input-profiles.ts";
import type { DesktopControllerSettingsSnapshot } from "./controller-settings.ts";
import { resolveCandidateSystemIds } from "./core-mapping-resolution.ts";
import type {
  DesktopInputMappingProfile,
  TemporaryCoreMappingOverride,
} from "./input-mapping-profile.ts";
import { composeRuntimeInputMappingProfile } from "./runtime-input-mapping.ts";
import { controllerPlayerIndexes } from "./vocabulary.ts";

/** Null without settings, and for old settings that hold no usable profile. */
export function resolveInputMappingProfileForPlatform(
  settings: DesktopControllerSettingsSnapshot | null,
  platformId: string | null,
  overrides: readonly TemporaryCoreMappingOverride[] = [],
): DesktopInputMappingProfile | null {
  if (!settings) return null;
  // One stored list is enough, even an empty one, because only null and undefined fall through the
  // chain.
  const isCurrentForm =
    settings.controllerProfiles ??
    settings.controllerSystemMappingAssignments ??
    settings.coreMappingProfiles ??
    settings.systemMappingDefaults;
  // Overrides force the composed path even for old settings, since the legacy path takes none.
  return isCurrentForm || overrides.length > 0
    ? composeRuntimeInputMappingProfile(settings, platformId, overrides)
    : resolveLegacyInputMappingProfile(settings, platformId);
}

/** Settings that were never migrated hold whole mappings, one per legacy profile. */
function resolveLegacyInputMappingProfile(
  { playerAssignments, profiles, systemDefaults }: DesktopControllerSettingsSnapshot,
  platformId: string | null,
): DesktopInputMappingProfile | null {
  // The candidates' order decides, not the order of the stored defaults: for gbc, a default of gbc
  // beats one of gba. The first stored default of all serves only when no platform is given.
  const systemDefault =
    resolveCandidateSystemIds(platformId)
      .map((systemId) => systemDefaults.find((it) => it.systemId === systemId))
      .find((it) => it !== undefined) ?? (platformId ? undefined : systemDefaults[0]);
  // A default that names a missing profile selects nothing, which ends in null; profiles[0] is
  // used only when there is no default.
  const selected = systemDefault
    ? profiles.find(({ id }) => id === systemDefault.profileId)
    : profiles[0];
  const fallback = selected?.inputMappingProfile;
  if (!fallback) return null;

  // A player without an assignment, with the automatic profile or with an unknown one gets the
  // selected profile. An assigned profile that holds no mapping gives way to the fallback.
  const mappingOfPlayer = (playerIndex: number): DesktopInputMappingProfile => {
    const profileId = playerAssignments.find((it) => it.playerIndex === playerIndex)?.profileId;
    const assigned =
      profileId === automaticControllerProfileId
        ? undefined
        : profiles.find(({ id }) => id === profileId);
    return (assigned ?? selected).inputMappingProfile ?? fallback;
  };
  // A legacy mapping can hold bindings for several players, so only those of the player in
  // question are taken from each.
  const gameplayBindings = controllerPlayerIndexes.flatMap((playerIndex) =>
    mappingOfPlayer(playerIndex).gameplayBindings.filter((it) => it.playerIndex === playerIndex),
  );
  return {
    ...fallback,
    gameplayBindings,
    id: `${fallback.id}:resolved:${platformId || "default"}`,
    menuBindings: mappingOfPlayer(0).menuBindings,
    shortcutBindings: gameplayBindings,
  };
}
