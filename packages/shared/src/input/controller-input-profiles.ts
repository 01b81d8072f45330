/*
 * Ties a device's buttons, axes, chords and keys to abstract controls and builds the two built-in
 * profiles from tables. In the gamepad tables the position of an entry is the button or axis
 * number, so their order is data; the keyboard table names its key codes outright. The bindings of
 * a profile are a plain list in which a control may have several sources and a source several
 * controls, and deduplication drops only repeats of the same pair.
 */
import {
  axisSource,
  buttonSource,
  chordSource,
  type InputBindingSource,
  keySource,
  sourceKey,
} from "./input-binding-source.ts";
import { uniqueBy } from "./unique-by.ts";
import type { ControllerControlId } from "./vocabulary.ts";

export interface ControllerInputBinding {
  controlId: ControllerControlId;
  source: InputBindingSource;
}

/** Which physical input of a device drives each control. */
export interface ControllerInputProfile {
  bindings: ControllerInputBinding[];
  builtIn: boolean;
  id: string;
  maxControllers: number;
  title: string;
}

/** The profile id of a player slot whose profile is chosen automatically. */
export const automaticControllerProfileId = "auto";

/** The control of each button in the standard gamepad layout, by button number. */
// biome-ignore format: reads as a table
export const gamepadButtons: readonly ControllerControlId[] = [
  "faceSouth", "faceEast", "faceWest", "faceNorth",
  "leftBumper", "rightBumper", "leftTrigger", "rightTrigger",
  "select", "start", "leftStickClick", "rightStickClick",
  "dpadUp", "dpadDown", "dpadLeft", "dpadRight",
  "menu",
];

/** The controls of each axis in the standard gamepad layout: its negative and its positive half. */
export const gamepadAxes: readonly [ControllerControlId, ControllerControlId][] = [
  ["leftStickLeft", "leftStickRight"],
  ["leftStickUp", "leftStickDown"],
  ["rightStickLeft", "rightStickRight"],
  ["rightStickUp", "rightStickDown"],
];

// biome-ignore format: reads as a table
export const keyboardBindings: readonly [code: string, controlId: ControllerControlId][] = [
  ["ArrowUp", "dpadUp"],
  ["ArrowDown", "dpadDown"],
  ["ArrowLeft", "dpadLeft"],
  ["ArrowRight", "dpadRight"],
  ["ArrowUp", "leftStickUp"],
  ["ArrowDown", "leftStickDown"],
  ["ArrowLeft", "leftStickLeft"],
  ["ArrowRight", "leftStickRight"],
  ["KeyZ", "faceSouth"],
  ["Space", "faceSouth"],
  ["KeyX", "faceEast"],
  ["KeyA", "faceWest"],
  ["KeyS", "faceNorth"],
  ["KeyQ", "leftBumper"],
  ["KeyW", "rightBumper"],
  ["KeyE", "leftTrigger"],
  ["KeyR", "rightTrigger"],
  ["KeyI", "rightStickUp"],
  ["KeyK", "rightStickDown"],
  ["KeyJ", "rightStickLeft"],
  ["KeyL", "rightStickRight"],
  ["ShiftLeft", "select"],
  ["ShiftRight", "select"],
  ["Enter", "start"],
  ["Escape", "menu"],
];

/**
 * Button 8 is select and button 9 is start, so the two held together give menu, besides button 16,
 * which is menu itself. Each axis yields two bindings: axis 0 is leftStickLeft in direction -1 and
 * leftStickRight in direction 1.
 */
export const standardControllerInputProfile: ControllerInputProfile = {
  bindings: [
    ...gamepadButtons.map((controlId, index) => ({ controlId, source: buttonSource(index) })),
    { controlId: "menu", source: chordSource(8, 9) },
    ...gamepadAxes.flatMap(([negative, positive], index) => [
      { controlId: negative, source: axisSource(index, -1) },
      { controlId: positive, source: axisSource(index, 1) },
    ]),
  ],
  builtIn: true,
  id: "standard",
  maxControllers: 4,
  title: "Standard Gamepad",
};

/**
 * An arrow key gives two bindings with the same source, ArrowUp for instance dpadUp and
 * leftStickUp, while KeyZ and Space both lead to faceSouth.
 */
export const keyboardControllerInputProfile: ControllerInputProfile = {
  bindings: keyboardBindings.map(([code, controlId]) => ({ controlId, source: keySource(code) })),
  builtIn: true,
  id: "keyboard",
  maxControllers: 1,
  title: "Keyboard",
};

export const defaultControllerInputProfiles: readonly ControllerInputProfile[] = [
  standardControllerInputProfile,
  keyboardControllerInputProfile,
];

export function dedupeControllerBindings(
  bindings: readonly ControllerInputBinding[],
): ControllerInputBinding[] {
  // Control and source together form the key, so faceSouth on two buttons stays as two bindings,
  // while the same button given twice for it becomes one.
  return uniqueBy(bindings, ({ controlId, source }) => `${controlId}:${sourceKey(source)}`);
}
