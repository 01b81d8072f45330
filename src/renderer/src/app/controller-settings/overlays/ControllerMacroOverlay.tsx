/*
 * Builds or edits a macro as a draft that reaches the settings on Save. While recording is on,
 * captured inputs are turned into control ids and appended to the draft, and the timeline below
 * the status shows the result. Name, timing and steps all live in that one draft, so closing
 * without saving drops them together. Whether recording runs is held apart from the draft, which
 * lets Undo and Clear work in the middle of a recording.
 */
import {
  type ControllerMacro,
  controllerMacroTimingPresets,
  longestMacroDelayMs,
  shortestMacroDelayMs,
} from "@retrovane/shared/input";
import { Check, Radio, StepBack, Trash2 } from "lucide-react";
import { useState } from "react";
import { Badge, Button, clamp, FormRow, NumberInput } from "../../../ui-kit/index.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import { SelectRow, TextRow } from "../../settings/SettingRows.tsx";
import { replaceOrAdd } from "../button-profiles.ts";
import { type CapturedInput, isEscape } from "../capture/new-inputs.ts";
import { useInputCapture } from "../capture/useInputCapture.ts";
import { resolveControllerControlId } from "../console-mappings.ts";
import styles from "../controller-settings.module.css";
import { createControllerControlLabel } from "../input-labels.ts";
import { countSteps, createMacro } from "../macros.ts";
import { useOverlay } from "../overlay.ts";
import { useControllerSettings } from "../useControllerSettings.ts";
import { ControllerSettingsOverlay, OverlayButtons } from "./ControllerSettingsOverlay.tsx";

interface ControllerMacroOverlayProps {
  macro?: ControllerMacro;
  /**
   * Picks the heading and the first message; even with "record" nothing is captured until Start
   * Recording is pressed.
   */
  mode: "edit" | "record";
}

const limitMessage = "Macro limit reached. Finish or clear the sequence.";

