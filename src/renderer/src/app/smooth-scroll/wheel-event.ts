/*
 * Decides which wheel events are left to the browser, and turns the others into pixel steps of
 * limited size, whatever unit the device reports.
 */
import { clamp } from "../../ui-kit/utils/number.ts";

const LINE_DELTA_MODE = 1;
const PAGE_DELTA_MODE = 2;
const LINE_DELTA_PX = 32;
const MAX_DELTA_PX = 1200;

const nativeWheelSelector = [
  "input",
  "textarea",
  "select",
  "option",
  "canvas",
  "video",
  "[contenteditable='true']",
  "[data-native-wheel-scroll]",
  "[data-smooth-wheel-scroll='off']",
].join(", ");

/**
 * `closest` starts at the target and climbs, so anything inside a matching element is left alone
 * too. Ctrl with the wheel is the browser's zoom.
 */
export function shouldUseNativeWheel(event: WheelEvent): boolean {
  return (
    event.defaultPrevented ||
    event.ctrlKey ||
    event.metaKey ||
    !(event.target instanceof Element) ||
    event.target.closest(nativeWheelSelector) !== null
  );
}

/** The wheel step in pixels; the element's size is what a page-wise wheel moves by. */
export function normalizeWheelDelta(
  event: Pick<WheelEvent, "deltaX" | "deltaY" | "deltaMode" | "shiftKey">,
  element: HTMLElement,
): { x: number; y: number } {
  // A device or browser that already reports a sideways step keeps both axes as they are.
  const sideways = event.shiftKey && event.deltaX === 0;
  const x = sideways ? event.deltaY : event.deltaX;
  const y = sideways ? 0 : event.deltaY;
  return {
    x: clamp(x * pixelsPerUnit(event.deltaMode, element.clientWidth), -MAX_DELTA_PX, MAX_DELTA_PX),
    y: clamp(y * pixelsPerUnit(event.deltaMode, element.clientHeight), -MAX_DELTA_PX, MAX_DELTA_PX),
  };
}

/**
 * Any other mode counts as pixels and is taken one to one.
 */
function pixelsPerUnit(deltaMode: number, pageSize: number): number {
  if (deltaMode === PAGE_DELTA_MODE) return pageSize;
  return deltaMode === LINE_DELTA_MODE ? LINE_DELTA_PX : 1;
}
