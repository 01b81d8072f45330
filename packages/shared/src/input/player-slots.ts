/*
 * Decides which player each controller serves, as main or second input, and which profile reads
 * it. The assigning functions take settings and return new ones, leaving the given ones unchanged.
 * An assignment looks up the controller's profile, takes the controller out of its slot and then
 * writes it into the new one, so the profile survives the move. Controllers are compared by a
 * match that also accepts older stored ids, so comparing ids with === here would lose some places.
 */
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

/** A player's main input, or the second one. */
export type ControllerRole = "primary" | "backup";

/** Whom a controller is stored to serve, and how its buttons are read. */
export interface ControllerPlace {
  controllerId: ControllerDeviceId;
  playerIndex: number;
  /**
   * The role's own profile, else the slot's shared one, else the automatic one.
   */
  profileId: string;
  role: ControllerRole;
}

/**
 * Spread over a slot to empty the role. The profile becomes the automatic one and not null,
 * because null would let the slot's shared profileId show through.
 */
const noPrimary = { primaryControllerId: null, primaryProfileId: automaticControllerProfileId };
const noBackup = { backupControllerId: null, backupProfileId: automaticControllerProfileId };

/** Main inputs first, each in the order of the players. */
export function listControllerPlaces({
  playerAssignments,
}: Pick<DesktopControllerSettingsSnapshot, "playerAssignments">): ControllerPlace[] {
  const places = (["primary", "backup"] as const).flatMap((role) =>
    playerAssignments.map(({ playerIndex, ...slot }) => ({
      controllerId: slot[`${role}ControllerId`],
      playerIndex,
      profileId: slot[`${role}ProfileId`] ?? slot.profileId ?? automaticControllerProfileId,
      role,
    })),
  );
  // Roles without a controller are dropped here, so each place that is returned has an id.
  return places.filter((place): place is ControllerPlace => Boolean(place.controllerId));
}

/** Makes a controller a player's main input, or clears it; two players' pads trade places. */
export function assignControllerToPlayerSlot(
  settings: DesktopControllerSettingsSnapshot,
  controllerId: ControllerDeviceId | null,
  playerIndex: number,
): DesktopControllerSettingsSnapshot {
  const slots = normalizeSlots(settings);
  // Read from the settings as they came in, because taking the controller out of its slot resets
  // the profile there.
  const profileId = findProfileId(settings, controllerId);
  const target = slots.find((slot) => slot.playerIndex === playerIndex);
  const previous = slots.find(
    (slot) =>
      isSameController(slot.primaryControllerId, controllerId) ||
      isSameController(slot.backupControllerId, controllerId),
  );
  const displacedId = target?.primaryControllerId;
  // Only two different pads trade places. A keyboard that takes over from a pad moves it to second
  // input instead, and a pad chosen again for its own slot displaces nobody.
  const isSwap =
    isPadDeviceId(controllerId) &&
    isPadDeviceId(displacedId) &&
    !isSameController(displacedId, controllerId);

  // Slots are told apart by identity, so target and previous must come from this same normalized
  // list. An index that no player has, such as 7, gives no target, and the controller just loses
  // its place.
  const playerAssignments = slots.map((slot) => {
    const freed = withoutController(slot, controllerId);
    if (slot === target) return withPrimary(freed, controllerId, profileId);
    // The displaced pad goes to the slot that the controller left, unless another pad is still the
    // main input there. With A in slot 0 and C+B in slot 1, moving B to slot 0 leaves C alone and
    // A without a place.
    if (slot !== previous || !isSwap || isPadDeviceId(freed.primaryControllerId)) return freed;
    return withPrimary(freed, displacedId, findProfileId(settings, displacedId));
  });
  return { ...settings, playerAssignments };
}

/** Makes a controller a player's second input, or nobody's. What was there has no place any more. */
export function assignBackupToPlayerSlot(
  settings: DesktopControllerSettingsSnapshot,
  controllerId: ControllerDeviceId,
  playerIndex: number | null,
): DesktopControllerSettingsSnapshot {
  const backup = {
    backupControllerId: controllerId,
    backupProfileId: findProfileId(settings, controllerId),
  };
  // The controller is taken out of each slot first, so it cannot be main and second input at once.
  // Spreading false adds nothing, which leaves the other slots as they are.
  const playerAssignments = normalizeSlots(settings).map((slot) => ({
    ...withoutController(slot, controllerId),
    ...(slot.playerIndex === playerIndex && backup),
  }));
  return { ...settings, playerAssignments };
}

/** Chooses how a controller that has a place is read. */
export function assignControllerProfile(
  settings: DesktopControllerSettingsSnapshot,
  controllerId: ControllerDeviceId,
  profileId: string,
): DesktopControllerSettingsSnapshot {
  // Works on the stored slots as they are and adds none; without a matching slot the profile is
  // not stored.
  const playerAssignments = settings.playerAssignments.map((slot) => ({
    ...slot,
    ...(isSameController(slot.primaryControllerId, controllerId) && {
      primaryProfileId: profileId,
    }),
    ...(isSameController(slot.backupControllerId, controllerId) && { backupProfileId: profileId }),
  }));
  return { ...settings, playerAssignments };
}

/** The profile goes with the controller to its new place. */
function findProfileId(
  settings: DesktopControllerSettingsSnapshot,
  controllerId: ControllerDeviceId | null | undefined,
): string {
  // Main inputs are listed first, so a main place wins over a second one.
  const place = listControllerPlaces(settings).find((it) =>
    isSameController(it.controllerId, controllerId),
  );
  return place?.profileId ?? automaticControllerProfileId;
}

/**
 * Gives one slot for each player, in the order of the players. Missing ones are filled in empty,
 * of two with the same index the first counts, and indexes outside the known players are dropped.
 */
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

/**
 * Empties the role that holds the controller, looking at the main input first. A slot without the
 * controller comes back as the same object.
 */
function withoutController(
  slot: ControllerPlayerAssignment,
  controllerId: ControllerDeviceId | null,
): ControllerPlayerAssignment {
  if (isSameController(slot.primaryControllerId, controllerId)) return { ...slot, ...noPrimary };
  if (isSameController(slot.backupControllerId, controllerId)) return { ...slot, ...noBackup };
  return slot;
}

/** Of keyboard and pad both go on playing: what was the main input becomes the second one. */
function withPrimary(
  slot: ControllerPlayerAssignment,
  controllerId: ControllerDeviceId | null,
  primaryProfileId: string,
): ControllerPlayerAssignment {
  // Clearing the main input does not move the second one up.
  if (!controllerId) return { ...slot, ...noPrimary };
  const isOfOtherKind =
    slot.primaryControllerId &&
    isPadDeviceId(slot.primaryControllerId) !== isPadDeviceId(controllerId);
  // This replaces an earlier second input: with keyboard+B, a new main pad A gives A+keyboard, and
  // B has no place left in the slot.
  const movesDown = isOfOtherKind && {
    backupControllerId: slot.primaryControllerId,
    backupProfileId: slot.primaryProfileId ?? slot.profileId,
  };
  // The new main input is written last, after the old one was copied down from the slot.
  return { ...slot, ...movesDown, primaryControllerId: controllerId, primaryProfileId };
}
