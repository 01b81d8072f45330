import type { EmulatorPointerState } from "@retrovane/shared/emulation";

const pointerCoordinateMinimum = -32768;
const pointerCoordinateMaximum = 32767;

/** Where on the game's touch screen the pointer is; outside the picture its nearest edge counts. */
export function createEmulatorPointerStateFromClientPosition(
  clientX: number,
  clientY: number,
  bounds: Pick<DOMRect, "left" | "top" | "width" | "height">,
  pressed: boolean,
): EmulatorPointerState {
  return {
    pressed,
    x: normalizePointerCoordinate(clientX, bounds.left, bounds.width),
    y: normalizePointerCoordinate(clientY, bounds.top, bounds.height),
  };
}

function normalizePointerCoordinate(
  clientCoordinate: number,
  boundsStart: number,
  boundsLength: number,
): number {
  if (boundsLength <= 0) return 0;
  const share = Math.min(1, Math.max(0, (clientCoordinate - boundsStart) / boundsLength));
  const range = pointerCoordinateMaximum - pointerCoordinateMinimum;
  // Adding 0 turns a negative zero into 0.
  return Math.round(share * range + pointerCoordinateMinimum) + 0;
}
