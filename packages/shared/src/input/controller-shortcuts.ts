/*
 * Holds the built-in shortcuts and brings stored ones into the shape that the settings promise. A
 * shortcut has two independent triggers, a pad button pressed while the menu button is held and a
 * single digit key, and either can be null. Each stored entry first has its triggers checked; then
 * its `custom` flag and its id decide whether it stays as the user made it, takes its names from
 * the built-in table, or is dropped. Built-ins that are absent from the result are appended last.
 * Stored objects are copied, not changed.
 */
import { isMemberOf } from "../is-member-of.ts";
import type { DesktopControllerSettingsSnapshot } from "./controller-settings.ts";
import { isRecord } from "./stored-values.ts";
import { type EmulatorButtonId, emulatorButtonIds } from "./vocabulary.ts";

/**
 * The menu button is the one being held in a pad trigger, so it can't be the second button as
 * well.
 */
export type ShortcutTriggerButtonId = Exclude<EmulatorButtonId, "menu">;

/** The keys that run a shortcut on their own, in the order in which the editor offers them. */
export const controllerShortcutKeyboardKeyIds = [
  "Digit1",
  "Digit2",
  "Digit3",
  "Digit4",
  "Digit5",
  "Digit6",
  "Digit7",
  "Digit8",
  "Digit9",
] as const;
/**
 * Derived from the list above, so a key added there widens this type and the run-time check
 * together.
 */
export type ControllerShortcutKeyboardKeyId = (typeof controllerShortcutKeyboardKeyIds)[number];

export type ControllerShortcutActionId =
  | "assignTurbo"
  | "captureScreenshot"
  | "clearTurbo"
  | "custom"
  | "loadState"
  | "muteAudio"
  | "runMacro"
  | "saveReplayClip"
  | "saveState"
  | "setShaderAmberMonochrome"
  | "setShaderBlackAndWhite"
  | "setShaderColorBoost"
  | "setShaderCoolBlueMonochrome"
  | "setShaderCrtGlow"
  | "setShaderCrtScanlines"
  | "setShaderDimCrt"
  | "setShaderFadedArcade"
  | "setShaderGameBoyGreen"
  | "setShaderHighContrastPixels"
  | "setShaderLcdHandheld"
  | "setShaderNightMode"
  | "setShaderOff"
  | "setShaderPosterized"
  | "setShaderSharpPixels"
  | "setShaderSoftHandheld"
  | "setShaderSoftPixels"
  | "setShaderVhsLite"
  | "setShaderWarmBlackAndWhite"
  | "setShaderWarmRetroTv"
  | "toggleCheats"
  | "toggleClipRecording"
  | "toggleMenu"
  | "toggleShaderDefault"
  | "voicePushToTalk";

export interface ControllerShortcutTrigger {
  buttonId: ShortcutTriggerButtonId;
  kind: "menuHeldWithButton";
}

export interface ControllerShortcutKeyboardTrigger {
  keyId: ControllerShortcutKeyboardKeyId;
  kind: "singleKey";
}

/**
 * `bindingLabel` is plain text beside the triggers; nothing here computes it from them.
 */
export interface ControllerShortcutSetting {
  actionId: ControllerShortcutActionId;
  bindingLabel: string;
  custom: boolean;
  /** In the user's own words; absent where those of the action serve. */
  description?: string;
  id: string;
  keyboardTrigger: ControllerShortcutKeyboardTrigger | null;
  /**
   * Null in all built-ins. In a stored entry, a value that isn't a string becomes null.
   */
  macroId: string | null;
  title: string;
  trigger: ControllerShortcutTrigger | null;
}

export const isControllerShortcutKeyboardKeyId = isMemberOf(controllerShortcutKeyboardKeyIds);

/**
 * Makes the same exclusion at run time as the type does, so a stored trigger that names "menu" as
 * its button is turned down.
 */
export const isShortcutTriggerButtonId = isMemberOf(
  emulatorButtonIds.filter((id): id is ShortcutTriggerButtonId => id !== "menu"),
);

/**
 * Builds one row of the table below. A button or key left out gives null, not an absent property:
 * "pause" gets neither trigger, while "mute" gets button "y" and key "Digit3".
 */
function shortcut(
  id: string,
  actionId: ControllerShortcutActionId,
  title: string,
  bindingLabel: string,
  buttonId?: ShortcutTriggerButtonId,
  keyId?: ControllerShortcutKeyboardKeyId,
): ControllerShortcutSetting {
  return {
    actionId,
    bindingLabel,
    custom: false,
    id,
    keyboardTrigger: keyId ? { keyId, kind: "singleKey" } : null,
    macroId: null,
    title,
    trigger: buttonId ? { buttonId, kind: "menuHeldWithButton" } : null,
  };
}

