import {
  assignControllerToPlayerSlot,
  controllerPlayerIndexes,
  type DesktopControllerSettingsSnapshot,
  isPadDeviceId,
} from "@retrovane/shared/input";
import type { ControllerDeviceDescriptor } from "./controller-descriptor.ts";

/**
 * Until a pad is assigned, pads play in the order in which they were connected. This writes it down,
 * so that assigning the first one takes no other out of the game.
 */
export function assignPadsInPlay(
  settings: DesktopControllerSettingsSnapshot,
  controllers: readonly ControllerDeviceDescriptor[],
): DesktopControllerSettingsSnapshot {
  const hasPad = settings.playerAssignments.some(
    (slot) => isPadDeviceId(slot.primaryControllerId) || isPadDeviceId(slot.backupControllerId),
  );
  if (hasPad) return settings;
  return controllers
    .slice(0, controllerPlayerIndexes.length)
    .reduce(
      (assigned, { id }, index) => assignControllerToPlayerSlot(assigned, id, index),
      settings,
    );
}
