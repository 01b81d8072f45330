import type { PlatformId } from "../platform/index.ts";
import type { ControllerInputProfile } from "./controller-input-profiles.ts";
import type { ControllerMacro } from "./controller-macros.ts";
import type { ControllerShortcutSetting } from "./controller-shortcuts.ts";
import type {
  CoreInputMappingProfile,
  SystemMappingDefault,
} from "./core-input-mapping-profiles.ts";
import type { DesktopInputMappingProfile } from "./input-mapping-profile.ts";
import { clampNumber } from "./stored-values.ts";

/**
 * "keyboard", or a pad: its slot in the browser's gamepad list, a colon and its id text.
 * Older settings hold pads without the slot.
 */
export type ControllerDeviceId = string;

export type ControllerTransport = "usb" | "bluetooth" | "virtual";
export type ControllerLayout = "xbox" | "playstation" | "nintendo" | "generic";

export interface KnownController {
  batteryLabel?: string | null;
  id: ControllerDeviceId;
  label: string;
  layout?: ControllerLayout;
  transport: ControllerTransport;
}

/** How far a stick must go before it counts at all, and before it presses a direction. */
export const defaultAxisDeadzone = 0.18;
export const defaultPressThreshold = 0.55;
export const maximumDeadzone = 0.95;

/** How much the left stick can be slowed down or sped up, and in which steps. */
export const sensitivityRange = { max: 1.5, min: 0.5, step: 0.05 };

export function normalizeSensitivity(value: unknown, fallback: number): number {
  return clampNumber(value, fallback, sensitivityRange.min, sensitivityRange.max);
}

export interface ControllerAdvancedInputSettings {
  axisThreshold: number;
  deadzone: number;
  leftStickHorizontalSensitivity: number;
  leftStickSensitivity: number;
  leftStickSensitivityLinked: boolean;
  leftStickVerticalSensitivity: number;
  menuButtonOpensOnRelease: boolean;
}

/** One player's inputs; both drive the player. */
export interface ControllerPlayerAssignment {
  backupControllerId?: ControllerDeviceId | null;
  backupProfileId?: string | null;
  playerIndex: number;
  primaryControllerId?: ControllerDeviceId | null;
  primaryProfileId?: string | null;
  /** Serves an input without a profile of its own. */
  profileId?: string | null;
}

/** The core mapping that one controller uses on one console. */
export interface ControllerSystemMappingAssignment {
  controllerId: ControllerDeviceId;
  mappingProfileId: string;
  systemId: string;
}

export interface LegacyControllerProfile {
  builtIn: boolean;
  id: string;
  inputMappingProfile: DesktopInputMappingProfile;
  systemIds: PlatformId[];
  title: string;
}

export interface LegacySystemDefault {
  profileId: string;
  systemId: string;
}

/** Everything that the user set for controllers, with the built-in profiles and mappings in place. */
export interface DesktopControllerSettingsSnapshot {
  advanced: ControllerAdvancedInputSettings;
  controllerProfiles: ControllerInputProfile[];
  controllerSystemMappingAssignments: ControllerSystemMappingAssignment[];
  coreMappingProfiles: CoreInputMappingProfile[];
  knownControllers: KnownController[];
  macros: ControllerMacro[];
  playerAssignments: ControllerPlayerAssignment[];
  profiles: LegacyControllerProfile[];
  schemaVersion: number;
  shortcuts: ControllerShortcutSetting[];
  systemDefaults: LegacySystemDefault[];
  systemMappingDefaults: SystemMappingDefault[];
}

/** The same as a file of any version holds it: the migration completes it. */
export type StoredControllerSettings = Partial<
  Omit<DesktopControllerSettingsSnapshot, "advanced">
> & { advanced?: Partial<ControllerAdvancedInputSettings> };
