/*
 * Turns React pointer events on the picture into touch states for the emulator. A press captures
 * the pointer, moves count only while it is captured, and a release sends a last unpressed state
 * before the input ends.
 */
import type { EmulatorPointerState } from "@retrovane/shared/emulation";
import type { PointerEvent } from "react";
import { createEmulatorPointerStateFromClientPosition } from "./pointer-position.ts";

/** The handlers by which the picture is a touch screen. */
export function createPointerHandlers(
  isTouchScreen: boolean,
  onPointerStateChange: ((state: EmulatorPointerState) => void) | undefined,
  onPointerInputEnd: (() => void) | undefined,
) {
  if (!isTouchScreen) return {};
  const end = () => onPointerInputEnd?.();
  const send = (event: PointerEvent<HTMLElement>, pressed: boolean) => {
    event.preventDefault();
    const bounds = event.currentTarget.getBoundingClientRect();
    const { clientX, clientY } = event;
    onPointerStateChange?.(
      createEmulatorPointerStateFromClientPosition(clientX, clientY, bounds, pressed),
    );
  };
  const isCaptured = ({ currentTarget, pointerId }: PointerEvent<HTMLElement>) =>
    currentTarget.hasPointerCapture(pointerId);

  return {
    onPointerDown(event: PointerEvent<HTMLElement>) {
      // Only the main button, a finger or a pen tip starts a touch.
      if (event.button !== 0) return;
      // Captured, so a drag that leaves the picture still sends its moves here.
      event.currentTarget.setPointerCapture(event.pointerId);
      send(event, true);
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      if (isCaptured(event)) send(event, (event.buttons & 1) !== 0);
    },
    onPointerUp(event: PointerEvent<HTMLElement>) {
      send(event, false);
      if (isCaptured(event)) event.currentTarget.releasePointerCapture(event.pointerId);
      // Releasing the capture also leads to `onLostPointerCapture`, so `onPointerInputEnd` can run
      // more than once for one touch.
      end();
    },
    onPointerLeave(event: PointerEvent<HTMLElement>) {
      // A captured pointer may still be dragging, so only a hovering one ends here.
      if (!isCaptured(event)) end();
    },
    onPointerCancel: end,
    onLostPointerCapture: end,
  };
}
