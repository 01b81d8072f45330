/*
 * Turns the ids and input sources of the controller settings into the text that is shown for them.
 * Fixed tables hold the names, and the functions look them up and fall back to a more general name
 * where a table has no entry. Labels for shortcuts are put together from button and key labels,
 * and a captured input is named by its kind: key, axis, button or chord. Nothing here keeps state.
 */
import {
  type ControllerControlId,
  type ControllerShortcutKeyboardKeyId,
  type ControllerShortcutSetting,
  hatButtons,
  type InputBindingSource,
  type ShortcutTriggerButtonId,
} from "@retrovane/shared/input";
import { createEmulatorButtonLabel } from "../gameplay-input/emulator-input-state.ts";

/**
 * The Record type asks for every control id, so a new control without a name doesn't compile.
 */
const controllerControlLabels: Record<ControllerControlId, string> = {
  dpadUp: "D-Pad Up",
  dpadDown: "D-Pad Down",
  dpadLeft: "D-Pad Left",
  dpadRight: "D-Pad Right",
  faceSouth: "A",
  faceEast: "B",
  faceWest: "X",
  faceNorth: "Y",
  leftBumper: "LB",
  rightBumper: "RB",
  leftTrigger: "LT",
  rightTrigger: "RT",
  leftStickClick: "L3",
  rightStickClick: "R3",
  leftStickUp: "Left Stick Up",
  leftStickDown: "Left Stick Down",
  leftStickLeft: "Left Stick Left",
  leftStickRight: "Left Stick Right",
  rightStickUp: "Right Stick Up",
  rightStickDown: "Right Stick Down",
  rightStickLeft: "Right Stick Left",
  rightStickRight: "Right Stick Right",
  select: "Select",
  start: "Start",
  menu: "Menu",
};

export function createControllerControlLabel(controlId: ControllerControlId): string {
  return controllerControlLabels[controlId];
}

/** Where a pad's button is called otherwise than a console's. */
const shortcutButtonLabels: Partial<Record<ShortcutTriggerButtonId, string>> = {
  up: "D-Pad Up",
  down: "D-Pad Down",
  left: "D-Pad Left",
  right: "D-Pad Right",
  l: "L1",
  r: "R1",
};

export function createShortcutButtonLabel(buttonId: ShortcutTriggerButtonId): string {
  return shortcutButtonLabels[buttonId] ?? createEmulatorButtonLabel(buttonId);
}

/**
 * Shortcuts are shown with the Menu button held: "l" gives "Menu + L1".
 */
export function createControllerShortcutLabel(buttonId: ShortcutTriggerButtonId): string {
  return `Menu + ${createShortcutButtonLabel(buttonId)}`;
}

export function createControllerShortcutKeyboardLabel(
  keyId: ControllerShortcutKeyboardKeyId,
): string {
  // Relies on each of these key ids starting with "Digit": "Digit1" gives "1".
  return keyId.slice("Digit".length);
}

/** What runs a shortcut: the buttons, the key, or both. */
export function createControllerShortcutBindingLabel(
  { keyboardTrigger, trigger }: Pick<ControllerShortcutSetting, "keyboardTrigger" | "trigger">,
  fallback = "Unassigned",
): string {
  const labels = [
    trigger && createControllerShortcutLabel(trigger.buttonId),
    keyboardTrigger && createControllerShortcutKeyboardLabel(keyboardTrigger.keyId),
  ];
  // A trigger that isn't set is filtered out. With both set the result is like "Menu + L1 / 1";
  // with neither, join gives an empty string, which is why the fallback hangs on || and not on ??.
  return labels.filter(Boolean).join(" / ") || fallback;
}

/**
 * Left and right modifiers share a label here, as on the keys themselves.
 */
const namedKeyLabels: Record<string, string> = {
  ArrowDown: "↓",
  ArrowLeft: "←",
  ArrowRight: "→",
  ArrowUp: "↑",
  Backspace: "Bksp",
  CapsLock: "Caps",
  ControlLeft: "Ctrl",
  ControlRight: "Ctrl",
  Enter: "↵",
  Escape: "Esc",
  MetaLeft: "Meta",
  MetaRight: "Meta",
  ShiftLeft: "Shift",
  ShiftRight: "Shift",
  Space: "Space",
  Tab: "Tab",
};

/** Short enough for a key cap. */
export function createKeyboardKeyLabel(code: string): string {
  // "KeyX" gives "X", "Digit4" gives "4" and "Numpad5" gives "Num 5". In the first pattern only
  // one group matches, and the other is replaced with nothing. Codes that fit no pattern, such as
  // "F5", stay as they are.
  return (
    namedKeyLabels[code] ??
    code.replace(/^Key([A-Z])$|^Digit(\d)$/, "$1$2").replace(/^Numpad(\d)$/, "Num $1")
  );
}

/**
 * Longer names for text, where left and right must be told apart. Keys not listed here get their
 * key cap label.
 */
const keyboardCodeLabels: Record<string, string> = {
  ArrowDown: "Down Arrow",
  ArrowLeft: "Left Arrow",
  ArrowRight: "Right Arrow",
  ArrowUp: "Up Arrow",
  Backspace: "Backspace",
  Enter: "Enter",
  Escape: "Escape",
  ShiftLeft: "Left Shift",
  ShiftRight: "Right Shift",
};

// biome-ignore format: reads as a table
const gamepadButtonLabels: Record<number, string> = {
  ...[
    "A", "B", "X", "Y", "LB", "RB", "LT", "RT", "Back / Select", "Start", "L3", "R3",
    "D-Pad Up", "D-Pad Down", "D-Pad Left", "D-Pad Right", "Guide", "Capture",
  ],
  [hatButtons.up]: "D-Pad Up",
  [hatButtons.down]: "D-Pad Down",
  [hatButtons.left]: "D-Pad Left",
  [hatButtons.right]: "D-Pad Right",
};

/**
 * The outer index is the axis; the inner one is 0 for the negative direction and 1 for the
 * positive.
 */
const gamepadAxisLabels = [
  ["Left Stick Left", "Left Stick Right"],
  ["Left Stick Up", "Left Stick Down"],
  ["Right Stick Left", "Right Stick Right"],
  ["Right Stick Up", "Right Stick Down"],
] as const;

/**
 * Axis 1 with direction -1 gives "Left Stick Up", while axis 7 with direction 1 is past the table
 * and gives "Axis 7 positive".
 */
export function createCapturedControllerInputLabel(source: InputBindingSource): string {
  if (source.kind === "keyboardCode") {
    return keyboardCodeLabels[source.code] ?? createKeyboardKeyLabel(source.code);
  }
  if (source.kind === "gamepadAxis") {
    const isNegative = source.direction === -1;
    const labels = gamepadAxisLabels[source.axisIndex];
    if (labels) return labels[isNegative ? 0 : 1];
    return `Axis ${source.axisIndex} ${isNegative ? "negative" : "positive"}`;
  }
  // A single button is treated as a chord of one. The chord of 8 and 9 gives "Back / Select +
  // Start"; an index without a name gives "Button" and its number.
  const indexes = source.kind === "gamepadButton" ? [source.buttonIndex] : source.buttonIndexes;
  return indexes.map((index) => gamepadButtonLabels[index] ?? `Button ${index}`).join(" + ");
}
