import type { CSSProperties, RefObject } from "react";
import { useLayoutEffect, useState } from "react";
import type { Anchor, Viewport } from "../utils/popup-placement.ts";

/**
 * Keeps a popup beside its anchor, from before its first paint until it closes.
 * `place` must keep its identity while its inputs stay the same.
 */
export function usePopupStyle(
  open: boolean,
  anchorRef: RefObject<HTMLElement | null>,
  place: (anchor: Anchor, viewport: Viewport) => CSSProperties,
): CSSProperties | undefined {
  const [style, setStyle] = useState<CSSProperties>();

  useLayoutEffect(() => {
    if (!open) return;
    const updatePopupStyle = () => {
      const anchor = anchorRef.current?.getBoundingClientRect();
      if (anchor) setStyle(place(anchor, { width: innerWidth, height: innerHeight }));
    };
    updatePopupStyle();
    window.addEventListener("resize", updatePopupStyle);
    window.addEventListener("scroll", updatePopupStyle, true);
    return () => {
      window.removeEventListener("resize", updatePopupStyle);
      window.removeEventListener("scroll", updatePopupStyle, true);
    };
  }, [open, anchorRef, place]);

  return style;
}
