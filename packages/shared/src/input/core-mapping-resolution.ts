import { findUniqueControllerDeviceIdMatch } from "./controller-device-id.ts";
import type {
  ControllerDeviceId,
  ControllerSystemMappingAssignment,
  DesktopControllerSettingsSnapshot,
} from "./controller-settings.ts";
import {
  type CoreInputMappingProfile,
  defaultCoreInputMappingProfiles,
} from "./core-input-mapping-profiles.ts";

// biome-ignore format: reads as a table
const fallbackSystemIds: readonly string[] = [
  "gba", "gb", "gbc", "snes", "nes", "genesis", "saturn", "gg", "sms",
  "ps1", "psp", "dreamcast", "gamecube", "wii", "n64", "ds", "3ds",
];

/** "sega" names no console; stored mappings may still use it. */
const platformSystemAliases = new Map<string, readonly string[]>([
  ["gb", ["gb", "gba"]],
  ["gbc", ["gbc", "gba"]],
  ["genesis", ["genesis", "sega"]],
  ["gg", ["gg", "sega", "genesis"]],
  // A Genesis mapping would leave the Saturn's L and R without a button.
  ["saturn", ["saturn", "sega"]],
  ["sms", ["sms", "sega", "genesis"]],
]);

/** The systems whose mappings a platform may use, the most fitting first. */
export function resolveCandidateSystemIds(platformId: string | null): readonly string[] {
  if (!platformId) return fallbackSystemIds;
  return platformSystemAliases.get(platformId) ?? [platformId];
}

export function resolveCoreInputMappingProfileForPlatform(
  settings: DesktopControllerSettingsSnapshot,
  platformId: string | null,
): CoreInputMappingProfile {
  return resolveCoreInputMappingProfileForController(settings, platformId, null);
}

/** The mapping chosen for the controller, else for the console, else any that fits. */
export function resolveCoreInputMappingProfileForController(
  settings: DesktopControllerSettingsSnapshot,
  platformId: string | null,
  controllerId: ControllerDeviceId | null,
): CoreInputMappingProfile {
  const candidates = resolveCandidateSystemIds(platformId);
  const profiles = settings.coreMappingProfiles;
  const selected =
    resolveControllerSystemMappingAssignment(settings, candidates, controllerId) ??
    resolveSystemMappingDefault(settings, candidates);
  return (profiles.find(({ id }) => id === selected?.mappingProfileId) ??
    profiles.find(({ systemId }) => candidates.includes(systemId)) ??
    defaultCoreInputMappingProfiles[0]) as CoreInputMappingProfile;
}

/** That of the console itself, else of a related one. */
function resolveControllerSystemMappingAssignment(
  { controllerSystemMappingAssignments }: DesktopControllerSettingsSnapshot,
  candidates: readonly string[],
  controllerId: ControllerDeviceId | null,
): ControllerSystemMappingAssignment | undefined {
  return candidates
    .map((candidate) =>
      findUniqueControllerDeviceIdMatch(
        controllerId,
        controllerSystemMappingAssignments.filter(({ systemId }) => systemId === candidate),
        (it) => it.controllerId,
      ),
    )
    .find((it) => it !== undefined);
}

function resolveSystemMappingDefault(
  { systemMappingDefaults }: DesktopControllerSettingsSnapshot,
  candidates: readonly string[],
) {
  return candidates
    .map((candidate) => systemMappingDefaults.find(({ systemId }) => systemId === candidate))
    .find((it) => it !== undefined);
}

const sidewaysRemoteControls: readonly string[] = [
  "wiiRemoteOne",
  "wiiRemoteTwo",
  "wiiOne",
  "wiiTwo",
];
const classicControllerControls: readonly string[] = [
  "wiiLeftStickUp",
  "wiiRightStickUp",
  "wiiX",
  "wiiY",
  "wiiL",
  "wiiR",
  "wiiZL",
  "wiiZR",
];

/** The controller that the emulator plugs in, told from the controls that the mapping drives. */
export function resolveLibretroControllerDeviceIdForCoreInputMappingProfile(
  profile: CoreInputMappingProfile | null | undefined,
): string | null {
  if (!profile) return null;
  const binds = (controls: readonly string[]) =>
    (profile.bindings ?? []).some(({ systemControlId }) => controls.includes(systemControlId));
  if (profile.id === "wii-remote-sideways" || binds(sidewaysRemoteControls)) {
    return "dolphin-wiimote-sideways";
  }
  if (profile.id === "wii-classic-controller" || binds(classicControllerControls)) {
    return "dolphin-wiimote-classic-controller-pro";
  }
  return profile.systemId === "wii" ? "dolphin-wiimote-sideways" : null;
}
