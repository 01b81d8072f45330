/*
 * Turns the stored macros into ones that can be started in the current session, and plays one of
 * them into the input state. Resolving drops macros of another scope, without a trigger or without
 * a playable step, and translates controls through the platform's mapping. Playback then works by
 * polling: start only resets the schedule, and each call of apply reads the clock, moves the
 * schedule on by at most one phase and overlays the current step on the first player's input.
 */
import type { EmulatorInputState, RunnerActiveSession } from "@retrovane/shared/emulation";
import {
  type ControllerMacro,
  type ControllerShortcutKeyboardKeyId,
  type DesktopControllerSettingsSnapshot,
  type EmulatorAnalogTarget,
  type EmulatorButtonId,
  mapSystemControlToEmulatorAnalogTarget,
  mapSystemControlToEmulatorButtonId,
  resolveCoreInputMappingProfileForPlatform,
  type ShortcutTriggerButtonId,
} from "@retrovane/shared/input";
import { withButtons } from "./with-buttons.ts";

/** A macro that can be started in the running game. */
export interface RuntimeMacro {
  /** What each step moves in place of its button, if anything. */
  analogTargets: readonly (EmulatorAnalogTarget | null)[];
  /**
   * Runs parallel to analogTargets: the same index is the same step in both lists, and this one's
   * length is the number of steps.
   */
  buttonIds: readonly EmulatorButtonId[];
  delayMs: number;
  holdMs: number;
  id: string;
  keyboardKeyId: ControllerShortcutKeyboardKeyId | null;
  title: string;
  triggerButtonId: ShortcutTriggerButtonId | null;
}

/** Those that a shortcut runs come first; where two share a trigger, the first one plays. */
export function resolveControllerRuntimeMacros(
  settings: DesktopControllerSettingsSnapshot | null,
  session: Pick<RunnerActiveSession, "coreId" | "platformId">,
): RuntimeMacro[] {
  if (!settings) return [];
  const { bindings } = resolveCoreInputMappingProfileForPlatform(settings, session.platformId);
  // Macro steps name controls of the controller, while the game needs the system's; if a control
  // is bound twice, the later binding wins.
  const systemControls = new Map(
    bindings.map(({ controllerControlId, systemControlId }) => [
      controllerControlId,
      systemControlId,
    ]),
  );
  const create = (
    macro: ControllerMacro | undefined,
    triggers: Pick<RuntimeMacro, "id" | "keyboardKeyId" | "triggerButtonId">,
  ): RuntimeMacro[] => {
    // An empty array stands for "not available", which lets the flatMap calls below drop such
    // macros without a separate filter.
    if (!macro || !appliesTo(macro, session)) return [];
    if (!triggers.keyboardKeyId && !triggers.triggerButtonId) return [];
    const steps = macro.steps.flatMap(({ controlId }) => {
      const systemControl = systemControls.get(controlId);
      const buttonId = systemControl && mapSystemControlToEmulatorButtonId(systemControl);
      // A step whose control has no emulator button under this mapping is left out along with its
      // pause, so the rest of the macro plays closer together.
      if (!buttonId) return [];
      return [{ analogTarget: mapSystemControlToEmulatorAnalogTarget(systemControl), buttonId }];
    });
    if (steps.length === 0) return [];
    const { delayMs, holdMs, title } = macro;
    return [
      {
        ...triggers,
        analogTargets: steps.map(({ analogTarget }) => analogTarget),
        buttonIds: steps.map(({ buttonId }) => buttonId),
        delayMs,
        holdMs,
        title,
      },
    ];
  };

  const ofShortcuts = settings.shortcuts
    .filter(({ actionId }) => actionId === "runMacro")
    .flatMap((shortcut) =>
      create(
        settings.macros.find(({ id }) => id === shortcut.macroId),
        {
          id: `${shortcut.macroId}:shortcut:${shortcut.id}`,
          keyboardKeyId: shortcut.keyboardTrigger?.keyId ?? null,
          triggerButtonId: shortcut.trigger?.buttonId ?? null,
        },
      ),
    );
  const ofTriggers = settings.macros
    .filter(({ custom }) => custom)
    .flatMap((macro) =>
      create(macro, {
        id: macro.id,
        keyboardKeyId: null,
        triggerButtonId: macro.trigger?.buttonId ?? null,
      }),
    );
  return [...ofShortcuts, ...ofTriggers];
}

