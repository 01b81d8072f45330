import type { CSSProperties } from "react";
import { clamp } from "../../ui-kit/index.ts";

const roomAbove = 190;
const distance = 14;

/** Above its card or row where there is room, else below, and never beyond the window's sides. */
export function placeHoverTooltip(
  anchor: Pick<DOMRect, "bottom" | "left" | "right" | "top">,
  { height, width }: { height: number; width: number },
): CSSProperties {
  const isAbove = anchor.top > roomAbove;
  const x = clamp((anchor.left + anchor.right) / 2, distance, width - distance);
  const y = isAbove ? anchor.top - distance : anchor.bottom + distance;
  return {
    left: x,
    maxWidth: 2 * Math.min(x, width - x) - distance,
    top: clamp(y, distance, height - distance),
    translate: isAbove ? "-50% -100%" : "-50%",
  };
}
