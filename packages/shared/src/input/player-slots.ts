import {
  isPadDeviceId,
  controllerDeviceIdsExactOrStableLegacyMatch as isSameController,
} from "./controller-device-id.ts";
import { automaticControllerProfileId } from "./controller-input-profiles.ts";
import type {
  ControllerDeviceId,
  ControllerPlayerAssignment,
  DesktopControllerSettingsSnapshot,
} from "./controller-settings.ts";
import { controllerPlayerIndexes } from "./vocabulary.ts";

const noPrimary = { primaryControllerId: null, primaryProfileId: automaticControllerProfileId };
const noBackup = { backupControllerId: null, backupProfileId: automaticControllerProfileId };
const keyboardAsPrimary = { primaryControllerId: "keyboard", primaryProfileId: "keyboard" };
const keyboardAsBackup = { backupControllerId: "keyboard", backupProfileId: "keyboard" };

/** Makes a controller a player's main input, or clears it; two players' pads trade places. */
export function assignControllerToPlayerSlot(
  settings: DesktopControllerSettingsSnapshot,
  controllerId: ControllerDeviceId | null,
  playerIndex: number,
): DesktopControllerSettingsSnapshot {
  const slots = normalizeSlots(settings);
  const target = slots.find((slot) => slot.playerIndex === playerIndex);
  const previous = slots.find(
    (slot) =>
      isSameController(slot.primaryControllerId, controllerId) ||
      isSameController(slot.backupControllerId, controllerId),
  );
  const displacedId = target?.primaryControllerId;
  const isSwap =
    isPadDeviceId(controllerId) &&
    isPadDeviceId(displacedId) &&
    !isSameController(displacedId, controllerId);

  const playerAssignments = slots.map((slot) => {
    const freed = withoutController(slot, controllerId);
    if (slot === target) return withPrimary(freed, controllerId);
    if (slot !== previous || !isSwap || isPadDeviceId(freed.primaryControllerId)) return freed;
    return {
      ...withPrimary(freed, displacedId),
      primaryProfileId: target?.primaryProfileId ?? target?.profileId,
    };
  });
  return { ...settings, playerAssignments };
}

/** Gives the keyboard to one player as the second input, or to nobody. */
export function assignKeyboardBackupToPlayerSlot(
  settings: DesktopControllerSettingsSnapshot,
  playerIndex: number | null,
): DesktopControllerSettingsSnapshot {
  const playerAssignments = normalizeSlots(settings).map((slot) => ({
    ...slot,
    ...(slot.primaryControllerId === "keyboard" && noPrimary),
    ...(slot.backupControllerId === "keyboard" && noBackup),
    ...(slot.playerIndex === playerIndex && keyboardAsBackup),
  }));
  return { ...settings, playerAssignments };
}

function normalizeSlots({
  playerAssignments,
}: DesktopControllerSettingsSnapshot): ControllerPlayerAssignment[] {
  return controllerPlayerIndexes.map(
    (playerIndex) =>
      playerAssignments.find((slot) => slot.playerIndex === playerIndex) ?? {
        ...noBackup,
        playerIndex,
        ...noPrimary,
        profileId: automaticControllerProfileId,
      },
  );
}

function withoutController(
  slot: ControllerPlayerAssignment,
  controllerId: ControllerDeviceId | null,
): ControllerPlayerAssignment {
  if (isSameController(slot.primaryControllerId, controllerId)) return { ...slot, ...noPrimary };
  if (isSameController(slot.backupControllerId, controllerId)) return { ...slot, ...noBackup };
  return slot;
}

function withPrimary(
  slot: ControllerPlayerAssignment,
  controllerId: ControllerDeviceId | null,
): ControllerPlayerAssignment {
  if (!controllerId) return { ...slot, ...noPrimary };
  if (controllerId === "keyboard") return { ...slot, ...keyboardAsPrimary };
  const keyboardMovesDown = slot.primaryControllerId === "keyboard" && {
    backupControllerId: "keyboard",
    backupProfileId: slot.primaryProfileId ?? "keyboard",
  };
  return {
    ...slot,
    ...keyboardMovesDown,
    primaryControllerId: controllerId,
    primaryProfileId: automaticControllerProfileId,
  };
}