function appliesTo(
  { scope }: ControllerMacro,
  { coreId, platformId }: Pick<RunnerActiveSession, "coreId" | "platformId">,
): boolean {
  if (scope.kind === "system") return scope.systemId === platformId;
  return scope.kind === "global" || scope.coreId === coreId;
}

/** Plays one macro at a time, on a schedule that begins with the first tick that reaches the game. */
export class MacroPlayback {
  #macro: RuntimeMacro | undefined;
  /** Each step's press is followed by its pause. */
  #phase = -1;
  /**
   * Negative infinity makes the first tick after a start enter phase 0 at once and count the hold
   * from that tick.
   */
  #phaseEndsAt = Number.NEGATIVE_INFINITY;

  start(macro: RuntimeMacro): void {
    this.#macro = macro;
    this.#phase = -1;
    this.#phaseEndsAt = Number.NEGATIVE_INFINITY;
  }

  cancel(): void {
    this.#macro = undefined;
  }

  apply(state: EmulatorInputState): EmulatorInputState {
    const macro = this.#macro;
    // Runs even when nothing will be pressed, since reading the step is also what advances the
    // schedule.
    const step = this.#readStep();
    if (!macro || step === undefined) return state;
    const analogTarget = macro.analogTargets[step];
    if (analogTarget) return withStickMoved(state, analogTarget);
    // Buttons that the player holds stay pressed; the macro only adds to them, and only for player
    // index 0.
    return withButtons(
      state,
      (button, playerIndex) =>
        button.pressed || (playerIndex === 0 && button.buttonId === macro.buttonIds[step]),
    );
  }

  #readStep(): number | undefined {
    if (!this.#macro) return undefined;
    const { buttonIds, delayMs, holdMs } = this.#macro;
    const now = performance.now();
    // With holdMs 50 and delayMs 30, a first tick at 0 holds step 0 until 50. A tick at 64 begins
    // the pause, which ends at 80 and not at 94, so late ticks don't add up. Had the page stood
    // still until 500, the pause would run until 530.
    if (now > this.#phaseEndsAt) {
      this.#phase += 1;
      const length = this.#phase % 2 === 0 ? holdMs : delayMs;
      const endsAt = this.#phaseEndsAt + length;
      // A page that stood still for a while goes on where it was: no press or pause is left out.
      this.#phaseEndsAt = endsAt > now ? endsAt : now + length;
    }
    // Even phases press and odd ones pause: two steps use phases 0 and 2 for presses, 1 and 3 for
    // pauses. From phase 4 on nothing is pressed, though the macro stays set until the next start
    // or cancel.
    const isPressed = this.#phase % 2 === 0 && this.#phase < buttonIds.length * 2;
    return isPressed ? this.#phase / 2 : undefined;
  }
}

/** The first player's stands in the state twice. */
function withStickMoved(
  state: EmulatorInputState,
  { axis, digitalMagnitude = 1, direction, stickId }: EmulatorAnalogTarget,
): EmulatorInputState {
  // Only the target's axis is overwritten, so the player keeps control of the other one. A
  // direction of -1 without a magnitude gives a full -1.
  const stick = { ...state.analog[stickId], [axis]: direction * digitalMagnitude };
  const analog = { ...state.analog, [stickId]: stick };
  const players = state.players.map((player) =>
    player.playerIndex === 0 ? { ...player, analog } : player,
  );
  return { ...state, analog, players };
}