/** Records buttons in the order in which they are pressed. */
export function ControllerMacroOverlay({ macro: stored, mode }: ControllerMacroOverlayProps) {
  const { controllerSettings } = useApplication();
  const overlay = useOverlay();
  const settings = useControllerSettings();
  // The draft starts from the stored macro or a fresh one. The initializer runs on mount, so a new
  // macro keeps its identity over later renders, and a changed prop does not replace the draft.
  const [macro, setMacro] = useState(() => stored ?? createMacro());
  const [isRecording, setIsRecording] = useState(false);
  const [message, setMessage] = useState(
    mode === "record"
      ? "Press Start Recording, then press the buttons in order."
      : "Edit the macro or record a new sequence.",
  );
  const { delayMs, maxSteps, steps, timingPresetId, title } = macro;
  // With a maxSteps of 3, the third press makes this true and a fourth adds nothing. Recording
  // itself is not stopped, so after Undo Last the next press counts again. While full, the limit
  // text covers the message, which stays in state and shows again once there is room.
  const isFull = steps.length >= maxSteps;
  // Merges into the newest draft rather than the one of this render, so several changes in one
  // event do not overwrite each other.
  const change = (changes: Partial<ControllerMacro>) =>
    setMacro((current) => ({ ...current, ...changes }));

  const start = () => {
    setIsRecording(true);
    setMessage("Press buttons in the order this macro should play.");
  };
  const pause = () => {
    setIsRecording(false);
    setMessage("Recording paused.");
  };
  const record = (input: CapturedInput) => {
    // Escape ends the recording before any mapping is looked up, so it cannot become a step, even
    // if a profile maps it to a control.
    if (isEscape(input)) {
      pause();
      return;
    }
    // Steps hold the control an input stands for, not the raw button or key. A pad button and a
    // keyboard key that resolve to the same control therefore record the same step, and an input
    // that resolves to none is reported and left out.
    const controlId = resolveControllerControlId(settings, input.controllerId, input.source);
    if (!controlId) {
      setMessage("That input is not mapped to a gameplay button.");
    } else if (!isFull) {
      // Appending to the current steps keeps presses that arrive before the next render; building
      // on this render's list would lose the earlier one.
      setMacro((current) => ({ ...current, steps: [...current.steps, { controlId }] }));
      setMessage(`${createControllerControlLabel(controlId)} added.`);
    }
  };
  // Capture is on during recording alone, so typing a macro name does not add steps. Escape has to
  // be requested here, because record uses it to pause.
  useInputCapture({ isActive: isRecording, onInput: record, takesEscape: true });

  const save = () => {
    // The overrides must follow the spread to win over the draft's own values. Any trigger a
    // stored macro carried is cleared, since running a macro is set up as a shortcut of its own.
    const saved = {
      ...macro,
      title: title.trim(),
      trigger: null,
      updatedAt: new Date().toISOString(),
    };
    // The list is read from the settings at the time of the change, so what else was altered while
    // this overlay was open is kept.
    controllerSettings.change((current) => ({
      ...current,
      macros: replaceOrAdd(current.macros, saved),
    }));
    overlay.close();
  };

  return (
    <ControllerSettingsOverlay
      title={mode === "record" ? "Record Macro" : "Edit Macro"}
      subtitle="Build a fixed-timing gameplay sequence."
      badge={<Badge>{countSteps(steps.length)}</Badge>}
      onClose={overlay.close}
    >
      <TextRow label="Macro name" value={title} onChange={(value) => change({ title: value })} />
      <FormRow label="Shortcut" hint="Save this macro, then assign it from the Shortcuts tab." />
      <SelectRow
        label="Timing"
        options={controllerMacroTimingPresets.map((preset) => ({
          label: `${preset.label} (${preset.delayMs} ms)`,
          value: preset.id,
        }))}
        value={timingPresetId}
        onChange={(id) => {
          // A preset brings its delay along, while "custom" keeps the one in use: going from a
          // preset of 80 ms to custom leaves 80 in the field and unlocks it. For an unknown id the
          // spread adds nothing and the delay stays.
          const preset = controllerMacroTimingPresets.find((it) => it.id === id);
          change({
            timingPresetId: id,
            ...(preset && id !== "custom" && { delayMs: preset.delayMs }),
          });
        }}
      />
      <FormRow
        label="Delay between presses"
        control={
          <NumberInput
            aria-label="Delay between presses"
            disabled={timingPresetId !== "custom"}
            min={shortestMacroDelayMs}
            max={longestMacroDelayMs}
            value={delayMs}
            onCommit={(value) =>
              change({ delayMs: clamp(value, shortestMacroDelayMs, longestMacroDelayMs) })
            }
          />
        }
      />
      <div className={styles.captureStatus} data-mapped={!isRecording || undefined} role="status">
        <span className={styles.captureIcon}>
          {isRecording ? (
            <Radio size={20} aria-hidden="true" />
          ) : (
            <Check size={20} aria-hidden="true" />
          )}
        </span>
        <span className={styles.lines}>
          <small>{isRecording ? "Recording" : "Ready"}</small>
          <strong>{isFull ? limitMessage : message}</strong>
        </span>
      </div>
      <MacroTimeline macro={macro} />
      <OverlayButtons>
        <Button
          size="md"
          disabled={steps.length === 0}
          onClick={() => change({ steps: steps.slice(0, -1) })}
        >
          <StepBack size={14} aria-hidden="true" />
          Undo Last
        </Button>
        <Button
          size="md"
          disabled={steps.length === 0}
          onClick={() => {
            // Clearing leaves isRecording alone, so a running recording goes on from an empty
            // sequence.
            change({ steps: [] });
            setMessage("Sequence cleared. Record the buttons in order.");
          }}
        >
          <Trash2 size={14} aria-hidden="true" />
          Clear
        </Button>
        <Button
          size="md"
          active={isRecording}
          disabled={!isRecording && isFull}
          onClick={isRecording ? pause : start}
        >
          <Radio size={14} aria-hidden="true" />
          {isRecording ? "Pause Recording" : "Start Recording"}
        </Button>
        <Button size="md" onClick={overlay.close}>
          Cancel
        </Button>
        <Button
          size="md"
          variant="primary"
          disabled={title.trim() === "" || steps.length === 0}
          onClick={save}
        >
          Save Macro
        </Button>
      </OverlayButtons>
    </ControllerSettingsOverlay>
  );
}

/**
 * The delay belongs to the gaps and not to the steps: three steps at 100 ms read 01, 100 ms, 02,
 * 100 ms, 03, with nothing after the last.
 */
function MacroTimeline({ macro: { delayMs, steps } }: { macro: ControllerMacro }) {
  if (steps.length === 0) {
    return (
      <p className={styles.note}>Press controller buttons or keyboard keys to build the macro.</p>
    );
  }
  return (
    <ol className={styles.timeline}>
      {steps.map(({ controlId }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: steps are told apart by their place alone
        <li key={index}>
          <span className={styles.step}>
            <small>{`${index + 1}`.padStart(2, "0")}</small>
            {createControllerControlLabel(controlId)}
          </span>
          {index < steps.length - 1 && <small>{delayMs} ms</small>}
        </li>
      ))}
    </ol>
  );
}
