const control = "a[href], button, input, select, textarea, [tabindex]";

export function findTabStops(area: Element): HTMLElement[] {
  return [...area.querySelectorAll<HTMLElement>("*")].filter((element) =>
    element.matches(control)
      ? element.tabIndex >= 0 && !element.matches(":disabled") && element.checkVisibility()
      : isLongText(element),
  );
}

/** The browser also stops at what scrolls and holds no control, so that the arrow keys reach it. */
function isLongText(element: HTMLElement): boolean {
  return (
    element.scrollHeight > element.clientHeight &&
    ["auto", "scroll"].includes(getComputedStyle(element).overflowY) &&
    !element.querySelector(control)
  );
}
