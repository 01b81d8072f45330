import { type KeyboardEvent, type MouseEvent, useEffect, useRef } from "react";
import { useApplication } from "../root/ApplicationContext.ts";

/**
 * Arrows and Enter act on what is highlighted. A control that was reached with Tab has the keys until
 * the highlight moves or the mouse is used, a list while it is open.
 */
export function useMenuKeys() {
  const { pauseMenu } = useApplication();
  const ref = useRef<HTMLDivElement>(null);

  useEffect(() => ref.current?.focus(), []); // Tab starts from here
  useEffect(
    () =>
      pauseMenu.store.subscribe(() => {
        const control = document.activeElement;
        if (ref.current?.contains(control) && !findList(control)) letGo(control);
      }),
    [pauseMenu],
  );

  return {
    onClick({ detail, target }: MouseEvent) {
      const isOpening = findList(target)?.getAttribute("aria-expanded") === "false";
      if (detail > 0 && !isOpening) letGo(document.activeElement);
    },
    onKeyDown(event: KeyboardEvent) {
      const { key, repeat, target } = event;
      if (event.defaultPrevented) return;
      if (target instanceof HTMLButtonElement && (key === "Enter" || key === " ")) {
        event.preventDefault();
        if (!repeat) target.click();
      } else if (target instanceof HTMLInputElement && key === "Escape") {
        letGo(target);
      }
    },
    onKeyUp({ currentTarget }: KeyboardEvent) {
      letGo(currentTarget.querySelector("[data-focus-returned]")); // by a list that has closed
    },
    ref,
    tabIndex: -1,
  };
}

function findList(target: EventTarget | null): Element | null {
  return target instanceof Element ? target.closest("[role=combobox]") : null;
}

function letGo(control: Element | null): void {
  if (control instanceof HTMLElement) control.blur();
}
