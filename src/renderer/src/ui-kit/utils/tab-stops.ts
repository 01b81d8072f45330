const focusable = "a[href], button, input, select, textarea, [tabindex]";

export function findTabStops(area: Element): HTMLElement[] {
  return [...area.querySelectorAll<HTMLElement>(focusable)].filter(
    (element) =>
      element.tabIndex >= 0 && !element.matches(":disabled") && element.checkVisibility(),
  );
}
