/*
 * Walks through a list of controls and asks for an input for each, while the caller decides
 * whether an input fits and stores it. An index points at the current control, and the capture
 * result says whether that control is waiting, refused or mapped. An accepted input starts a short
 * timer that moves on, except at the last control, where the dialog waits for the user. Every move
 * clears the result, which also stops a running timer.
 */
import type { ControllerDeviceId } from "@retrovane/shared/input";
import { ArrowLeft, ArrowRight, Check, Gamepad2, RotateCcw } from "lucide-react";
import { useEffect, useEffectEvent, useState } from "react";
import { Badge, Button, classNames } from "../../../ui-kit/index.ts";
import type { CapturedInput } from "../capture/new-inputs.ts";
import { useInputCapture } from "../capture/useInputCapture.ts";
import styles from "../controller-settings.module.css";
import { createCapturedControllerInputLabel } from "../input-labels.ts";
import type { MappingTarget } from "../mapping-targets.ts";
import { ControllerSettingsOverlay, OverlayButtons } from "./ControllerSettingsOverlay.tsx";

interface ControllerMappingCaptureOverlayProps<Id extends string> {
  /** Only this controller is listened to; without it all are. */
  controllerId?: ControllerDeviceId | undefined;
  /**
   * Where to begin; an id that is missing from the targets begins at the first.
   */
  initialTargetId?: Id | undefined;
  /** Gives whether the input can drive the control. */
  onCaptureInput(targetId: Id, input: CapturedInput): boolean;
  onClose(): void;
  /**
   * Order is the order of asking. The list may be empty, in which case nothing is listened to and
   * the buttons that go on are disabled.
   */
  targets: readonly MappingTarget<Id>[];
  title: string;
}

interface Capture {
  inputLabel: string;
  /**
   * False for a refused input: it is shown with a hint, and the same control goes on waiting.
   */
  isAccepted: boolean;
}

/**
 * How long an accepted input stays on screen before the next control is asked for.
 */
const advanceDelayMs = 450;

/** Asks for one control after the other, and goes on by itself. */
export function ControllerMappingCaptureOverlay<Id extends string>({
  controllerId,
  initialTargetId,
  onCaptureInput,
  onClose,
  targets,
  title,
}: ControllerMappingCaptureOverlayProps<Id>) {
  // findIndex gives -1 for an unknown or absent id, which the maximum lifts to 0. With targets a,
  // b and c, starting at "c" gives 2 and starting at "x" gives 0.
  const [index, setIndex] = useState(() =>
    Math.max(
      0,
      targets.findIndex(({ id }) => id === initialTargetId),
    ),
  );
  const [capture, setCapture] = useState<Capture | null>(null);
  const target = targets[index];
  // Also true for an empty list, as 0 >= -1, so no timer can step past the end there.
  const isLast = index >= targets.length - 1;
  const isMapped = capture?.isAccepted ?? false;

  // Result and index change together; a result left behind would show the next control as mapped
  // already and block its input.
  const goTo = (next: number) => {
    setCapture(null);
    setIndex(next);
  };
  // An effect event sees the index of the latest render, so the effect below need not depend on
  // it.
  const advance = useEffectEvent(() => goTo(index + 1));
  // Leaving a control by hand within the delay resets isMapped, and the cleanup then cancels the
  // timer. Without that, pressing Next Control at 200 ms would be followed by a second step at 450
  // ms, skipping a control.
  useEffect(() => {
    if (!isMapped || isLast) return;
    const timer = setTimeout(advance, advanceDelayMs);
    return () => clearTimeout(timer);
  }, [isMapped, isLast]);

  useInputCapture({
    controllerId,
    isActive: target !== undefined && !(isLast && isMapped),
    onInput: (input) => {
      // Further input during the delay is ignored, or a second press would replace the mapping
      // that was just accepted. A refused input does not set isMapped, so another try gets
      // through.
      if (!target || isMapped) return;
      setCapture({
        inputLabel: createCapturedControllerInputLabel(input.source),
        isAccepted: onCaptureInput(target.id, input),
      });
    },
    // Escape opens the menu on most keyboards, so there it can be chosen.
    takesEscape: target?.id === "menu" && !isMapped,
  });

  // Skip and the primary button share this. Nothing is left to save here, since an accepted input
  // was handed to onCaptureInput when it came in; for the same reason Cancel takes nothing back.
  const goOn = isLast ? onClose : () => goTo(index + 1);
  return (
    <ControllerSettingsOverlay
      title="Map Buttons"
      subtitle={title}
      badge={<Badge>{`${Math.min(index + 1, targets.length)} / ${targets.length}`}</Badge>}
      onClose={onClose}
    >
      <div className={styles.capture}>
        <div className={styles.target} aria-live="polite">
          <small>Map this control</small>
          <strong>{target?.label ?? "Nothing to map"}</strong>
          <p>{target?.prompt ?? "This profile does not have any controls ready to map yet."}</p>
        </div>
        <div className={styles.captureStatus} data-mapped={isMapped || undefined} role="status">
          <span className={styles.captureIcon}>
            {isMapped ? (
              <Check size={20} aria-hidden="true" />
            ) : (
              <Gamepad2 size={20} aria-hidden="true" />
            )}
          </span>
          <span className={styles.lines}>
            <small>{isMapped ? "Mapped" : "Waiting for input"}</small>
            <strong>
              {capture?.inputLabel ?? "Move a stick, press a button, or press a keyboard key."}
            </strong>
          </span>
        </div>
      </div>
      <div className={styles.dots} aria-hidden="true">
        {targets.map(({ id }, position) => (
          <span key={id} className={classNames(styles.dot, position <= index && styles.lit)} />
        ))}
      </div>
      <p className={styles.captureHint}>{describeProgress(capture, isLast)}</p>
      <OverlayButtons>
        <Button size="md" disabled={index === 0} onClick={() => goTo(index - 1)}>
          <ArrowLeft size={14} aria-hidden="true" />
          Back
        </Button>
        <Button size="md" onClick={() => goTo(0)}>
          <RotateCcw size={14} aria-hidden="true" />
          Restart
        </Button>
        <Button size="md" disabled={!target} onClick={goOn}>
          {isLast ? "Skip + Finish" : "Skip"}
        </Button>
        <Button size="md" onClick={onClose}>
          Cancel
        </Button>
        <Button size="md" variant="primary" disabled={!target} onClick={goOn}>
          {isLast ? "Finish" : isMapped ? "Next Control" : "Skip Ahead"}
          <ArrowRight size={14} aria-hidden="true" />
        </Button>
      </OverlayButtons>
    </ControllerSettingsOverlay>
  );
}

/**
 * A refusal is checked first, so the two later cases can rely on having either no capture or an
 * accepted one.
 */
function describeProgress(capture: Capture | null, isLast: boolean): string {
  if (capture && !capture.isAccepted) {
    return "That input could not be matched to a controller control. Release it and try another input.";
  }
  if (!capture) {
    return "Setup moves to the next control after input is captured. Skip any control your device does not have.";
  }
  return isLast
    ? "That was the last control. Finish closes this mapper."
    : "Saved. Moving to the next control.";
}
