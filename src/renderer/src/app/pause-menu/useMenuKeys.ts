import { type KeyboardEvent, type MouseEvent, useEffect, useRef } from "react";
import { useApplication } from "../root/ApplicationContext.ts";

/**
 * Arrows and Enter act on what is highlighted. A control that was reached with Tab has the keys until
 * the highlight moves or the mouse is used, a list while it is open, a text field until it is left.
 */
export function useMenuKeys() {
  const { pauseMenu } = useApplication();
  const ref = useRef<HTMLDivElement>(null);

  useEffect(() => {
    ref.current?.focus(); // Tab starts from here
    return pauseMenu.store.subscribe(() => {
      if (!findList(document.activeElement)) letGo(ref.current);
    });
  }, [pauseMenu]);

  return {
    onClick({ detail, target }: MouseEvent) {
      const isOpening = findList(target)?.getAttribute("aria-expanded") === "false";
      if (detail > 0 && !isOpening) letGo(ref.current);
    },
    onKeyDown(event: KeyboardEvent) {
      const { currentTarget, key, target } = event;
      const isInMenu = target instanceof HTMLElement && currentTarget.contains(target);
      if (event.defaultPrevented || !isInMenu) return;
      if (target.matches("button") && (key === "Enter" || key === " ")) {
        event.preventDefault();
        target.click();
      } else if (key === "Escape") {
        target.blur();
      }
    },
    onKeyUp({ currentTarget }: KeyboardEvent) {
      const hasListClosed = document.activeElement?.hasAttribute("data-focus-returned");
      if (hasListClosed) letGo(currentTarget);
    },
    ref,
    tabIndex: -1,
  };
}

function findList(target: EventTarget | null): Element | null {
  return target instanceof Element ? target.closest("[role=combobox]") : null;
}

function letGo(menu: Element | null): void {
  const control = document.activeElement;
  const isField = control?.matches("input:not([type=range]), textarea");
  const isReachedWithTab = control instanceof HTMLElement && control.tabIndex >= 0;
  if (isReachedWithTab && menu?.contains(control) && !isField) control.blur();
}
