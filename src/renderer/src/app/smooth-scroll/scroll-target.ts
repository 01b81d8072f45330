const EDGE_EPSILON = 1;

export type Axis = "x" | "y";

export interface ScrollTarget {
  node: Element;
  /** The step on each axis; 0 where the element does not act. */
  x: number;
  y: number;
}

type AxisTest = (element: Element, axis: Axis, delta: number) => boolean;

export function scrollRange(element: Element, axis: Axis): number {
  return axis === "x"
    ? Math.max(0, element.scrollWidth - element.clientWidth)
    : Math.max(0, element.scrollHeight - element.clientHeight);
}

export function scrollPosition(element: Element, axis: Axis): number {
  return axis === "x" ? element.scrollLeft : element.scrollTop;
}

export function isScrollableOverflow(overflow: string): boolean {
  return ["auto", "scroll", "overlay"].includes(overflow);
}

export function canScroll(element: Element, axis: Axis, delta: number): boolean {
  const range = scrollRange(element, axis);
  if (delta === 0 || range <= EDGE_EPSILON) return false;
  const position = scrollPosition(element, axis);
  return delta > 0 ? position < range - EDGE_EPSILON : position > EDGE_EPSILON;
}

export function isBoundaryOverscroll(element: Element, axis: Axis, delta: number): boolean {
  return (
    delta !== 0 && scrollRange(element, axis) > EDGE_EPSILON && !canScroll(element, axis, delta)
  );
}

/** The innermost area around the event's target that can still move in the wheel's direction. */
export function findScrollTarget(from: EventTarget | null, x: number, y: number) {
  return findTarget(from, x, y, canScroll);
}

/** The innermost area that has already reached its end in the wheel's direction. */
export function findBoundaryScrollTarget(from: EventTarget | null, x: number, y: number) {
  return findTarget(from, x, y, isBoundaryOverscroll);
}

function findTarget(
  from: EventTarget | null,
  x: number,
  y: number,
  counts: AxisTest,
): ScrollTarget | undefined {
  for (let node = from instanceof Element ? from : null; node; node = node.parentElement) {
    if (!(node instanceof HTMLElement)) continue;
    const { overflowX, overflowY, position } = getComputedStyle(node);
    const target = {
      node,
      x: isScrollableOverflow(overflowX) && counts(node, "x", x) ? x : 0,
      y: isScrollableOverflow(overflowY) && counts(node, "y", y) ? y : 0,
    };
    if (target.x !== 0 || target.y !== 0) return target;
    // What a dialog covers stays where it is, also when the dialog is drawn inside of it.
    if (position === "fixed") break;
  }
  const page = document.scrollingElement;
  if (!page) return undefined;
  const target = {
    node: page,
    x: counts(page, "x", x) ? x : 0,
    y: counts(page, "y", y) ? y : 0,
  };
  return target.x !== 0 || target.y !== 0 ? target : undefined;
}
