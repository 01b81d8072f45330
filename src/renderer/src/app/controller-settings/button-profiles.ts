/*
 * Turns a controller profile into the groups of controls that can be mapped, and makes changed
 * copies of profiles and settings. The row tables set order and wording, while the bindings of the
 * profile decide which input is shown beside each row. Capturing an input appends its binding at
 * the end, and the listing relies on that order to tell what was mapped last. Saving and deleting
 * keep two lists in step, the current profiles and their legacy form, joined by id. Nothing passed
 * in is modified, so callers have to go on with the returned value.
 */
import {
  type ControllerControlId,
  type ControllerInputBinding,
  type ControllerInputProfile,
  controllerPlayerIndexes,
  type DesktopControllerSettingsSnapshot,
  type InputBindingSource,
  type LegacyControllerProfile,
  shortcutControlBindings,
  sourceKey,
  standardControllerInputProfile,
} from "@retrovane/shared/input";
import { createCapturedControllerInputLabel } from "./input-labels.ts";
import type { MappingGroup, MappingTarget } from "./mapping-targets.ts";

type Settings = DesktopControllerSettingsSnapshot;
type TargetRow = readonly [id: ControllerControlId, label: string, prompt: string];

// biome-ignore-start format: reads as a table
const movement: readonly TargetRow[] = [
  ["leftStickUp", "Left Stick Up", "Move the left stick up."],
  ["leftStickDown", "Left Stick Down", "Move the left stick down."],
  ["leftStickLeft", "Left Stick Left", "Move the left stick left."],
  ["leftStickRight", "Left Stick Right", "Move the left stick right."],
  ["rightStickUp", "Right Stick Up", "Move the right stick up."],
  ["rightStickDown", "Right Stick Down", "Move the right stick down."],
  ["rightStickLeft", "Right Stick Left", "Move the right stick left."],
  ["rightStickRight", "Right Stick Right", "Move the right stick right."],
  ["dpadUp", "D-Pad Up", "Press D-Pad Up."],
  ["dpadDown", "D-Pad Down", "Press D-Pad Down."],
  ["dpadLeft", "D-Pad Left", "Press D-Pad Left."],
  ["dpadRight", "D-Pad Right", "Press D-Pad Right."],
];
/** Named as consoles name them: A is on the right, B below. */
const buttons: readonly TargetRow[] = [
  ["faceEast", "A Button", "Press the button you want to use for A."],
  ["faceSouth", "B Button", "Press the button you want to use for B."],
  ["faceNorth", "X Button", "Press the physical button you want mapped to X."],
  ["faceWest", "Y Button", "Press the physical button you want mapped to Y."],
  ["leftBumper", "L1", "Press the left shoulder or bumper."],
  ["leftTrigger", "L2", "Press or squeeze the left trigger."],
  ["rightBumper", "R1", "Press the right shoulder or bumper."],
  ["rightTrigger", "R2", "Press or squeeze the right trigger."],
  ["leftStickClick", "L3", "Press the left thumbstick straight down until it clicks."],
  ["rightStickClick", "R3", "Press the right thumbstick straight down until it clicks."],
];
const system: readonly TargetRow[] = [
  ["start", "Start", "Press Start."],
  ["select", "Select", "Press Select or Back."],
  [
    "menu",
    "Menu / Pause",
    "Press the button that should open pause. If Home or Capture is not detected, use +, -, a stick click, or another exposed button.",
  ],
];
// biome-ignore-end format: reads as a table

const mappingGroups = [
  {
    description: "Sticks and D-Pad controls for menus and gameplay.",
    rows: movement,
    title: "Movement",
  },
  {
    description: "Main action buttons, shoulder buttons, and triggers.",
    rows: buttons,
    title: "Buttons and Shoulders",
  },
  {
    description: "Start, Select, and the button that opens the pause menu.",
    rows: system,
    title: "System",
  },
];

/**
 * Both D-Pad and left stick count, the right stick doesn't: 8 of the 12 movement rows, then A, B
 * and the 3 system rows make 13. A row added to `movement` or `system` becomes required by itself,
 * one added to `buttons` doesn't.
 */
const requiredControls: readonly ControllerControlId[] = [
  ...movement.map(([id]) => id).filter((id) => !id.startsWith("rightStick")),
  "faceEast",
  "faceSouth",
  ...system.map(([id]) => id),
];

/** The controls of a pad, each with what drives it in the profile. */
export function listProfileMappingGroups(
  profile: ControllerInputProfile,
): MappingGroup<ControllerControlId>[] {
  // `rows` is taken out so that only title and description are spread into the group. A control
  // without a binding keeps its row.
  return mappingGroups.map(({ rows, ...group }) => ({
    ...group,
    targets: rows.map(([id, label, prompt]): MappingTarget<ControllerControlId> => {
      const source = findShownSource(profile, id);
      return {
        id,
        inputLabel: source ? createCapturedControllerInputLabel(source) : "Not mapped",
        isRequired: requiredControls.includes(id),
        label,
        prompt,
        source,
      };
    }),
  }));
}

/**
 * A key where one was mapped last, else what comes to mind first on a pad; never a chord, which is an
 * addition.
 */
