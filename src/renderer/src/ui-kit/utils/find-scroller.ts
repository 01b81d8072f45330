/** What scrolls the element. */
export function findScroller(element: Element): HTMLElement | null {
  const parent = element.parentElement;
  // With no scrolling ancestor, the walk ends above the root element with null.
  if (!parent || /auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent;
  return findScroller(parent);
}
