import { resolveControllerAliasEntry } from "./controller-alias-lookup.ts";
import { createControllerInputProfileFromAliasEntry } from "./controller-alias-profile.ts";
import { findUniqueControllerDeviceIdMatch } from "./controller-device-id.ts";
import {
  automaticControllerProfileId,
  type ControllerInputProfile,
  keyboardControllerInputProfile,
  standardControllerInputProfile,
} from "./controller-input-profiles.ts";
import type {
  ControllerDeviceId,
  DesktopControllerSettingsSnapshot,
} from "./controller-settings.ts";

export function resolveKeyboardProfile(
  settings: DesktopControllerSettingsSnapshot,
): ControllerInputProfile {
  return findProfile(settings, "keyboard") ?? keyboardControllerInputProfile;
}

export function resolveStandardProfile(
  settings: DesktopControllerSettingsSnapshot,
): ControllerInputProfile {
  return findProfile(settings, "standard") ?? standardControllerInputProfile;
}

function findProfile({ controllerProfiles }: DesktopControllerSettingsSnapshot, profileId: string) {
  return controllerProfiles.find(({ id }) => id === profileId);
}

/** The profile chosen for a controller, else the one that suits it. */
export function resolveControllerProfile(
  settings: DesktopControllerSettingsSnapshot,
  profileId: string | null | undefined,
  controllerId: ControllerDeviceId | null | undefined,
): ControllerInputProfile {
  const chosen =
    profileId && profileId !== automaticControllerProfileId
      ? findProfile(settings, profileId)
      : undefined;
  if (chosen) return chosen;
  if (controllerId === "keyboard") return resolveKeyboardProfile(settings);
  return (
    resolveAutomaticControllerProfile(settings, controllerId) ?? resolveStandardProfile(settings)
  );
}

/** The profile that the controller database gives a pad; null for a pad that it doesn't know. */
export function resolveAutomaticControllerProfile(
  settings: DesktopControllerSettingsSnapshot,
  controllerId: ControllerDeviceId | null | undefined,
): ControllerInputProfile | null {
  if (!controllerId || controllerId === "keyboard") return null;
  const known = findUniqueControllerDeviceIdMatch(
    controllerId,
    settings.knownControllers,
    ({ id }) => id,
  );
  const entry = resolveControllerAliasEntry({
    controllerId: known?.id ?? controllerId,
    controllerLabel: known?.label,
    transport: known?.transport,
  });
  if (!entry) return null;
  const profile = createControllerInputProfileFromAliasEntry(entry);
  // The browser has renumbered such a pad, so the database's numbers no longer hold.
  const isStandardGamepad = /standard gamepad/i.test(controllerId);
  return isStandardGamepad
    ? { ...profile, bindings: standardControllerInputProfile.bindings }
    : profile;
}
