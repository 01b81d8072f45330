/*
 * Builds what the settings show of controller shortcuts and works out the settings after one is
 * saved or deleted. Nothing here is stored: saveShortcut and deleteShortcut take a settings
 * snapshot and return the snapshot that should follow it. A draft from createShortcut has no
 * trigger yet; createTrigger and createKeyboardTrigger make the values for it. It enters the list
 * through saveShortcut, which first asks findShortcutConflicts whether its button or key is taken.
 * The texts come from describeShortcutAction unless the shortcut or its macro has its own.
 */
import {
  type ControllerShortcutActionId,
  type ControllerShortcutKeyboardKeyId,
  type ControllerShortcutSetting,
  type DesktopControllerSettingsSnapshot,
  defaultControllerShortcutSettings,
  type InputBindingSource,
  type ShortcutTriggerButtonId,
} from "@retrovane/shared/input";
import {
  resolveControllerRuntimeShortcuts,
  resolveShaderPresetShortcutAction,
} from "../gameplay-input/runtime-shortcuts.ts";
import { desktopShaderPresetDescriptors } from "../graphics/shader-presets.ts";
import { replaceOrAdd } from "./button-profiles.ts";
import { createControllerShortcutBindingLabel } from "./input-labels.ts";
import { createMacroDescription } from "./macros.ts";

type Settings = DesktopControllerSettingsSnapshot;
type Shortcut = ControllerShortcutSetting;

export interface ShortcutAction {
  category: string;
  description: string;
  /** In the editor's list; the title of a shortcut may differ. */
  label: string;
  title: string;
}

function action(
  category: string,
  title: string,
  description: string,
  label = title,
): ShortcutAction {
  return { category, description, label, title };
}

/** What the editor offers, in its order. */
// biome-ignore format: reads as a table
const offeredActions: readonly [ControllerShortcutActionId, ShortcutAction][] = [
  ["saveState", action("State", "Quick Save", "Update Quick Save from the controller combo or number key.", "Save State")],
  ["loadState", action("State", "Quick Load", "Load Quick Save from the controller combo or number key.", "Load State")],
  ["runMacro", action("Macro", "Run Macro", "Replay a saved macro while the game is running.")],
  ["captureScreenshot", action("Capture", "Capture Screenshot", "Save a screenshot without opening the pause menu.")],
  ["saveReplayClip", action("Capture", "Save Replay Clip", "Save the current replay buffer to the clip library.")],
  ["toggleClipRecording", action("Capture", "Record Clip", "Start or stop a manual clip recording.")],
  ["toggleShaderDefault", action("Shader", "Toggle Shader", "Toggle the saved shader preset off or back on.")],
  ["muteAudio", action("Audio", "Mute Audio", "Turn game audio on or off.")],
  ["voicePushToTalk", action("Voice", "Push to Talk", "Hold to speak in multiplayer voice chat.")],
  ["assignTurbo", action("Turbo", "Set Turbo Button", "Choose a game button to rapid-fire while held.")],
  ["clearTurbo", action("Turbo", "Clear Turbo", "Turn turbo off for every button.")],
];
/**
 * A Map iterates in insertion order, so the order of the rows above is kept while
 * describeShortcutAction can still look an action up by its id.
 */
export const offeredShortcutActions = new Map(offeredActions);

/**
 * Described for shortcuts that carry these ids, but kept out of the Map above and so not offered.
 */
const otherActions: Partial<Record<ControllerShortcutActionId, ShortcutAction>> = {
  custom: action("Custom", "Custom Shortcut", "Runs from the saved shortcut binding."),
  toggleCheats: action("Cheats", "Toggle Cheats", "Toggle saved cheat sets for the current game."),
  toggleMenu: action("Menu", "Open Pause Menu", "Release Menu to pause or open the in-game menu."),
};

/**
 * An id in neither table is taken for a shader preset's. If no preset matches it either, the
 * result is titled "Shader: Off".
 */
export function describeShortcutAction(actionId: ControllerShortcutActionId): ShortcutAction {
  const known = offeredShortcutActions.get(actionId) ?? otherActions[actionId];
  if (known) return known;
  const presetId = resolveShaderPresetShortcutAction(actionId);
  const preset = desktopShaderPresetDescriptors.find(({ id }) => id === presetId);
  // Names such as CRT and Game Boy keep their capitals within a sentence.
  const name = preset?.label.replace(/^[A-Z](?=[a-z])(?!ame Boy)/, (letter) =>
    letter.toLowerCase(),
  );
  // Two cases get the sentence about turning the shader off: no preset was found, so there is no
  // name, or the preset is "off" itself, which has a label but nothing to switch to. In the other
  // case the label's first letter is lowered if a small letter follows: "Soft" would read "soft",
  // while "CRT" stays.
  const description =
    name && preset?.id !== "off"
      ? `Switch live gameplay to ${name}${presetId === "posterized" ? " color" : ""}.`
      : "Turn the live gameplay shader off.";
  return action("Shader", `Shader: ${preset?.label ?? "Off"}`, description);
}

// biome-ignore format: reads as a table
export const shortcutTriggerButtonIds: readonly ShortcutTriggerButtonId[] = [
  "a", "b", "x", "y", "l", "r", "l2", "r2", "l3", "r3", "start", "select", "up", "down", "left", "right",
];

