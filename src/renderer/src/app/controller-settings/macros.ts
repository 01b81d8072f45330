/*
 * Creates, describes and deletes the macros of the controller settings, and lists the turbo
 * hotkeys shown beside them. The functions only return new values; storing a new macro or the
 * changed settings is up to the caller.
 */
import {
  type ControllerMacro,
  type DesktopControllerSettingsSnapshot,
  defaultControllerMacroTimingPresetId,
  macroDefaults,
} from "@retrovane/shared/input";
import { createControllerControlLabel } from "./input-labels.ts";

type Settings = DesktopControllerSettingsSnapshot;

/** The hotkeys of turbo stand among the macros; their buttons are those of their shortcuts. */
export const turboHotkeys = [
  {
    description: "Choose the game button that should rapid-fire while held.",
    shortcutId: "turbo",
    title: "Set Turbo Button",
  },
  {
    description: "Turn turbo off for every button.",
    shortcutId: "clear-turbo",
    title: "Clear Turbo",
  },
];

export function createMacro(): ControllerMacro {
  const createdAt = new Date().toISOString();
  // The defaults are spread first so that the fields below win over them. Both timestamps come
  // from one reading of the clock, so a new macro has equal ones.
  return {
    ...macroDefaults,
    createdAt,
    custom: true,
    id: `custom-macro-${Date.now()}`,
    scope: { kind: "global" },
    steps: [],
    timingPresetId: defaultControllerMacroTimingPresetId,
    title: "New Macro",
    trigger: null,
    updatedAt: createdAt,
  };
}

export function countSteps(count: number): string {
  return `${count} ${count === 1 ? "step" : "steps"}`;
}

export function createMacroDescription({
  delayMs,
  steps,
}: Pick<ControllerMacro, "delayMs" | "steps">): string {
  // Without this, an empty macro would read "0 steps" followed by a delay and an empty list.
  if (steps.length === 0) return "No button sequence recorded yet.";
  const labels = steps.map(({ controlId }) => createControllerControlLabel(controlId));
  // Steps dpadDown and faceEast with a delay of 50 give "2 steps at 50 ms: D-Pad Down -> B".
  return `${countSteps(steps.length)} at ${delayMs} ms: ${labels.join(" -> ")}`;
}

/** The shortcuts that run it go with it. */
export function deleteMacro(settings: Settings, macroId: string): Settings {
  return {
    ...settings,
    macros: settings.macros.filter(({ id }) => id !== macroId),
    shortcuts: settings.shortcuts.filter((shortcut) => shortcut.macroId !== macroId),
  };
}
