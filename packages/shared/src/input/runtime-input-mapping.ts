/*
 * Turns the controller settings into flat lists of bindings for the page's input reader. It first
 * settles which devices each of the four players holds and which core bindings go with each, then
 * joins two tables on the controller control: core bindings lead from it to a system control, and
 * the controller profile leads from it to physical sources. Gameplay and shortcut bindings come
 * from that same device list, while menu bindings are worked out from the settings on their own.
 * Duplicates are removed last, by a text key, and no state is kept here between calls.
 */
import { findUniqueControllerDeviceIdMatch, isPadDeviceId } from "./controller-device-id.ts";
import type { ControllerInputProfile } from "./controller-input-profiles.ts";
import {
  resolveControllerProfile,
  resolveKeyboardProfile,
  resolveStandardProfile,
} from "./controller-profile-resolution.ts";
import type {
  ControllerDeviceId,
  ControllerPlayerAssignment,
  DesktopControllerSettingsSnapshot,
} from "./controller-settings.ts";
import type { CoreInputBinding } from "./core-input-mapping-profiles.ts";
import {
  resolveCoreInputMappingProfileForController,
  resolveCoreInputMappingProfileForPlatform,
} from "./core-mapping-resolution.ts";
import { type InputBindingSource, keySource, sourceKey } from "./input-binding-source.ts";
import type {
  DesktopInputMappingProfile,
  GameplayInputBinding,
  MenuInputBinding,
  TemporaryCoreMappingOverride,
} from "./input-mapping-profile.ts";
import { listControllerPlaces } from "./player-slots.ts";
import {
  mapSystemControlToEmulatorAnalogTarget,
  mapSystemControlToEmulatorButtonId,
} from "./system-controls.ts";
import { uniqueBy } from "./unique-by.ts";
import {
  type ControllerControlId,
  controllerPlayerIndexes,
  type EmulatorButtonId,
  type MenuActionId,
} from "./vocabulary.ts";

/** The buttons that combine with Menu sit in the same place on every console. */
// biome-ignore format: reads as a table
export const shortcutControlBindings: readonly [ControllerControlId, EmulatorButtonId][] = [
  ["dpadUp", "up"], ["dpadDown", "down"], ["dpadLeft", "left"], ["dpadRight", "right"],
  ["leftStickUp", "up"], ["leftStickDown", "down"], ["leftStickLeft", "left"], ["leftStickRight", "right"],
  ["faceEast", "a"], ["faceSouth", "b"], ["faceNorth", "x"], ["faceWest", "y"],
  ["leftBumper", "l"], ["rightBumper", "r"], ["leftTrigger", "l2"], ["rightTrigger", "r2"],
  ["leftStickClick", "l3"], ["rightStickClick", "r3"],
  ["select", "select"], ["start", "start"],
];

/**
 * Pads and the keyboard need separate columns: on a pad faceSouth confirms and faceEast goes back,
 * while on the keyboard the keys bound to start and select do so, with Backspace added in
 * createMenuBindings. A pad may have several controls for one action, the keyboard has one.
 */
const menuControls: readonly {
  actionId: MenuActionId;
  keyboard: ControllerControlId;
  pad: ControllerControlId[];
}[] = [
  { actionId: "up", keyboard: "dpadUp", pad: ["dpadUp", "leftStickUp"] },
  { actionId: "down", keyboard: "dpadDown", pad: ["dpadDown", "leftStickDown"] },
  { actionId: "left", keyboard: "dpadLeft", pad: ["dpadLeft", "leftStickLeft"] },
  { actionId: "right", keyboard: "dpadRight", pad: ["dpadRight", "leftStickRight"] },
  { actionId: "confirm", keyboard: "start", pad: ["faceSouth", "start"] },
  { actionId: "back", keyboard: "select", pad: ["faceEast", "select"] },
  // Which of the two is called Y depends on the pad's maker.
  { actionId: "secondary", keyboard: "faceWest", pad: ["faceWest", "faceNorth"] },
  { actionId: "toggleMenu", keyboard: "menu", pad: ["menu"] },
];

/** What the page's input reader needs while a platform is played. */
export function composeRuntimeInputMappingProfile(
  settings: DesktopControllerSettingsSnapshot,
  platformId: string | null,
  overrides: readonly TemporaryCoreMappingOverride[] = [],
): DesktopInputMappingProfile {
  const coreProfile = resolveCoreInputMappingProfileForPlatform(settings, platformId);
  // The platform's bindings passed here serve only pads without a fixed id; a device with an id
  // has its own mapping looked up in resolveInput.
  const inputs = resolvePlayerInputs(settings, platformId, coreProfile.bindings, overrides);
  return {
    gameplayBindings: dedupeGameplayBindings(inputs.flatMap(createGameplayBindings)),
    id: `runtime:${coreProfile.id}:${platformId || "default"}`,
    maxControllers: 4,
    menuBindings: createMenuBindings(settings),
    shortcutBindings: dedupeGameplayBindings(inputs.flatMap(createShortcutBindings)),
    title: `${coreProfile.title} Runtime Mapping`,
  };
}

