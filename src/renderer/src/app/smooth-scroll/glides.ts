/*
 * Scrolls an element part of the way at once and the rest over animation frames. The map holds the
 * running glides with their absolute targets: a wheel step sets or moves a target, and each frame
 * closes a share of the distance until the element no longer moves. Starting on one element stops
 * glides on its ancestors and descendants, so nested areas don't scroll against each other.
 */
import { clamp } from "../../ui-kit/utils/number.ts";
import type { Axis, ScrollTarget } from "./scroll-target.ts";
import { scrollPosition, scrollRange } from "./scroll-target.ts";

const IMMEDIATE_SCROLL_RATIO = 0.38;
const FRAME_FOLLOW_RATIO = 0.42;
const STOP_EPSILON = 0.5;

interface Glide {
  /**
   * The latest requested frame, kept so that `stop` can cancel it.
   */
  frame: number;
  x: number;
  y: number;
}

const axes: Axis[] = ["x", "y"];

/** Scrolls elements in eased steps, each element by at most one glide at a time. */
export function createGlides() {
  const glides = new Map<Element, Glide>();

  function stop(element: Element): void {
    const glide = glides.get(element);
    if (glide) cancelAnimationFrame(glide.frame);
    glides.delete(element);
  }

  function stopRelatives(element: Element): void {
    for (const other of [...glides.keys()]) {
      if (other !== element && (other.contains(element) || element.contains(other))) stop(other);
    }
  }

  function step(element: Element, glide: Glide): void {
    if (!element.isConnected) {
      stop(element);
      return;
    }
    // The content may have shrunk since the target was set, which would leave it out of reach.
    for (const axis of axes) glide[axis] = clampToRange(element, axis, glide[axis]);
    let moved = false;
    for (const axis of axes) {
      const position = scrollPosition(element, axis);
      const distance = glide[axis] - position;
      if (Math.abs(distance) <= STOP_EPSILON) continue;
      scrollTo(element, axis, position + distance * FRAME_FOLLOW_RATIO);
      // Read back, since the browser may round the offset. From 99 to a target of 100 the step
      // gives 99.42, which can stay 99 and count as no movement.
      if (scrollPosition(element, axis) !== position) moved = true;
    }
    // Offsets are whole pixels in most windows: the last step can be too small to count.
    if (!moved) {
      for (const axis of axes) scrollTo(element, axis, glide[axis]);
      stop(element);
      return;
    }
    glide.frame = requestAnimationFrame(() => step(element, glide));
  }

  return {
    glide({ node, ...delta }: ScrollTarget): void {
      stopRelatives(node);
      const previous = glides.get(node);
      const targets = { x: 0, y: 0 };
      for (const axis of axes) {
        if (delta[axis] === 0) {
          // An axis without a step keeps its running target, so a vertical step doesn't cut off a
          // horizontal glide.
          targets[axis] = previous?.[axis] ?? scrollPosition(node, axis);
          continue;
        }
        const before = scrollPosition(node, axis);
        scrollTo(node, axis, before + delta[axis] * IMMEDIATE_SCROLL_RATIO);
        // Measured after the immediate part: from 0, a step of 100 moves to 38, and the remaining
        // 62 gives a target of 100. If an earlier target still lies ahead, the 62 is added to that
        // instead.
        const base = getTargetBase(scrollPosition(node, axis), previous?.[axis], delta[axis]);
        const rest = delta[axis] * (1 - IMMEDIATE_SCROLL_RATIO);
        targets[axis] = clampToRange(node, axis, base + rest);
      }
      if (axes.every((axis) => Math.abs(remaining(node, axis, targets)) < STOP_EPSILON)) {
        stop(node);
      } else if (previous) {
        // Changed in place because the pending frame holds this very object; a new one would leave
        // that frame chasing the old target. No second frame is requested, so one loop runs per
        // element.
        Object.assign(previous, targets);
      } else {
        const glide = { ...targets, frame: 0 };
        glide.frame = requestAnimationFrame(() => step(node, glide));
        glides.set(node, glide);
      }
    },

    /** Puts an element that is about to reach its end exactly there. */
    settle({ node, ...delta }: ScrollTarget): void {
      stopRelatives(node);
      stop(node);
      for (const axis of axes) {
        // Only the sign of the step counts: forwards goes to the full range, backwards to 0.
        if (delta[axis] !== 0) scrollTo(node, axis, delta[axis] > 0 ? scrollRange(node, axis) : 0);
      }
    },

    stopAll(): void {
      for (const element of [...glides.keys()]) stop(element);
    },
  };
}

/** A running glide is lengthened while its target still lies ahead; else a new one starts here. */
export function getTargetBase(
  position: number,
  previousTarget: number | undefined,
  delta: number,
): number {
  // A target equal to the position has sign 0 and so isn't ahead of a step that moves.
  const ahead =
    previousTarget !== undefined && Math.sign(previousTarget - position) === Math.sign(delta);
  return ahead ? previousTarget : position;
}

function remaining(element: Element, axis: Axis, targets: Record<Axis, number>): number {
  return targets[axis] - scrollPosition(element, axis);
}

function clampToRange(element: Element, axis: Axis, value: number): number {
  return clamp(value, 0, scrollRange(element, axis));
}

function scrollTo(element: Element, axis: Axis, value: number): void {
  const position = clampToRange(element, axis, value);
  if (axis === "x") element.scrollLeft = position;
  else element.scrollTop = position;
}
