import { useEffect } from "react";
import { createGlides } from "./glides.ts";
import { findBoundaryScrollTarget, findScrollTarget } from "./scroll-target.ts";
import { normalizeWheelDelta, shouldUseNativeWheel } from "./wheel-event.ts";

/** Eases every wheel step of the page, except for people who ask for less motion. */
export function useSmoothWheelScroll(): void {
  useEffect(() => {
    const reducedMotion = window.matchMedia("(prefers-reduced-motion: reduce)");
    const glides = createGlides();

    const handleWheel = (event: WheelEvent) => {
      if (reducedMotion.matches || shouldUseNativeWheel(event)) return;
      const measured = event.target instanceof HTMLElement ? event.target : document.body;
      const { x, y } = normalizeWheelDelta(event, measured);
      if (x === 0 && y === 0) return;

      const target = findScrollTarget(event.target, x, y);
      if (target) {
        event.preventDefault();
        glides.glide(target);
        return;
      }
      const boundary = findBoundaryScrollTarget(event.target, x, y);
      if (boundary) {
        event.preventDefault();
        glides.settle(boundary);
      }
    };

    // Not passive, or the browser's own scrolling could not be cancelled.
    window.addEventListener("wheel", handleWheel, { passive: false });
    return () => {
      window.removeEventListener("wheel", handleWheel);
      glides.stopAll();
    };
  }, []);
}
