/*
 * Checks the way from a raw input to a stored mapping: noticing what was newly pressed, finding
 * which control it drives, and binding it in a controller profile or a console's mapping. Results
 * are often passed through the migration again, as stored settings are, to show that nothing is
 * lost on the way. Shortcuts are covered too, both which keys run them and how conflicts are
 * refused. The tests share one default snapshot and build changed copies from it.
 */
import {
  axisSource,
  buttonSource,
  type ControllerControlId,
  type ControllerInputProfile,
  chordSource,
  defaultSystemInputDescriptors,
  hatButtons,
  type InputBindingSource,
  keySource,
  migrateDesktopControllerSettingsSnapshot,
  resolveControllerProfile,
  resolveCoreInputMappingProfileForPlatform,
  standardControllerInputProfile,
} from "@retrovane/shared/input";
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import { expect, test } from "vitest";
import type { Pad } from "../gameplay-input/gamepads.ts";
import {
  captureProfileMapping,
  createControllerProfile,
  listProfileMappingGroups,
  saveProfile,
} from "./button-profiles.ts";
import { NewInputs } from "./capture/new-inputs.ts";
import {
  bindSystemControl,
  createControllerMapping,
  createSystemControlMappingLabel,
  createSystemMappingTargets,
  deleteControllerMapping,
  findControllerMapping,
  resolveControllerControlId,
  saveControllerMapping,
  saveDefaultMapping,
} from "./console-mappings.ts";
import { findShortcutConflicts, isShortcutKey, saveShortcut } from "./shortcuts.ts";

/**
 * Shared by the tests below, so the functions under test must return new settings; one that
 * altered this object would disturb the others.
 */
const settings = migrateDesktopControllerSettingsSnapshot({});

/**
 * Takes the indexes of the pressed buttons and spreads them over 17 flags: [2, 5] gives true at 2
 * and 5 and false elsewhere.
 */
const padWith = (buttons: number[], axes: number[] = []): Pad => ({
  axes,
  buttons: Array.from({ length: 17 }, (_, index) => buttons.includes(index)),
  deviceId: "0:Pad",
  ignoredButtons: new Set(),
});

// Each row has a title, the successive readings of one pad, and what is expected from the second
// reading on. The first reading only sets what counts as rest, so there is one expectation fewer
// than there are readings.
test.each<[string, Pad[], (InputBindingSource | undefined)[]]>([
  [
    "a held button counts once it is pressed again",
    [padWith([0]), padWith([0]), padWith([]), padWith([0]), padWith([0])],
    [undefined, undefined, buttonSource(0), undefined],
  ],
  [
    "a stick that drifts isn't moved",
    [padWith([], [0.3]), padWith([], [0.45]), padWith([], [0.56])],
    [undefined, axisSource(0, 1)],
  ],
  [
    "a trigger that rests at its end counts when it is pulled",
    [padWith([], [-1]), padWith([], [-1]), padWith([], [1]), padWith([], [-1])],
    [undefined, axisSource(0, 1), axisSource(0, -1)],
  ],
  [
    "of two buttons pressed together the first counts",
    [padWith([]), padWith([2, 5]), padWith([2, 5])],
    [buttonSource(2), undefined],
  ],
])("%s", (_, [first, ...next], expected) => {
  // One instance reads the whole row, because each answer depends on the readings before it. For
  // the drifting stick, rest is 0.3: 0.45 gives nothing yet, and 0.56 counts as axis 0 in the
  // positive direction.
  const newInputs = new NewInputs([first as Pad]);
  expect(next.map((pad) => newInputs.read([pad])?.source)).toEqual(expected);
});

