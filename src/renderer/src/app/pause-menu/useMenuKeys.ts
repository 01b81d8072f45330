import { type KeyboardEvent, type MouseEvent, useEffect, useRef } from "react";
import { useApplication } from "../root/ApplicationContext.ts";

/**
 * Arrows and Enter act on what is highlighted. A control that was reached with Tab has the keys until
 * the highlight moves, or the mouse is used.
 */
export function useMenuKeys() {
  const { pauseMenu } = useApplication();
  const ref = useRef<HTMLDivElement>(null);
  const letGo = () => {
    const control = document.activeElement;
    if (control instanceof HTMLElement && ref.current?.contains(control)) control.blur();
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: reads the document as it is then
  useEffect(() => pauseMenu.store.subscribe(letGo), [pauseMenu]);

  return {
    onClick({ detail, target }: MouseEvent) {
      const opensList = target instanceof Element && target.closest("[aria-expanded=true]");
      if (detail > 0 && !opensList) letGo();
    },
    onKeyDown(event: KeyboardEvent) {
      const { key, repeat, target } = event;
      if (event.defaultPrevented) return;
      if (target instanceof HTMLButtonElement && (key === "Enter" || key === " ")) {
        event.preventDefault();
        if (!repeat) target.click();
      } else if (target instanceof HTMLInputElement && key === "Escape") {
        letGo();
      }
    },
    ref,
  };
}
