/*
 * Turns stored controller settings of any age into a complete snapshot of the current schema.
 * Malformed elements are dropped first, and the functions after that rely on it: they filter and
 * map the lists without checking that these exist. Where one member depends on another, as player
 * assignments do on the merged profiles, the function computes the other again from the same
 * input. Built-in entries are combined with stored ones, retired ids are left out, and legacy
 * profiles and defaults are converted. The result can be migrated again without changing.
 */
import { resolveStableControllerDeviceId } from "./controller-device-id.ts";
import {
  automaticControllerProfileId,
  type ControllerInputProfile,
  dedupeControllerBindings,
  defaultControllerInputProfiles,
} from "./controller-input-profiles.ts";
import { normalizeControllerMacros } from "./controller-macros.ts";
import {
  type ControllerAdvancedInputSettings,
  type ControllerPlayerAssignment,
  type ControllerSystemMappingAssignment,
  type DesktopControllerSettingsSnapshot,
  defaultAxisDeadzone,
  defaultPressThreshold,
  type LegacyControllerProfile,
  maximumDeadzone,
  normalizeSensitivity,
  type StoredControllerSettings,
} from "./controller-settings.ts";
import { normalizeControllerShortcuts } from "./controller-shortcuts.ts";
import {
  type CoreInputMappingProfile,
  defaultCoreInputMappingProfiles,
  defaultSystemDefaultCoreInputMappings,
  type SystemMappingDefault,
} from "./core-input-mapping-profiles.ts";
import { clampNumber } from "./stored-values.ts";
import type { SystemControlId } from "./system-controls.ts";
import { mergeControllerInputItemsById, uniqueBy } from "./unique-by.ts";
import type { ControllerControlId, EmulatorButtonId } from "./vocabulary.ts";
import { dropMalformedElements } from "./well-formed-controller-settings.ts";

/**
 * Written into each migrated snapshot. Steps that depend on age look at the stored version, so
 * raising this number alone converts nothing.
 */
export const defaultControllerSettingsSchemaVersion = 7;

/**
 * Brings settings of any schema to the current one. Every member is worked out from the
 * settings as given, never from another member's result.
 */
export function migrateDesktopControllerSettingsSnapshot(
  snapshot: StoredControllerSettings,
): DesktopControllerSettingsSnapshot {
  const stored = dropMalformedElements(snapshot);
  // The spread comes first, so members that aren't handled below are kept as they are, and those
  // that are handled replace their stored values.
  return {
    ...stored,
    advanced: normalizeAdvancedInputSettings(stored),
    controllerProfiles: mergeControllerInputProfiles(stored),
    controllerSystemMappingAssignments: normalizeControllerSystemMappingAssignments(stored),
    coreMappingProfiles: mergeCoreInputMappingProfiles(stored),
    macros: normalizeControllerMacros(stored),
    playerAssignments: normalizePlayerAssignments(stored),
    profiles: ensureLegacyProfiles(stored),
    schemaVersion: defaultControllerSettingsSchemaVersion,
    shortcuts: normalizeControllerShortcuts(stored),
    systemMappingDefaults: mergeSystemMappingDefaults(stored),
  };
}

function normalizeAdvancedInputSettings({
  advanced,
}: DesktopControllerSettingsSnapshot): ControllerAdvancedInputSettings {
  // The shared value is needed first because it fills in for a missing horizontal or vertical one:
  // a stored 3 is limited to 1.5, and a missing vertical value then becomes 1.5 too.
  const sensitivity = normalizeSensitivity(advanced.leftStickSensitivity, 1);
  // A stored false is kept; only something that isn't a boolean becomes true.
  const orTrue = (value: unknown) => (typeof value === "boolean" ? value : true);
  return {
    ...advanced,
    axisThreshold: clampNumber(advanced.axisThreshold, defaultPressThreshold, 0.1, 1),
    deadzone: clampNumber(advanced.deadzone, defaultAxisDeadzone, 0, maximumDeadzone),
    leftStickHorizontalSensitivity: normalizeSensitivity(
      advanced.leftStickHorizontalSensitivity,
      sensitivity,
    ),
    leftStickSensitivity: sensitivity,
    leftStickSensitivityLinked: orTrue(advanced.leftStickSensitivityLinked),
    leftStickVerticalSensitivity: normalizeSensitivity(
      advanced.leftStickVerticalSensitivity,
      sensitivity,
    ),
    menuButtonOpensOnRelease: orTrue(advanced.menuButtonOpensOnRelease),
  };
}

