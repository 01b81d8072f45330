import { resolveControllerAliasEntry } from "./controller-alias-lookup.ts";
import {
  createControllerInputProfileFromAliasEntry,
  createFallbackMenuBinding,
} from "./controller-alias-profile.ts";
import { findUniqueControllerDeviceIdMatch, hasStandardLayout } from "./controller-device-id.ts";
import {
  automaticControllerProfileId,
  type ControllerInputBinding,
  type ControllerInputProfile,
  keyboardControllerInputProfile,
  standardControllerInputProfile,
} from "./controller-input-profiles.ts";
import type {
  ControllerDeviceId,
  DesktopControllerSettingsSnapshot,
} from "./controller-settings.ts";
import { sourceKey } from "./input-binding-source.ts";

export function resolveKeyboardProfile(
  settings: DesktopControllerSettingsSnapshot,
): ControllerInputProfile {
  return keepWhatFits(findProfile(settings, "keyboard"), true) ?? keyboardControllerInputProfile;
}

export function resolveStandardProfile(
  settings: DesktopControllerSettingsSnapshot,
): ControllerInputProfile {
  return keepWhatFits(findProfile(settings, "standard"), false) ?? standardControllerInputProfile;
}

function findProfile({ controllerProfiles }: DesktopControllerSettingsSnapshot, profileId: string) {
  return controllerProfiles.find(({ id }) => id === profileId);
}

/**
 * A profile may hold keys and buttons; a device has only one of the two. Undefined when it has none.
 * What opens the menu does nothing else: it would count as pressed together with Menu.
 */
function keepWhatFits(
  profile: ControllerInputProfile | undefined,
  isKeyboard: boolean,
): ControllerInputProfile | undefined {
  if (!profile) return undefined;
  const own = pairSelectAndStart(
    profile.bindings.filter(({ source }) => (source.kind === "keyboardCode") === isKeyboard),
  );
  const menuKeys = new Set(
    own.filter(({ controlId }) => controlId === "menu").map(({ source }) => sourceKey(source)),
  );
  const bindings = own.filter(
    ({ controlId, source }) => controlId === "menu" || !menuKeys.has(sourceKey(source)),
  );
  return bindings.length > 0 ? { ...profile, bindings } : undefined;
}

/** Profiles begin with the standard pad's pair, whatever becomes Select and Start in them. */
function pairSelectAndStart(bindings: ControllerInputBinding[]): ControllerInputBinding[] {
  const pair = createFallbackMenuBinding(bindings);
  if (pair.length === 0) return bindings;
  const others = bindings.filter(
    ({ controlId, source }) => controlId !== "menu" || source.kind !== "gamepadButtonChord",
  );
  return [...others, ...pair];
}

/** What the profile chosen for a controller holds for it, else the profile that suits it. */
export function resolveControllerProfile(
  settings: DesktopControllerSettingsSnapshot,
  profileId: string | null | undefined,
  controllerId: ControllerDeviceId | null | undefined,
): ControllerInputProfile {
  const isKeyboard = controllerId === "keyboard";
  const chosen =
    profileId && profileId !== automaticControllerProfileId
      ? keepWhatFits(findProfile(settings, profileId), isKeyboard)
      : undefined;
  if (chosen) return chosen;
  if (isKeyboard) return resolveKeyboardProfile(settings);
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
  // There the database's numbers don't hold.
  return hasStandardLayout(controllerId)
    ? { ...profile, bindings: resolveStandardProfile(settings).bindings }
    : profile;
}