function findShownSource(
  profile: ControllerInputProfile,
  controlId: ControllerControlId,
): InputBindingSource | undefined {
  // Filtering keeps the order of the bindings, so the last source is the newest one captured. A
  // control that has nothing but a chord ends up with an empty list and is shown as not mapped.
  const sources = profile.bindings
    .filter((binding) => binding.controlId === controlId)
    .map(({ source }) => source)
    .filter(({ kind }) => kind !== "gamepadButtonChord");
  const last = sources.at(-1);
  // The last source only decides that a key is shown; the one returned is the first key in the
  // list. After a capture there is just one, but a profile may come with several.
  if (last?.kind === "keyboardCode") return sources.find(({ kind }) => kind === last.kind);
  // The directions are spelled out because `leftStickClick` and `rightStickClick` are buttons and
  // must not match.
  const isStick = /^(left|right)Stick(Up|Down|Left|Right)$/.test(controlId);
  const shownKind = isStick ? "gamepadAxis" : "gamepadButton";
  // With an axis and a button bound to `dpadUp` the button is shown; with the axis alone the
  // second search finds it. The last source is no key at this point, so nothing is found only if
  // the list is empty.
  return (
    sources.find(({ kind }) => kind === shownKind) ??
    sources.find(({ kind }) => kind !== "keyboardCode")
  );
}

export function createControllerProfile(title: string): ControllerInputProfile {
  // The id is what saving and deleting go by, so it has to differ from that of every other
  // profile; here the time in milliseconds sets it apart.
  const id = `custom-profile-${Date.now()}`;
  // The copy is shallow: its bindings are the very array of the standard profile, so they must be
  // replaced, never changed in place.
  return { ...standardControllerInputProfile, builtIn: false, id, title };
}

/**
 * A key and a button may both drive one control; a new key replaces only keys, a button also a stick.
 * A button that joins the game is no longer Menu, which would keep it from playing.
 */
export function captureProfileMapping(
  profile: ControllerInputProfile,
  controlId: ControllerControlId,
  source: InputBindingSource,
): ControllerInputProfile {
  // Axes count as buttons, so a stick direction and a button replace each other. Chords keep a
  // kind of their own and survive the capture of a single button.
  const kindOf = ({ kind }: InputBindingSource) =>
    kind === "gamepadAxis" ? "gamepadButton" : kind;
  // Say `faceEast` has button 1 and a key, and Menu has button 3. Capturing button 3 for
  // `faceEast` drops button 1 and Menu's binding but keeps the key. Another control on button 3
  // would keep it too, since only Menu gives way.
  const isReplaced = (binding: ControllerInputBinding) =>
    binding.controlId === controlId
      ? kindOf(binding.source) === kindOf(source)
      : binding.controlId === "menu" &&
        source.kind !== "keyboardCode" &&
        sourceKey(binding.source) === sourceKey(source);
  // The new binding has to come last, because `findShownSource` takes the last one for the newest.
  return {
    ...profile,
    bindings: [
      ...profile.bindings.filter((binding) => !isReplaced(binding)),
      { controlId, source },
    ],
  };
}

export function saveProfile(settings: Settings, profile: ControllerInputProfile): Settings {
  // Both lists are written in one step under the same id, so neither form of the profile falls
  // behind the other.
  return {
    ...settings,
    controllerProfiles: replaceOrAdd(settings.controllerProfiles, profile),
    profiles: replaceOrAdd(settings.profiles, createLegacyControllerProfile(profile)),
  };
}

/** Whoever played with it goes on with the profile that suits the device. */
export function deleteProfile(settings: Settings, profileId: string): Settings {
  // Only the two lists change. Places that name the deleted id still do, so whatever resolves a
  // profile id has to cope with one that is gone.
  return {
    ...settings,
    controllerProfiles: settings.controllerProfiles.filter(({ id }) => id !== profileId),
    profiles: settings.profiles.filter(({ id }) => id !== profileId),
  };
}

export function replaceOrAdd<Item extends { id: string }>(
  items: readonly Item[],
  item: Item,
): Item[] {
  const isNew = !items.some(({ id }) => id === item.id);
  // A known id keeps its position: saving b into a, b, c gives a, b, c with the new b. An unknown
  // one goes to the end.
  return isNew ? [...items, item] : items.map((it) => (it.id === item.id ? item : it));
}

/** The form in which older versions read a profile. */
function createLegacyControllerProfile({
  bindings,
  builtIn,
  id,
  maxControllers,
  title,
}: ControllerInputProfile): LegacyControllerProfile {
  // Entries follow the order of `shortcutControlBindings`, and controls that it doesn't list are
  // left out. A key is written for the first player index only, while other sources get one entry
  // per index, as `slice(0, undefined)` keeps the whole list.
  const gameplayBindings = shortcutControlBindings.flatMap(([controlId, buttonId]) =>
    bindings
      .filter((binding) => binding.controlId === controlId)
      .flatMap(({ source }) =>
        controllerPlayerIndexes
          .slice(0, source.kind === "keyboardCode" ? 1 : undefined)
          .map((playerIndex) => ({ buttonId, playerIndex, source })),
      ),
  );
  return {
    builtIn,
    id,
    inputMappingProfile: { gameplayBindings, id, maxControllers, menuBindings: [], title },
    systemIds: [],
    title,
  };
}