// The same button can mean different controls: button 0 is faceEast on the pad with vendor 2dc8,
// but faceSouth on an unknown one. Inputs that drive no control give undefined.
test.each([
  ["0:Xbox 360 Controller (STANDARD GAMEPAD Vendor: 045e Product: 028e)", buttonSource(9), "start"],
  ["0:8BitDo SN30 Pro (Vendor: 2dc8 Product: 6001)", buttonSource(0), "faceEast"],
  ["0:Unknown", buttonSource(0), "faceSouth"],
  ["0:Unknown", axisSource(7, 1), undefined],
  ["0:Unknown", buttonSource(16), undefined],
  ["0:Unknown", buttonSource(hatButtons.up), "dpadUp"],
  ["keyboard", keySource("ArrowUp"), "dpadUp"],
  ["0:Unknown", keySource("KeyX"), "faceEast"],
])("on %s %o is %s, as in the game", (controllerId, source, expected) => {
  expect(resolveControllerControlId(settings, controllerId, source)).toBe(expected);
});

test("a key and a button drive one control together; a new key replaces the old one only", () => {
  // The standard profile already has button 1 on faceEast. Key F joins it, then G takes the place
  // of F and leaves the button alone.
  const withKey = captureProfileMapping(standardControllerInputProfile, "faceEast", keySource("F"));
  const mapped = captureProfileMapping(withKey, "faceEast", keySource("G"));
  const sources = mapped.bindings.filter(({ controlId }) => controlId === "faceEast");
  expect(sources.map(({ source }) => source)).toEqual([buttonSource(1), keySource("G")]);
  // Only one input is shown per control, and it is the one captured last: first key G, then X for
  // button 2.
  const readShown = (profile: ControllerInputProfile) =>
    listProfileMappingGroups(profile)[1]?.targets[0];
  expect(readShown(mapped)).toMatchObject({ inputLabel: "G", label: "A Button" });
  const withButton = captureProfileMapping(mapped, "faceEast", buttonSource(2));
  expect(readShown(withButton)).toMatchObject({ inputLabel: "X" });

  const stored = saveProfile(settings, { ...mapped, builtIn: false, id: "mine", title: "Mine" });
  // Migrating stands for reading the file again. The new profile must come back with the same
  // bindings and stand last in both lists.
  const migrated = migrateDesktopControllerSettingsSnapshot(stored);
  expect(migrated.controllerProfiles.at(-1)?.bindings).toEqual(mapped.bindings);
  expect(migrated.profiles.at(-1)).toMatchObject({ id: "mine", title: "Mine" });
});

test("a d-pad that is found as an axis no longer is the button of the standard layout", () => {
  // Unlike a key, an axis replaces the pad input that was there, so the standard button for dpadUp
  // must be gone.
  const mapped = captureProfileMapping(standardControllerInputProfile, "dpadUp", axisSource(7, -1));
  const sources = mapped.bindings.filter(({ controlId }) => controlId === "dpadUp");
  expect(sources.map(({ source }) => source)).toEqual([axisSource(7, -1)]);
});

// With Select on 10 and Start on 11, the chord that opens the menu follows them. With both on
// button 9 there is no chord to press, so the usual 8 and 9 stay. Once button 16 is a direction,
// it must no longer open the menu, and only the chord is left.
test.each<[string, Partial<Record<ControllerControlId, number>>, InputBindingSource[]]>([
  ["its own Select and Start", { select: 10, start: 11 }, [buttonSource(16), chordSource(10, 11)]],
  ["one button for both", { select: 9, start: 9 }, [buttonSource(16), chordSource(8, 9)]],
  ["a direction on Menu's usual button", { dpadLeft: 16 }, [chordSource(8, 9)]],
])("on a pad that is mapped with %s these open the menu", (_, buttons, expected) => {
  // Captures the row's buttons one after the other, each on the profile that the previous capture
  // returned.
  const profile = Object.entries(buttons).reduce(
    (mapped, [controlId, button]) =>
      captureProfileMapping(mapped, controlId as ControllerControlId, buttonSource(button)),
    createControllerProfile("Mine"),
  );
  const { bindings } = resolveControllerProfile(
    saveProfile(settings, profile),
    profile.id,
    "0:Pad",
  );
  const opening = bindings.filter(({ controlId }) => controlId === "menu");
  expect(opening.map(({ source }) => source)).toEqual(expected);
});