/** One device in a player's hands. */
interface PlayerInput {
  /**
   * Leads from controller controls to system controls, with a temporary override already put in
   * place of the stored mapping.
   */
  coreBindings: readonly CoreInputBinding[];
  playerIndex: number;
  profile: ControllerInputProfile;
}

/**
 * A player can yield several inputs: a primary and a backup device both work at the same time.
 * With no assignments at all the result has five entries, one open pad for each of the four
 * players and the keyboard for player 0.
 */
function resolvePlayerInputs(
  settings: DesktopControllerSettingsSnapshot,
  platformId: string | null,
  platformBindings: readonly CoreInputBinding[],
  overrides: readonly TemporaryCoreMappingOverride[],
): PlayerInput[] {
  // Gathered over all slots because the two questions asked of it below, whether a pad is assigned
  // and whether the keyboard is, concern everybody and not one player.
  const assignedIds = settings.playerAssignments.flatMap((slot) => [
    slot.primaryControllerId,
    slot.backupControllerId,
  ]);
  // Overrides for other systems drop out here, so the lookups below compare only player and
  // device.
  const platformOverrides = overrides.filter(({ systemId }) => systemId === platformId);
  const standardProfile = resolveStandardProfile(settings);

  const resolveInput = (
    playerIndex: number,
    controllerId: ControllerDeviceId | null | undefined,
    profileId: string | null | undefined,
  ): PlayerInput[] => {
    // An unfilled place in a slot gives an empty list, which lets the caller spread the result
    // without a check.
    if (!controllerId) return [];
    const profile = resolveControllerProfile(settings, profileId, controllerId);
    // A matching override replaces the stored mapping as a whole; the two are not merged. The
    // stored mapping is resolved only if no override matches.
    const { bindings } =
      findUniqueControllerDeviceIdMatch(
        controllerId,
        platformOverrides.filter((it) => it.playerIndex === playerIndex),
        (it) => it.controllerId,
      ) ?? resolveCoreInputMappingProfileForController(settings, platformId, controllerId);
    return [{ coreBindings: bindings, playerIndex, profile }];
  };

  /** Serves whichever pad the player holds, so an override made for that pad counts too. */
  const resolveAnyPad = (playerIndex: number): PlayerInput => {
    // The last match counts, so a later override in the list beats an earlier one for the same
    // player.
    const override = platformOverrides.findLast(
      (it) => it.playerIndex === playerIndex && isPadDeviceId(it.controllerId),
    );
    const coreBindings = override?.bindings ?? platformBindings;
    return { coreBindings, playerIndex, profile: standardProfile };
  };

  const inputs = controllerPlayerIndexes.flatMap((playerIndex) => {
    const slot = settings.playerAssignments.find((it) => it.playerIndex === playerIndex);
    // Without a slot the player gets an open pad at once; the test on assignedIds below applies
    // only to players who have a slot.
    if (!slot) return [resolveAnyPad(playerIndex)];
    return [
      ...resolveInput(
        playerIndex,
        slot.primaryControllerId,
        slot.primaryProfileId ?? slot.profileId,
      ),
      ...resolveInput(playerIndex, slot.backupControllerId, slot.backupProfileId ?? slot.profileId),
      // Until a pad is assigned, pads play in the order in which they were connected.
      ...(assignedIds.some(isPadDeviceId) ? [] : [resolveAnyPad(playerIndex)]),
    ];
  });
  // The keyboard falls to player 0 unless some slot, whoever's it is, already names it. Adding it
  // regardless would let one keyboard play for two players.
  return assignedIds.includes("keyboard")
    ? inputs
    : [...inputs, ...resolveInput(0, "keyboard", "keyboard")];
}

/**
 * Makes one binding for each source of each mapped control. If faceSouth is mapped to psCross and
 * the profile binds two sources to faceSouth, two bindings result, both pressing button b for this
 * player.
 */
function createGameplayBindings({
  coreBindings,
  playerIndex,
  profile,
}: PlayerInput): GameplayInputBinding[] {
  return coreBindings.flatMap(({ controllerControlId, systemControlId }) => {
    const buttonId = mapSystemControlToEmulatorButtonId(systemControlId);
    // A system control that the button table does not know is skipped, and the remaining bindings
    // still work.
    if (!buttonId) return [];
    const analogTarget = mapSystemControlToEmulatorAnalogTarget(systemControlId);
    return listSources(profile, controllerControlId).map((source) => ({
      analogTarget,
      buttonId,
      playerIndex,
      source,
    }));
  });
}

/**
 * Reads the profile but not the core bindings, so remapping a game's buttons leaves the shortcuts
 * in place: faceSouth stays b whatever it does in the game.
 */