// biome-ignore format: reads as a table
export const defaultControllerShortcutSettings: readonly ControllerShortcutSetting[] = [
  shortcut("pause", "toggleMenu", "Open Pause Menu", "Menu"),
  shortcut("save-state", "saveState", "Quick Save", "Menu + R1", "r", "Digit1"),
  shortcut("load-state", "loadState", "Quick Load", "Menu + L1", "l", "Digit2"),
  shortcut("mute", "muteAudio", "Mute Audio", "Menu + Y", "y", "Digit3"),
  shortcut("turbo", "assignTurbo", "Set Turbo Button", "Menu + A", "a", "Digit4"),
  shortcut("screenshot", "captureScreenshot", "Capture Screenshot", "Menu + X", "x", "Digit5"),
  shortcut("clear-turbo", "clearTurbo", "Clear Turbo", "Menu + B", "b", "Digit6"),
  shortcut("save-replay-clip", "saveReplayClip", "Save Replay Clip", "Menu + L2", "l2", "Digit7"),
  shortcut("toggle-clip-recording", "toggleClipRecording", "Record Clip", "Menu + R2", "r2", "Digit8"),
  shortcut("voice-push-to-talk", "voicePushToTalk", "Push to Talk", "Not assigned"),
  shortcut("toggle-shader-default", "toggleShaderDefault", "Toggle Shader", "Not assigned"),
];

/** Former built-ins, one per shader preset; those that the user gave a trigger live on as custom ones. */
const retiredUnassignedDefaultShortcutIds: ReadonlySet<string> = new Set([
  "shader-off",
  "shader-sharp-pixels",
  "shader-soft-pixels",
  "shader-high-contrast-pixels",
  "shader-color-boost",
  "shader-posterized",
  "shader-warm-retro-tv",
  "shader-night-mode",
  "shader-crt-scanlines",
  "shader-dim-crt",
  "shader-crt-glow",
  "shader-faded-arcade",
  "shader-vhs-lite",
  "shader-lcd-handheld",
  "shader-soft-handheld",
  "shader-game-boy-green",
  "shader-amber-monochrome",
  "shader-cool-blue-monochrome",
  "shader-black-and-white",
  "shader-warm-black-and-white",
]);

/** There is no second quick save slot any more. */
const removedShortcutId = "custom-quick-save-slot-2";

/** The user's triggers survive; names and actions of built-ins follow the table above. */
export function normalizeControllerShortcuts({
  shortcuts,
}: DesktopControllerSettingsSnapshot): ControllerShortcutSetting[] {
  // The removed id goes first, so even an entry marked custom can't keep it. `flatMap` is needed
  // because normalizing yields a list of one entry or none. Stored order stays, and so do entries
  // that share an id.
  const kept = shortcuts
    .filter(({ id }) => id !== removedShortcutId)
    .flatMap(normalizeControllerShortcut);
  // Compares ids only, after normalizing. With nothing stored, the result is the whole table in
  // its own order; otherwise the absent built-ins follow the stored entries.
  const missing = defaultControllerShortcutSettings.filter(
    ({ id }) => !kept.some((it) => it.id === id),
  );
  return [...kept, ...missing];
}

/**
 * Returns an empty list to drop the entry, else a list with one cleaned copy.
 */
function normalizeControllerShortcut(
  stored: ControllerShortcutSetting,
): ControllerShortcutSetting[] {
  const builtIn = defaultControllerShortcutSettings.find(({ id }) => id === stored.id);
  // A trigger stored as null was cleared by the user; only an absent one takes the default.
  const shortcut = {
    ...stored,
    keyboardTrigger:
      "keyboardTrigger" in stored
        ? normalizeControllerShortcutKeyboardTrigger(stored.keyboardTrigger)
        : (builtIn?.keyboardTrigger ?? null),
    macroId: typeof stored.macroId === "string" ? stored.macroId : null,
    trigger:
      "trigger" in stored
        ? normalizeControllerShortcutTrigger(stored.trigger)
        : (builtIn?.trigger ?? null),
  };
  // Must come before the built-in check: a custom entry that shares an id with a built-in keeps
  // its own title and action.
  if (stored.custom) return [shortcut];
  if (builtIn) {
    // Only these four fields come from the table. The triggers stay as worked out above, so
    // "save-state" moved to button "x" keeps "x" but is again titled "Quick Save".
    const { actionId, bindingLabel, macroId, title } = builtIn;
    return [{ ...shortcut, actionId, bindingLabel, macroId, title }];
  }
  // An id that is neither built-in nor retired passes through with its fields as stored, apart
  // from the cleaned triggers and macro.
  if (!retiredUnassignedDefaultShortcutIds.has(stored.id)) return [shortcut];
  // Retired ids have no row in the table, so an absent trigger is null here. "shader-off" with key
  // "Digit9" comes back as custom, and the next run keeps it at the `custom` check; with no
  // trigger and no macro it is dropped.
  const isAssigned = shortcut.trigger || shortcut.keyboardTrigger || shortcut.macroId !== null;
  return isAssigned ? [{ ...shortcut, custom: true }] : [];
}

/**
 * Takes unknown input because stored data can hold anything. A malformed trigger gives null, not
 * the default, so on a built-in it counts as cleared. Only the two known fields are copied; extra
 * ones are left behind.
 */
export function normalizeControllerShortcutTrigger(
  value: unknown,
): ControllerShortcutTrigger | null {
  return isRecord(value) &&
    value.kind === "menuHeldWithButton" &&
    isShortcutTriggerButtonId(value.buttonId)
    ? { buttonId: value.buttonId, kind: value.kind }
    : null;
}

/**
 * The same for keys: "Digit3" passes, while "Digit0" isn't in the list and gives null.
 */
function normalizeControllerShortcutKeyboardTrigger(
  value: unknown,
): ControllerShortcutKeyboardTrigger | null {
  return isRecord(value) &&
    value.kind === "singleKey" &&
    isControllerShortcutKeyboardKeyId(value.keyId)
    ? { keyId: value.keyId, kind: value.kind }
    : null;
}
