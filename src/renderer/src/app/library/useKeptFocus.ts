import { type RefObject, useLayoutEffect, useRef } from "react";
import { returnFocus } from "../../ui-kit/index.ts";

/** Whoever played a game goes on in the library where the game was chosen. */
export function useKeptFocus(): RefObject<HTMLDivElement | null> {
  const ref = useRef<HTMLDivElement>(null);
  const kept = useRef<Element>(null);
  useLayoutEffect(() => {
    const area = ref.current;
    // What shows only while its card is pointed at can't take it: the card does.
    for (let element = kept.current; element && element !== area; element = element.parentElement) {
      if (element instanceof HTMLElement) returnFocus(element);
      if (document.activeElement === element) break;
    }
    return () => {
      const focused = document.activeElement;
      kept.current = area?.contains(focused) ? focused : null;
    };
  }, []);
  return ref;
}