/**
 * Serves two rules: stored mappings can't replace the built-in ones, and controller profiles can't
 * use their ids.
 */
const builtInCoreProfileIds = new Set(defaultCoreInputMappingProfiles.map(({ id }) => id));

/** Some of these ids live on as those of core mappings, which a controller profile can't be. */
const retiredControllerProfileIds = new Set([
  ...builtInCoreProfileIds,
  "dreamcast-standard",
  "n64-keyboard",
  "n64-modern",
  "portable",
  "sega-6-button",
  "snes-diamond",
]);

/**
 * Asked of current and legacy profiles alike, so that a retired id can't return through either
 * list.
 */
function isRetired({ id }: { id: string }): boolean {
  return retiredControllerProfileIds.has(id);
}

function mergeControllerInputProfiles(
  stored: DesktopControllerSettingsSnapshot,
): ControllerInputProfile[] {
  const profiles = mergeControllerInputItemsById([
    ...defaultControllerInputProfiles,
    ...stored.controllerProfiles.filter((profile) => !isRetired(profile)),
  ]);
  const legacy = stored.profiles.filter((profile) => !isRetired(profile));
  // The first of equal ids stays, so legacy profiles have to come last. They remain in the
  // settings after the migration, and on the next run the profile already converted, with any
  // changes made since, must win over a fresh conversion.
  return uniqueBy(
    [...profiles, ...legacy.map(createControllerInputProfileFromLegacyProfile)],
    ({ id }) => id,
  );
}

/**
 * Directions go to the left stick and the c buttons to the right one. r2 and z share rightTrigger,
 * so the way back from a control to a button isn't unique.
 */
const controlByRuntimeButton: Record<EmulatorButtonId, ControllerControlId> = {
  a: "faceEast",
  b: "faceSouth",
  cDown: "rightStickDown",
  cLeft: "rightStickLeft",
  cRight: "rightStickRight",
  cUp: "rightStickUp",
  down: "leftStickDown",
  l: "leftBumper",
  l2: "leftTrigger",
  l3: "leftStickClick",
  left: "leftStickLeft",
  menu: "menu",
  r: "rightBumper",
  r2: "rightTrigger",
  r3: "rightStickClick",
  right: "leftStickRight",
  select: "select",
  start: "start",
  up: "leftStickUp",
  x: "faceNorth",
  y: "faceWest",
  z: "rightTrigger",
};

function createControllerInputProfileFromLegacyProfile({
  builtIn,
  id,
  inputMappingProfile,
  title,
}: LegacyControllerProfile): ControllerInputProfile {
  // An own member is required because a stored name such as "toString" would otherwise find
  // something inherited. Leaving out the player index can make bindings equal: "a" on button 1 for
  // players 0 and 1 gives faceEast twice, which the deduplication below reduces to one.
  const bindings = inputMappingProfile.gameplayBindings
    .filter(({ buttonId }) => Object.hasOwn(controlByRuntimeButton, buttonId))
    .map(({ buttonId, source }) => ({ controlId: controlByRuntimeButton[buttonId], source }));
  return {
    bindings: dedupeControllerBindings(bindings),
    builtIn,
    id,
    maxControllers: inputMappingProfile.maxControllers,
    title,
  };
}

function normalizePlayerAssignments(
  stored: DesktopControllerSettingsSnapshot,
): ControllerPlayerAssignment[] {
  // Uses the merged list and not the stored one, so a slot may also name a built-in profile or one
  // converted from a legacy profile.
  const available = new Set(mergeControllerInputProfiles(stored).map(({ id }) => id));
  const orAutomatic = (profileId: string | null | undefined) =>
    profileId && available.has(profileId) ? profileId : automaticControllerProfileId;
  return stored.playerAssignments.map((slot) => ({
    ...slot,
    backupProfileId: orAutomatic(slot.backupProfileId),
    primaryProfileId: orAutomatic(slot.primaryProfileId),
    profileId: orAutomatic(slot.profileId),
  }));
}

