import type { RefObject } from "react";
import { useEffect } from "react";

type ElementReference = RefObject<HTMLElement | null>;

/** Calls back on every mouse press outside all of the elements. A list must keep its identity. */
export function useOutsideMouseDown(
  refs: ElementReference | readonly ElementReference[],
  enabled: boolean,
  onOutside: ((event: MouseEvent) => void) | undefined,
): void {
  useEffect(() => {
    if (!enabled || !onOutside) return;
    const tracked = "current" in refs ? [refs] : refs;
    const handleMouseDown = (event: MouseEvent) => {
      if (!(event.target instanceof Node)) return;
      const target = event.target;
      if (!tracked.some((ref) => ref.current?.contains(target))) onOutside(event);
    };
    document.addEventListener("mousedown", handleMouseDown);
    return () => document.removeEventListener("mousedown", handleMouseDown);
  }, [refs, enabled, onOutside]);
}
