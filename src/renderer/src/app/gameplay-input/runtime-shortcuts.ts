/*
 * Builds the list of shortcuts that can be triggered from the stored settings and the built-in
 * defaults, finds the entry that a held button triggers, and carries out its action. The order of
 * the list matters, because the lookup takes the first match. Actions go either to the handlers of
 * the game's surroundings, some of them with the session's id, or to the turbo handlers, and
 * shader actions are recognised by their name instead of being listed.
 */
import {
  type ControllerShortcutActionId,
  type ControllerShortcutKeyboardKeyId,
  type ControllerShortcutSetting,
  type DesktopControllerSettingsSnapshot,
  defaultControllerShortcutSettings,
  type EmulatorButtonId,
  type ShortcutTriggerButtonId,
} from "@retrovane/shared/input";
import type { DesktopShaderPresetId } from "@retrovane/shared/settings";

/** A shortcut that can be pressed: with Menu held, or on the keyboard. */
export interface RuntimeShortcut {
  actionId: ControllerShortcutActionId;
  buttonId: ShortcutTriggerButtonId | null;
  id: string;
  keyboardKeyId: ControllerShortcutKeyboardKeyId | null;
  title: string;
}

/** What shortcuts do. Each action tells the user itself how it went. */
export interface GameplayShortcutHandlers {
  captureScreenshot(sessionId: string): void;
  loadQuickState(): void;
  openCheatsPanel(): void;
  openPauseMenu(): void;
  saveQuickState(): void;
  saveReplayClip(sessionId: string): void;
  setRuntimeShaderPreset(presetId: DesktopShaderPresetId): void;
  toggleAudioMuted(): void;
  toggleClipRecording(sessionId: string): void;
  toggleDefaultShaderPreset(): void;
}

/** What the input loop does itself. */
interface TurboHandlers {
  armAssignment(): void;
  clearButtons(): void;
}

/**
 * Has to match the beginning of the shader action ids exactly, including case, as the rest of the
 * id is read as the preset's name.
 */
const shaderActionPrefix = "setShader";

/** Built-in shortcuts first. One whose triggers were both cleared keeps its built-in ones. */
export function resolveControllerRuntimeShortcuts(
  settings: DesktopControllerSettingsSnapshot | null,
): RuntimeShortcut[] {
  const stored = settings?.shortcuts ?? [];
  const builtIn = defaultControllerShortcutSettings.flatMap((row) => {
    // Matched by id, so a stored row replaces the built-in one in its place and the order of the
    // defaults is kept.
    const own = stored.find(({ id }) => id === row.id);
    const shortcut = own && createRuntimeShortcut(own);
    return shortcut ?? createRuntimeShortcut(row) ?? [];
  });
  // The "custom" action is left out here, and runMacro rows are turned into macros by
  // resolveControllerRuntimeMacros. Rows that share an id with a default were already dealt with
  // above and would otherwise appear twice.
  const custom = stored.filter(
    ({ actionId, custom: isCustom, id }) =>
      isCustom &&
      actionId !== "custom" &&
      actionId !== "runMacro" &&
      !defaultControllerShortcutSettings.some((row) => row.id === id),
  );
  return [...builtIn, ...custom.flatMap((row) => createRuntimeShortcut(row) ?? [])];
}

function createRuntimeShortcut(row: ControllerShortcutSetting): RuntimeShortcut | undefined {
  const { actionId, id, keyboardTrigger, title, trigger } = row;
  // Either trigger is enough; the missing one becomes null, which neither a button nor a key
  // lookup matches.
  if (!trigger && !keyboardTrigger) return undefined;
  return {
    actionId,
    buttonId: trigger?.buttonId ?? null,
    id,
    keyboardKeyId: keyboardTrigger?.keyId ?? null,
    title,
  };
}

/**
 * When several held buttons match, the order of the entries decides and not the order of pressing.
 * Entries without a button are passed over.
 */
export function findByButton<Entry>(
  entries: readonly Entry[],
  buttonOf: (entry: Entry) => EmulatorButtonId | null,
  heldButtonIds: ReadonlySet<EmulatorButtonId>,
): Entry | undefined {
  return entries.find((entry) => {
    const buttonId = buttonOf(entry);
    return buttonId !== null && heldButtonIds.has(buttonId);
  });
}

export function dispatchGameplayInputShortcut(
  sessionId: string,
  { actionId }: RuntimeShortcut,
  handlers: GameplayShortcutHandlers,
  turbo: TurboHandlers,
): void {
  // Partial on purpose: an action without an entry does nothing here. Push-to-talk, for one, needs
  // to know how long it is held and is followed by VoicePushToTalkInputTracker.
  const actions: Partial<Record<ControllerShortcutActionId, () => void>> = {
    assignTurbo: () => turbo.armAssignment(),
    captureScreenshot: () => handlers.captureScreenshot(sessionId),
    clearTurbo: () => turbo.clearButtons(),
    loadState: () => handlers.loadQuickState(),
    muteAudio: () => handlers.toggleAudioMuted(),
    saveReplayClip: () => handlers.saveReplayClip(sessionId),
    saveState: () => handlers.saveQuickState(),
    toggleCheats: () => handlers.openCheatsPanel(),
    toggleMenu: () => handlers.openPauseMenu(),
    toggleClipRecording: () => handlers.toggleClipRecording(sessionId),
    toggleShaderDefault: () => handlers.toggleDefaultShaderPreset(),
  };
  // Asked before the table, since shader actions have no entry in it.
  const presetId = resolveShaderPresetShortcutAction(actionId);
  if (presetId) handlers.setRuntimeShaderPreset(presetId);
  else actions[actionId]?.();
}

/** Each preset's action is its id behind "setShader". */
export function resolveShaderPresetShortcutAction(
  actionId: ControllerShortcutActionId,
): DesktopShaderPresetId | null {
  if (!actionId.startsWith(shaderActionPrefix)) return null;
  const name = actionId.slice(shaderActionPrefix.length);
  // Only the first letter changes, so "setShaderCrtGlow" gives "crtGlow". The cast checks nothing:
  // a new shader action must be spelled after its preset's id.
  return `${name.charAt(0).toLowerCase()}${name.slice(1)}` as DesktopShaderPresetId;
}
