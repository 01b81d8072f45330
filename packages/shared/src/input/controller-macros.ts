/*
 * Describes controller macros, sequences of control presses with their timing, and turns stored
 * ones into complete values within range. Each macro is normalized by itself: numbers are clamped,
 * unknown names fall back to defaults, and the steps are filtered and then cut to the macro's own
 * limit. Members are repaired here, but a macro must already be an object with a list of steps.
 */
import type { DesktopControllerSettingsSnapshot } from "./controller-settings.ts";
import {
  type ControllerShortcutTrigger,
  normalizeControllerShortcutTrigger,
} from "./controller-shortcuts.ts";
import { clampNumber, isRecord } from "./stored-values.ts";
import { type ControllerControlId, isControllerControlId } from "./vocabulary.ts";

export type ControllerMacroTimingPresetId = "fast" | "normal" | "slow" | "custom";

export interface ControllerMacroTimingPreset {
  /** Milliseconds between two steps. */
  delayMs: number;
  id: ControllerMacroTimingPresetId;
  label: string;
}

/**
 * This list also decides which stored preset ids are accepted; one that isn't in it becomes
 * normal.
 */
export const controllerMacroTimingPresets: readonly ControllerMacroTimingPreset[] = [
  { delayMs: 80, id: "fast", label: "Fast" },
  { delayMs: 140, id: "normal", label: "Normal" },
  { delayMs: 220, id: "slow", label: "Slow" },
  { delayMs: 140, id: "custom", label: "Custom" },
];

export const defaultControllerMacroTimingPresetId = "normal";

export const shortestMacroDelayMs = 40;
export const longestMacroDelayMs = 500;
export const macroDefaults = { delayMs: 140, holdMs: 34, maxSteps: 32 };

export type ControllerMacroScope =
  { kind: "global" } | { kind: "system"; systemId: string } | { coreId: string; kind: "core" };

export interface ControllerMacro {
  createdAt?: string;
  custom: boolean;
  delayMs: number;
  holdMs: number;
  id: string;
  /**
   * The limit for the number of steps, not their count; normalizing keeps it between 1 and 64.
   */
  maxSteps: number;
  scope: ControllerMacroScope;
  steps: { controlId: ControllerControlId }[];
  /** Shown in the editor; a macro plays by its `delayMs` alone. */
  timingPresetId: ControllerMacroTimingPresetId;
  title: string;
  trigger: ControllerShortcutTrigger | null;
  updatedAt?: string;
}

export function normalizeControllerMacros({
  macros,
}: DesktopControllerSettingsSnapshot): ControllerMacro[] {
  return macros.filter(({ id }) => id !== "record-macro").map(normalizeControllerMacro);
}

function normalizeControllerMacro(macro: ControllerMacro): ControllerMacro {
  // Worked out before the rest because the steps are cut to it: a stored 100 becomes 64, so of 100
  // valid steps 64 stay.
  const maxSteps = clampNumber(macro.maxSteps, macroDefaults.maxSteps, 1, 64);
  // The members are listed one by one, so anything else that a stored macro carries is dropped.
  // Unknown controls go before the cut and don't use up the limit: with a limit of 1, the steps
  // "a" and "menu" still leave "menu".
  return {
    createdAt: typeof macro.createdAt === "string" ? macro.createdAt : undefined,
    custom: typeof macro.custom === "boolean" ? macro.custom : true,
    delayMs: clampNumber(
      macro.delayMs,
      macroDefaults.delayMs,
      shortestMacroDelayMs,
      longestMacroDelayMs,
    ),
    holdMs: clampNumber(macro.holdMs, macroDefaults.holdMs, 16, 120),
    id: macro.id,
    maxSteps,
    scope: normalizeMacroScope(macro.scope),
    steps: macro.steps
      .filter(({ controlId }) => isControllerControlId(controlId))
      .slice(0, maxSteps)
      .map(({ controlId }) => ({ controlId })),
    timingPresetId: controllerMacroTimingPresets.some(({ id }) => id === macro.timingPresetId)
      ? macro.timingPresetId
      : defaultControllerMacroTimingPresetId,
    title: typeof macro.title === "string" && macro.title.trim() ? macro.title : "Macro",
    trigger: normalizeControllerShortcutTrigger(macro.trigger) ?? resolveTurboTrigger(macro.id),
    updatedAt: typeof macro.updatedAt === "string" ? macro.updatedAt : undefined,
  };
}

/** The two turbo entries always have a trigger. */
function resolveTurboTrigger(macroId: string): ControllerShortcutTrigger | null {
  // Reached only when the stored trigger is missing, cleared or unusable; a usable one wins, so
  // turbo-assign stored with x stays on x.
  if (macroId === "turbo-assign") return { buttonId: "a", kind: "menuHeldWithButton" };
  if (macroId === "clear-turbo") return { buttonId: "b", kind: "menuHeldWithButton" };
  return null;
}

function normalizeMacroScope(scope: unknown): ControllerMacroScope {
  // A kind counts only together with its own id as text: "system" without a systemId becomes
  // global, and so does an unknown kind.
  if (isRecord(scope)) {
    const { coreId, kind, systemId } = scope;
    if (kind === "system" && typeof systemId === "string") return { kind, systemId };
    if (kind === "core" && typeof coreId === "string") return { coreId, kind };
  }
  return { kind: "global" };
}