/** The built-in ones in their own order, then the user's. */
export function listShortcuts({ shortcuts }: Pick<Settings, "shortcuts">): Shortcut[] {
  // The order comes from the defaults, the content from the settings. A default that the settings
  // lack gives an empty array, which flatMap drops, so no gap is left in the list.
  const builtIn = defaultControllerShortcutSettings.flatMap(
    ({ id }) => shortcuts.find((it) => it.id === id) ?? [],
  );
  // The includes test compares objects, which works because find returned the very entries of the
  // settings. It keeps an entry that is marked custom but has a default's id from being listed
  // twice.
  return [...builtIn, ...shortcuts.filter((it) => it.custom && !builtIn.includes(it))];
}

/** The user's own name, else that of the macro as it is called now. */
export function createShortcutTitle(shortcut: Shortcut, { macros }: Pick<Settings, "macros">) {
  const macro = macros.find(({ id }) => id === shortcut.macroId);
  // A title that begins with "Run " counts as made from the macro's name. If the macro "Dash" is
  // now called "Sprint", "Run Dash" is shown as "Run Sprint", while "My combo" stays as it is.
  const followsMacro = shortcut.actionId === "runMacro" && shortcut.title.startsWith("Run ");
  return macro && followsMacro ? `Run ${macro.title}` : shortcut.title;
}

/** The user's own words, else what it does. */
export function createShortcutDescription(
  shortcut: Shortcut,
  { macros }: Pick<Settings, "macros">,
): string {
  const macro = macros.find(({ id }) => id === shortcut.macroId);
  // An empty description counts as none.
  if (shortcut.description) return shortcut.description;
  // Without a macro to describe, as when macroId is null or its macro is gone, a runMacro shortcut
  // falls back on the general text of the action.
  return shortcut.actionId === "runMacro" && macro
    ? createMacroDescription(macro)
    : describeShortcutAction(shortcut.actionId).description;
}

/**
 * Both triggers start as null, and the label is made for that state; saveShortcut makes it again
 * from the triggers chosen by then. The id comes from the clock in milliseconds.
 */
export function createShortcut(): Shortcut {
  return {
    actionId: "captureScreenshot",
    bindingLabel: createControllerShortcutBindingLabel({ keyboardTrigger: null, trigger: null }),
    custom: true,
    id: `custom-shortcut-${Date.now()}`,
    keyboardTrigger: null,
    macroId: null,
    title: describeShortcutAction("captureScreenshot").title,
    trigger: null,
  };
}

/**
 * The buttonId is all that findShortcutConflicts compares, as this is the one kind of trigger made
 * here.
 */
export function createTrigger(buttonId: ShortcutTriggerButtonId): Shortcut["trigger"] {
  return { buttonId, kind: "menuHeldWithButton" };
}

export function createKeyboardTrigger(
  keyId: ControllerShortcutKeyboardKeyId,
): Shortcut["keyboardTrigger"] {
  return { keyId, kind: "singleKey" };
}

/** The other shortcut that the same buttons run, and the one that the same key runs. */
export function findShortcutConflicts(
  shortcuts: readonly Shortcut[],
  { id, keyboardTrigger, trigger }: Shortcut,
): { button: Shortcut | undefined; key: Shortcut | undefined } {
  // The stored version of the same shortcut is left out by its id, so saving an edit that keeps
  // its button doesn't conflict with itself.
  const others = shortcuts.filter((it) => it.id !== id);
  // A null trigger ends the test before the comparison, so several shortcuts may go without a
  // button or without a key.
  return {
    button: others.find((it) => trigger && it.trigger?.buttonId === trigger.buttonId),
    key: others.find(
      (it) => keyboardTrigger && it.keyboardTrigger?.keyId === keyboardTrigger.keyId,
    ),
  };
}

/** A number that runs a shortcut never reaches the game. */
export function isShortcutKey(settings: Settings, source: InputBindingSource): boolean {
  const keyIds: (string | null | undefined)[] = [
    ...settings.shortcuts.map(({ keyboardTrigger }) => keyboardTrigger?.keyId),
    ...resolveControllerRuntimeShortcuts(settings).map(({ keyboardKeyId }) => keyboardKeyId),
  ];
  // The list can hold null or undefined for shortcuts without a key; these equal no key code. A
  // source of another kind, such as a pad's button, is never a shortcut key.
  return source.kind === "keyboardCode" && keyIds.includes(source.code);
}

/**
 * On a conflict the very object passed in is returned, so nothing is taken from the other shortcut
 * and a caller can tell by identity that nothing was saved.
 */
export function saveShortcut(settings: Settings, shortcut: Shortcut): Settings {
  const { button, key } = findShortcutConflicts(settings.shortcuts, shortcut);
  if (button || key) return settings;
  // Made from the triggers as they are saved, replacing whatever label the draft carried, so that
  // label and triggers can't drift apart.
  const bindingLabel = createControllerShortcutBindingLabel(shortcut);
  return {
    ...settings,
    shortcuts: replaceOrAdd(settings.shortcuts, { ...shortcut, bindingLabel }),
  };
}

/**
 * An unknown id leaves the same shortcuts in a new array. A built-in one is removed like any
 * other, and listShortcuts then leaves it out.
 */
export function deleteShortcut(settings: Settings, shortcutId: string): Settings {
  return { ...settings, shortcuts: settings.shortcuts.filter(({ id }) => id !== shortcutId) };
}
