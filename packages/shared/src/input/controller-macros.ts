import type { ControllerShortcutTrigger } from "./controller-shortcuts.ts";
import type { ControllerControlId } from "./vocabulary.ts";

export type ControllerMacroTimingPresetId = "fast" | "normal" | "slow" | "custom";

export interface ControllerMacroTimingPreset {
  /** Milliseconds between two steps. */
  delayMs: number;
  id: ControllerMacroTimingPresetId;
  label: string;
}

export const controllerMacroTimingPresets: readonly ControllerMacroTimingPreset[] = [
  { delayMs: 80, id: "fast", label: "Fast" },
  { delayMs: 140, id: "normal", label: "Normal" },
  { delayMs: 220, id: "slow", label: "Slow" },
  { delayMs: 140, id: "custom", label: "Custom" },
];

export const defaultControllerMacroTimingPresetId = "normal";

export type ControllerMacroScope =
  { kind: "global" } | { kind: "system"; systemId: string } | { coreId: string; kind: "core" };

export interface ControllerMacro {
  createdAt?: string;
  custom: boolean;
  delayMs: number;
  holdMs: number;
  id: string;
  maxSteps: number;
  scope: ControllerMacroScope;
  steps: { controlId: ControllerControlId }[];
  /** Shown in the editor; a macro plays by its `delayMs` alone. */
  timingPresetId: ControllerMacroTimingPresetId;
  title: string;
  trigger: ControllerShortcutTrigger | null;
  updatedAt?: string;
}
