import { type RefObject, useLayoutEffect, useRef } from "react";
import { returnFocus } from "../../ui-kit/index.ts";

/** Whoever played a game goes on in the library where the game was chosen. */
export function useKeptFocus(): RefObject<HTMLDivElement | null> {
  const ref = useRef<HTMLDivElement>(null);
  const kept = useRef<HTMLElement>(null);
  useLayoutEffect(() => {
    const area = ref.current;
    // What shows only while its card is pointed at can't take it: the card does.
    for (let place = kept.current; place && place !== area; place = place.parentElement) {
      const control = place.querySelector<HTMLElement>("[role='button']") ?? place;
      returnFocus(control);
      if (document.activeElement === control) break;
    }
    return () => {
      const focused = document.activeElement;
      kept.current = focused instanceof HTMLElement && area?.contains(focused) ? focused : null;
    };
  }, []);
  return ref;
}
