import { type ControllerDeviceId, keySource } from "@retrovane/shared/input";
import { useEffect, useEffectEvent } from "react";
import { isDialogOpen } from "../../../ui-kit/index.ts";
import { readConnectedPads } from "../../gameplay-input/gamepads.ts";
import { inputPollingIntervalMs } from "../../gameplay-input/input-loop.ts";
import { useApplication } from "../../root/ApplicationContext.ts";
import { type CapturedInput, findPads, NewInputs } from "./new-inputs.ts";

interface InputCaptureOptions {
  /** Only this one is listened to; without it all are. Keys always count. */
  controllerId?: ControllerDeviceId | undefined;
  isActive: boolean;
  /** Escape closes dialogs, and is told only where it means something else. */
  takesEscape?: boolean;
  onInput(input: CapturedInput): void;
}

/** The game and its menu hear nothing of the pads meanwhile. */
export function usePadCapture(isActive: boolean): void {
  const { padCapture } = useApplication();
  useEffect(() => (isActive ? padCapture.begin() : undefined), [isActive, padCapture]);
}

/** Hears of each press of a button, a stick or a key, which nobody else does. */
export function useInputCapture({
  controllerId,
  isActive,
  onInput,
  takesEscape = false,
}: InputCaptureOptions): void {
  usePadCapture(isActive);
  const tell = useEffectEvent(onInput);
  const isCaptured = useEffectEvent(({ code, target }: KeyboardEvent) => {
    if (!isDialogOpen()) return false; // an open list has the keys
    if (code === "Escape") return takesEscape;
    return !(target instanceof HTMLElement && target.matches("input, textarea"));
  });

  useEffect(() => {
    if (!isActive) return;
    const readPads = () => findPads(readConnectedPads(), controllerId);
    const newInputs = new NewInputs(readPads());
    // Not with each frame: a window that draws slowly would miss short presses.
    const timer = setInterval(() => {
      const input = newInputs.read(readPads());
      if (input) tell(input);
    }, inputPollingIntervalMs);
    return () => clearInterval(timer);
  }, [controllerId, isActive]);

  useEffect(() => {
    if (!isActive) return;
    const listen = (event: KeyboardEvent) => {
      if (!isCaptured(event)) return;
      event.preventDefault();
      if (!event.repeat) tell({ controllerId: "keyboard", source: keySource(event.code) });
    };
    // Before the dialog and its buttons, which have uses of their own for some keys.
    window.addEventListener("keydown", listen, true);
    return () => window.removeEventListener("keydown", listen, true);
  }, [isActive]);
}