function ensureLegacyProfiles(
  stored: DesktopControllerSettingsSnapshot,
): LegacyControllerProfile[] {
  const profiles = stored.profiles.filter((profile) => !isRetired(profile));
  if (profiles.length > 0) return profiles;
  return defaultControllerInputProfiles.map(({ builtIn, id, maxControllers, title }) => ({
    builtIn,
    id,
    inputMappingProfile: { gameplayBindings: [], id, maxControllers, menuBindings: [], title },
    systemIds: [],
    title,
  }));
}

function mergeCoreInputMappingProfiles(
  stored: DesktopControllerSettingsSnapshot,
): CoreInputMappingProfile[] {
  // A stored copy of a built-in mapping is ignored, so changes to the built-in ones also reach
  // users with older settings.
  const custom = stored.coreMappingProfiles.filter(({ id }) => !builtInCoreProfileIds.has(id));
  return mergeControllerInputItemsById([
    ...defaultCoreInputMappingProfiles,
    ...custom.map(renameWiiRemoteControls),
  ]);
}

const wiiRemoteControls: Partial<Record<SystemControlId, SystemControlId>> = {
  wiiA: "wiiRemoteA",
  wiiB: "wiiRemoteB",
  wiiOne: "wiiRemoteOne",
  wiiTwo: "wiiRemoteTwo",
};

/** With 1 or 2 bound, A and B are the remote's too; without, they are the classic controller's. */
function renameWiiRemoteControls(profile: CoreInputMappingProfile): CoreInputMappingProfile {
  const isRemote =
    profile.systemId === "wii" &&
    profile.bindings.some(
      ({ systemControlId }) => systemControlId === "wiiOne" || systemControlId === "wiiTwo",
    );
  if (!isRemote) return profile;
  // Controls that aren't in the table keep their names. After the renaming neither wiiOne nor
  // wiiTwo is left, so a second run no longer takes the profile for an old remote mapping and
  // leaves it alone.
  return {
    ...profile,
    bindings: profile.bindings.map((binding) => ({
      ...binding,
      systemControlId: wiiRemoteControls[binding.systemControlId] ?? binding.systemControlId,
    })),
  };
}

function mergeSystemMappingDefaults(
  stored: DesktopControllerSettingsSnapshot,
): SystemMappingDefault[] {
  // Legacy defaults name a controller profile, so the id has to be translated into that of a core
  // mapping.
  const legacy = stored.systemDefaults.map(({ profileId, systemId }) => ({
    mappingProfileId: resolveDefaultCoreMappingProfileId(systemId, profileId),
    systemId,
  }));
  // Before schema 6 the classic controller was the Wii's default without being chosen.
  const isBeforeWiiRemote = stored.schemaVersion < 6;
  // Only this one value is replaced; any other Wii mapping from an old schema stays.
  const current = stored.systemMappingDefaults.map((it) =>
    isBeforeWiiRemote && it.systemId === "wii" && it.mappingProfileId === "wii-classic-controller"
      ? { ...it, mappingProfileId: "wii-remote-sideways" }
      : it,
  );
  // The order sets the precedence: for the same console a later entry replaces an earlier one, so
  // current defaults beat legacy ones and both beat the built-in ones.
  const bySystem = [...defaultSystemDefaultCoreInputMappings, ...legacy, ...current].map(
    (it) => [it.systemId, it] as const,
  );
  // A Map keeps a key in its first place when the value is replaced, so consoles with a built-in
  // default stay in the built-in order.
  return [...new Map(bySystem).values()];
}

