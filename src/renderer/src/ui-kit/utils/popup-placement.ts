/*
 * Works out the styles that put popovers, select lists and search results beside an anchor. Each
 * placing function settles a width, picks the side by the room around the anchor, and joins the
 * vertical part with a left edge kept inside the window. All numbers are pixels counted from the
 * window's edges, so they suit an element positioned against the window. Nothing is measured or
 * remembered here: when the anchor or the window changes, the caller has to place again.
 */
import type { CSSProperties } from "react";
import { clamp } from "./number.ts";

export type PopoverPlacement = "bottom-start" | "bottom-end" | "top-start" | "top-end";

/** The sides of an element's box in the window. */
export interface Anchor {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

export interface Viewport {
  width: number;
  height: number;
}

const viewportPadding = 12;
const dropdownGap = 6;
/**
 * Serves twice: as the room a popover needs to open above on request, and as the least height
 * limit a popup gets.
 */
const minimumHeight = 120;
const minimumPopupWidth = 160;
const maximumPopupWidth = 360;
const minimumDropdownWidth = 280;

/** Only a width in pixels is known beforehand; any other panel is placed by the width it has got. */
export function placePopover(
  anchor: Anchor,
  viewport: Viewport,
  placement: PopoverPlacement,
  width: number | string | undefined,
  measuredWidth = 280,
): CSSProperties {
  const usableWidth = usable(viewport, 120);
  // A width given as text, such as a percentage, cannot be reckoned with, so the measured one
  // stands in for it when the left edge is worked out.
  const panelWidth = Math.min(typeof width === "number" ? width : measuredWidth, usableWidth);
  const room = roomAround(anchor, viewport);
  // A popover meant for above stays there while it has 120 px, even if there is more room below.
  // One meant for below flips only when it has less than 140 there and more above.
  const above = placement.startsWith("top") ? room.above >= minimumHeight : shouldFlip(room, 140);
  return {
    ...beside(anchor, viewport, above, 320),
    left: keepInside(
      placement.endsWith("end") ? anchor.right - panelWidth : anchor.left,
      panelWidth,
      viewport,
    ),
    width: typeof width === "number" ? panelWidth : width,
    maxWidth: usableWidth,
  };
}

export function placeSelectList(
  anchor: Anchor,
  viewport: Viewport,
  estimatedWidth: number,
): CSSProperties {
  const maxWidth = Math.min(maximumPopupWidth, usable(viewport, 80));
  const triggerWidth = anchor.right - anchor.left;
  // The upper limit is applied last and so wins: in a window 150 px wide the list gets 126,
  // although 160 is the usual minimum.
  const width = Math.min(Math.max(triggerWidth, estimatedWidth, minimumPopupWidth), maxWidth);
  const above = shouldFlip(roomAround(anchor, viewport), 160);
  return {
    ...beside(anchor, viewport, above, 280),
    left: keepInside(anchor.left, width, viewport),
    width,
    maxWidth,
  };
}

/** The width for labels of up to this many characters. */
export function estimateOptionWidth(longestLabel: number): number {
  // From 14 to 38 characters the label decides the width; shorter and longer ones meet the limits.
  return clamp(longestLabel * 8 + 54, minimumPopupWidth, maximumPopupWidth);
}

export function placeSearchResults(
  anchor: Anchor,
  viewport: Viewport,
  maximumHeight: number,
): CSSProperties {
  // In a narrow window the limit itself does not fall below 280, so the results never get narrower
  // than that.
  const maxWidth = usable(viewport, minimumDropdownWidth);
  const width = Math.min(Math.max(anchor.right - anchor.left, minimumDropdownWidth), maxWidth);
  const above = shouldFlip(roomAround(anchor, viewport), 160);
  return {
    ...beside(anchor, viewport, above, maximumHeight),
    left: keepInside(anchor.left, width, viewport),
    width,
    maxWidth,
  };
}

interface Room {
  above: number;
  below: number;
}

function roomAround(anchor: Anchor, viewport: Viewport): Room {
  // Either number may be negative, when the anchor reaches into the padding or lies beyond the
  // window's edge.
  return {
    above: anchor.top - viewportPadding,
    below: viewport.height - anchor.bottom - viewportPadding,
  };
}

function shouldFlip(room: Room, neededBelow: number): boolean {
  // Too little room below is not enough to flip: the side above must also be larger, or the popup
  // would lose height by it.
  return room.below < neededBelow && room.above > room.below;
}

function beside(
  anchor: Anchor,
  viewport: Viewport,
  above: boolean,
  maximumHeight: number,
): CSSProperties {
  const room = roomAround(anchor, viewport);
  const height = Math.max(minimumHeight, (above ? room.above : room.below) - dropdownGap);
  // Just one vertical edge is set, the one next to the anchor. Above, that is the lower edge, so a
  // popup shorter than its limit still sits close to the anchor instead of floating over it.
  return {
    maxHeight: Math.min(maximumHeight, height),
    ...(above
      ? { bottom: viewport.height - anchor.top + dropdownGap }
      : { top: anchor.bottom + dropdownGap }),
  };
}

function usable(viewport: Viewport, minimum: number): number {
  return Math.max(minimum, viewport.width - 2 * viewportPadding);
}

function keepInside(left: number, width: number, viewport: Viewport): number {
  // The right limit is applied after the left one and wins where both cannot be kept.
  return Math.min(Math.max(left, viewportPadding), viewport.width - viewportPadding - width);
}
