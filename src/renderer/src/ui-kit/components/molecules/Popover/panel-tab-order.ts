import type { KeyboardEvent } from "react";
import { findTabStops } from "../../../utils/tab-stops.ts";

/**
 * Tab passes through a panel at the document's end as if it stood right behind its trigger. Gives
 * whether it leaves both.
 */
export function moveFocusThroughPanel(
  event: KeyboardEvent,
  panel: HTMLElement,
  trigger: HTMLElement | null,
): boolean {
  if (event.key !== "Tab" || event.defaultPrevented) return false;
  const stops = findTabStops(panel);
  const comesFromTrigger = event.currentTarget.contains(document.activeElement);
  if (comesFromTrigger) {
    if (event.shiftKey || !stops[0]) return true;
    event.preventDefault();
    stops[0].focus();
  } else if (event.shiftKey && document.activeElement === stops[0]) {
    event.preventDefault();
    trigger?.focus();
  } else if (!event.shiftKey && document.activeElement === stops.at(-1)) {
    // The browser then goes on from the trigger.
    trigger?.focus();
    return true;
  }
  return false;
}
