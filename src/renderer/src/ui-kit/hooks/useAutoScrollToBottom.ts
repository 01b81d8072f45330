/*
 * Keeps an element scrolled to its end. The caller attaches the returned ref, and each render
 * while enabled scrolls down before the paint and once more in the next frame.
 */
import type { RefObject } from "react";
import { useLayoutEffect, useRef } from "react";

export function useAutoScrollToBottom<Element extends HTMLElement = HTMLDivElement>(
  enabled = true,
): RefObject<Element | null> {
  const ref = useRef<Element>(null);

  // Without dependencies: new content may come with any render.
  useLayoutEffect(() => {
    if (!enabled) return;
    const scrollToBottom = () => {
      const element = ref.current;
      if (element) element.scrollTop = element.scrollHeight;
    };
    scrollToBottom();
    const frame = requestAnimationFrame(scrollToBottom);
    // The next render schedules its own frame, and after unmounting none may be left.
    return () => cancelAnimationFrame(frame);
  });

  return ref;
}
