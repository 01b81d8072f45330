/*
 * Derives the rows and choices of the controllers panel: who can play on a console, with what, and
 * which controller comes next. Nothing is kept here. The rows come from the saved assignments
 * combined with the connected controllers, and the id resolved from the options is for the caller
 * to store.
 */
import {
  type ControllerDeviceId,
  controllerPlayerIndexes,
  type DesktopControllerSettingsSnapshot,
  findUniqueControllerDeviceIdMatch,
  rememberControllers,
} from "@retrovane/shared/input";
import { type PlatformId, platformTraits } from "@retrovane/shared/platform";
import {
  type ControllerDeviceDescriptor,
  numberEqualLabels,
} from "../../controllers/controller-descriptor.ts";

export interface ControllerAssignmentOption {
  label: string;
  statusLabel: string;
  value: ControllerDeviceId;
}

export interface PlayerRow {
  /** A connected controller, "keyboard", one that is away, or none. */
  controllerId: ControllerDeviceId | undefined;
  hasKeyboard: boolean;
  playerIndex: number;
}

/** The players that a console has room for. */
export function resolveControllerPlayerIndexesForPlatform(
  platformId: PlatformId,
): readonly number[] {
  // A playerCount beyond the list gives the whole list, not an error.
  return controllerPlayerIndexes.slice(0, platformTraits[platformId].playerCount);
}

export function createControllerAssignmentOptions(
  controllers: readonly ControllerDeviceDescriptor[],
): ControllerAssignmentOption[] {
  const labels = numberEqualLabels(controllers);
  return controllers.map(({ batteryLabel, id, label, transport }, index) => {
    const status = transport.toUpperCase();
    return {
      label: labels[index] ?? label,
      statusLabel: batteryLabel ? `${status} · ${batteryLabel}` : status,
      value: id,
    };
  });
}

/** The players of a console with what they play with. */
export function createPlayerRows(
  platformId: PlatformId,
  settings: DesktopControllerSettingsSnapshot,
  connectedControllers: readonly ControllerDeviceDescriptor[],
): PlayerRow[] {
  const { playerAssignments } = rememberControllers(settings, connectedControllers);
  return resolveControllerPlayerIndexesForPlatform(platformId).map((playerIndex) => {
    // A player without an assignment has no slot, and so neither a controller nor the keyboard.
    const slot = playerAssignments.find((it) => it.playerIndex === playerIndex);
    // The id of the connected controller is preferred to the saved one, so that the row's id is
    // found among the options. One that is away keeps its saved id.
    const connected = findUniqueControllerDeviceIdMatch(
      slot?.primaryControllerId,
      connectedControllers,
      ({ id }) => id,
    );
    return {
      controllerId: connected?.id ?? slot?.primaryControllerId ?? undefined,
      hasKeyboard: [slot?.backupControllerId, slot?.primaryControllerId].includes("keyboard"),
      playerIndex,
    };
  });
}

/** From a controller that isn't among the options it goes to the first or the last one. */
export function resolveNextControllerAssignmentValue(
  currentValue: ControllerDeviceId | undefined,
  direction: 1 | -1,
  options: readonly ControllerAssignmentOption[],
): ControllerDeviceId | undefined {
  const current = options.findIndex(({ value }) => value === currentValue);
  if (current === -1) return options.at(direction === 1 ? 0 : -1)?.value;
  // With three options, left from 0 gives -1 % 3 = -1, the last for at(); right from 2 gives 3 % 3
  // = 0.
  return options.at((current + direction) % options.length)?.value;
}