function createShortcutBindings({ playerIndex, profile }: PlayerInput): GameplayInputBinding[] {
  return shortcutControlBindings.flatMap(([controlId, buttonId]) =>
    listSources(profile, controlId).map((source) => ({ buttonId, playerIndex, source })),
  );
}

/**
 * Gives an empty list for a control that the profile leaves unbound, so the callers' flatMap
 * simply produces nothing for it.
 */
function listSources(
  { bindings }: ControllerInputProfile,
  controlId: ControllerControlId,
): InputBindingSource[] {
  return bindings.filter((it) => it.controlId === controlId).map(({ source }) => source);
}

/** Assigned pads steer the menu for their player; without any, every pad does. The keyboard always does. */
export function createMenuBindings(
  settings: DesktopControllerSettingsSnapshot,
): MenuInputBinding[] {
  const padBindings = settings.playerAssignments.flatMap((slot) =>
    createPadMenuBindings(settings, slot),
  );
  // Two keyboard profiles can be involved: this one supplies the steering keys, while menuKeys
  // come from the profile of the place that the keyboard holds among the players.
  const keyboard = resolveKeyboardProfile(settings);
  const place = listControllerPlaces(settings).find((it) => it.controllerId === "keyboard");
  const menuKeys = listSources(
    resolveControllerProfile(settings, place?.profileId, "keyboard"),
    "menu",
  );
  // A key that opens the menu must not also steer in it. If menuKeys contains Backspace, the back
  // binding for it is filtered out and the key only toggles the menu.
  const isFree = ({ source }: MenuInputBinding) =>
    !menuKeys.some((key) => sourceKey(key) === sourceKey(source));
  const keyboardBindings: MenuInputBinding[] = [
    ...menuControls.flatMap(({ actionId, keyboard: controlId }) =>
      listSources(keyboard, controlId).map((source) => ({ actionId, source })),
    ),
    { actionId: "back", source: keySource("Backspace") },
  ];
  // The standard profile steps in whenever padBindings is empty, which also happens if the
  // assigned pads' profiles bind none of the menu controls. Its bindings carry no controller id
  // and no player index.
  return dedupeMenuBindings([
    ...(padBindings.length > 0
      ? padBindings
      : createProfileMenuBindings(resolveStandardProfile(settings))),
    ...keyboardBindings.filter(isFree),
    ...menuKeys.map((source): MenuInputBinding => ({ actionId: "toggleMenu", source })),
  ]);
}

/**
 * Only one pad per slot steers: the primary if it is a pad, otherwise the backup. With the
 * keyboard as primary the backup pad steers; with two pads the backup does not.
 */
function createPadMenuBindings(
  settings: DesktopControllerSettingsSnapshot,
  slot: ControllerPlayerAssignment,
): MenuInputBinding[] {
  const [controllerId, profileId] = isPadDeviceId(slot.primaryControllerId)
    ? [slot.primaryControllerId, slot.primaryProfileId]
    : [slot.backupControllerId, slot.backupProfileId];
  if (!isPadDeviceId(controllerId)) return [];
  // The profile of the place itself goes before the slot's common one, the same order as in
  // resolvePlayerInputs.
  const profile = resolveControllerProfile(settings, profileId ?? slot.profileId, controllerId);
  return createProfileMenuBindings(profile, { controllerId, playerIndex: slot.playerIndex });
}

function createProfileMenuBindings(
  profile: ControllerInputProfile,
  origin: { controllerId?: ControllerDeviceId; playerIndex?: number } = {},
): MenuInputBinding[] {
  return menuControls.flatMap(({ actionId, pad }) =>
    pad.flatMap((controlId) =>
      listSources(profile, controlId).map((source) => ({ actionId, ...origin, source })),
    ),
  );
}

/**
 * The first of equal bindings stays. Targets are compared by their JSON text, which depends on
 * member order, so they must come from the sorted rows of system-controls.ts. If one key is bound
 * to both dpadUp and leftStickUp, the two shortcut bindings for up become one, whereas a plain
 * button and a stick target on the same source stay apart.
 */
export function dedupeGameplayBindings(
  bindings: readonly GameplayInputBinding[],
): GameplayInputBinding[] {
  return uniqueBy(bindings, ({ analogTarget, buttonId, playerIndex, source }) =>
    [
      playerIndex,
      buttonId,
      analogTarget ? JSON.stringify(analogTarget) : "button",
      sourceKey(source),
    ].join(":"),
  );
}

/** Two players with equal pads keep a binding each. */
export function dedupeMenuBindings(bindings: readonly MenuInputBinding[]): MenuInputBinding[] {
  // An absent id or index adds no text but keeps its colon, so a confirm binding without origin
  // has a key starting with confirm::: and stays distinct from one tied to a player.
  return uniqueBy(bindings, ({ actionId, controllerId, playerIndex, source }) =>
    [actionId, controllerId, playerIndex, sourceKey(source)].join(":"),
  );
}