function resolveDefaultCoreMappingProfileId(systemId: string, legacyProfileId: string): string {
  // Checked before the console, so n64-keyboard gives n64-modern. Otherwise the legacy id has no
  // influence: the console's built-in default is used, or an id formed from the console's name if
  // it has none.
  if (legacyProfileId.includes("n64")) return "n64-modern";
  const builtIn = defaultSystemDefaultCoreInputMappings.find((it) => it.systemId === systemId);
  return builtIn?.mappingProfileId ?? `${systemId}-standard`;
}

function normalizeControllerSystemMappingAssignments(
  stored: DesktopControllerSettingsSnapshot,
): ControllerSystemMappingAssignment[] {
  const profiles = mergeCoreInputMappingProfiles(stored);
  // An assignment counts only if its mapping is still there after the merge and belongs to the
  // same console. Copying three members drops whatever else was stored with it.
  const chosen = stored.controllerSystemMappingAssignments
    .filter(
      ({ controllerId, mappingProfileId, systemId }) =>
        controllerId.trim() !== "" &&
        profiles.some((it) => it.id === mappingProfileId && it.systemId === systemId),
    )
    .map(({ controllerId, mappingProfileId, systemId }) => ({
      controllerId,
      mappingProfileId,
      systemId,
    }));
  const isChosen = ({ id }: CoreInputMappingProfile) =>
    chosen.some(({ mappingProfileId }) => mappingProfileId === id);
  const inferred = profiles.flatMap((profile) => {
    // A mapping that is already assigned to some pad isn't given to a second one by its name.
    if (isChosen(profile)) return [];
    const controllerId = findLegacyControllerForCoreMappingProfile(stored, profile);
    // The found id has no slot but a chosen one may have, so the slot is removed before comparing:
    // "0:Arcade Stick" counts as "Arcade Stick". If no pad was found, the null equals no id.
    const hasOther = chosen.some(
      (it) =>
        it.systemId === profile.systemId &&
        resolveStableControllerDeviceId(it.controllerId) === controllerId,
    );
    return controllerId && !hasOther
      ? [{ controllerId, mappingProfileId: profile.id, systemId: profile.systemId }]
      : [];
  });
  // Chosen assignments come first and so win over inferred ones; of two mappings inferred for the
  // same pad and console the first stays. The slot is part of this key, so "0:Pad" and "1:Pad" can
  // each have their own choice.
  return uniqueBy(
    [...chosen, ...inferred],
    ({ controllerId, systemId }) => `${controllerId}:${systemId}`,
  );
}

/** Older versions made mappings for one controller and told so only by their ids and titles. */
function findLegacyControllerForCoreMappingProfile(
  { knownControllers }: DesktopControllerSettingsSnapshot,
  profile: CoreInputMappingProfile,
): string | null {
  if (profile.builtIn) return null;
  const titleKey = normalizeControllerIdentityKey(profile.title);
  const idKey = normalizeControllerIdentityKey(profile.id);
  // The hyphens on both sides demand whole words: custom-snes-arcade-stick-1 contains
  // "-arcade-stick-", but "-pad-" isn't found in custom-snes-gamepad-1. An empty key searches for
  // two hyphens in a row, which a normalized key never contains.
  const [match, ...others] = knownControllers.filter(({ id, label }) => {
    const labelKey = normalizeControllerIdentityKey(label);
    const stableKey = normalizeControllerIdentityKey(resolveStableControllerDeviceId(id));
    return (
      // Names in other scripts leave an empty key, which tells nothing.
      (labelKey !== "" && labelKey === titleKey) ||
      idKey.includes(`-${labelKey}-`) ||
      idKey.includes(`-${stableKey}-`)
    );
  });
  // Two matching pads count as none, because nothing tells which of them the mapping was made for.
  return match && others.length === 0 ? resolveStableControllerDeviceId(match.id) : null;
}

function normalizeControllerIdentityKey(text: string): string {
  // The slot has to go before the punctuation is replaced, since it is recognized by its colon.
  // "0:Arcade Stick (USB)" becomes "arcade-stick-usb": each run of other characters turns into one
  // hyphen, so at most one is left to remove at either end.
  return text
    .toLowerCase()
    .replace(/^\d+:/, "")
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "");
}