test.each([
  ["Digit1", true],
  ["Digit9", false],
  ["KeyX", false],
])("%s runs a shortcut: %s", (code, expected) => {
  // Both kinds of trigger are taken from every shortcut, to reach the case where none is left.
  const cleared = settings.shortcuts.map((it) => ({ ...it, keyboardTrigger: null, trigger: null }));
  expect(isShortcutKey(settings, keySource(code))).toBe(expected);
  // Those without any trigger go on with their first ones.
  expect(isShortcutKey({ ...settings, shortcuts: cleared }, keySource(code))).toBe(expected);
});

test("a console's mapping belongs to a controller, in whatever slot, until it is deleted", () => {
  // The part before the colon is the slot. "3:Pad X" further down is therefore the same controller
  // plugged in elsewhere.
  const owner = { id: "0:Pad X", label: "Pad X" };
  const mapping = bindSystemControl(
    createControllerMapping(settings, owner, "snes"),
    "genericA",
    "start",
  );
  // The id is made of the console, the label in lower case with dashes, and a number.
  expect(mapping.id).toMatch(/^custom-snes-pad-x-\d+$/);
  const stored = saveDefaultMapping(
    saveControllerMapping(settings, owner.id, mapping),
    "snes",
    mapping.id,
  );
  const migrated = migrateDesktopControllerSettingsSnapshot(stored);
  expect(findControllerMapping(migrated, "3:Pad X", "snes")).toEqual(mapping);
  // toMatchObject compares the length of arrays too, so saving from another slot has to replace
  // the assignment and not add a second one.
  expect(saveControllerMapping(migrated, "3:Pad X", mapping)).toMatchObject({
    controllerSystemMappingAssignments: [{ controllerId: "3:Pad X" }],
  });
  // Deleting must also clear what pointed to the mapping: the console falls back to its standard
  // one and no assignment remains.
  const deleted = deleteControllerMapping(migrated, mapping);
  expect(resolveCoreInputMappingProfileForPlatform(deleted, "snes").id).toBe("snes-standard");
  expect(deleted.controllerSystemMappingAssignments).toEqual([]);
});

test("every console offers controls with a name and a prompt", () => {
  for (const { id: systemId } of defaultPlatformDescriptors) {
    const { bindings } = resolveCoreInputMappingProfileForPlatform(settings, systemId);
    const targets = createSystemMappingTargets({ bindings, systemId });
    expect(targets.length).toBeGreaterThan(5);
    expect(targets.filter(({ label, prompt }) => !label || !prompt)).toEqual([]);
    // A Set drops duplicates, so equal sizes mean that no two controls of a console have the same
    // name.
    expect(new Set(targets.map(({ label }) => label)).size).toBe(targets.length);
  }
  expect(defaultSystemInputDescriptors).toHaveLength(defaultPlatformDescriptors.length);
});

// The symbol is put in front only where the label doesn't already say it: "○" and "Circle" give "○
// Circle", but "Z" adds nothing to "Z Trigger".
test.each([
  ["C↑", "C Up", "C Up"],
  ["C↑", "C-Stick Up", "C-Stick Up"],
  ["Z", "Z Trigger", "Z Trigger"],
  ["○", "Circle", "○ Circle"],
  ["-", "Minus", "- Minus"],
  [null, "Start", "Start"],
])("the symbol %s and the label %s give %s", (symbol, label, expected) => {
  expect(createSystemControlMappingLabel({ label, symbol })).toBe(expected);
});

test("two shortcuts never share a button or a key", () => {
  const [, save] = settings.shortcuts;
  // A copy of the save-state shortcut under its own id. It keeps the button and gives up the key,
  // so the button alone causes the conflict.
  const mine = { ...save, custom: true, id: "mine", keyboardTrigger: null } as NonNullable<
    typeof save
  >;
  expect(findShortcutConflicts(settings.shortcuts, mine).button?.id).toBe("save-state");
  // toBe asks for the very same object: a refused shortcut returns the settings untouched. Without
  // its button nothing conflicts, and the shortcut is accepted.
  expect(saveShortcut(settings, mine)).toBe(settings);
  expect(saveShortcut(settings, { ...mine, trigger: null }).shortcuts).toHaveLength(12);
});
