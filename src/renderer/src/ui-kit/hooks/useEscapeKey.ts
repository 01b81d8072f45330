import type { RefObject } from "react";
import { useEffectEvent, useLayoutEffect } from "react";
import { openLayer } from "../utils/open-layers.ts";

/**
 * While enabled, the element is an open layer: Escape reaches it alone as long as it lies on top,
 * also when it does nothing with the key.
 */
export function useEscapeKey(
  enabled: boolean,
  onEscape: ((event: KeyboardEvent) => void) | undefined,
  layerRef: RefObject<HTMLElement | null>,
): void {
  const handleEscape = useEffectEvent((event: KeyboardEvent) => onEscape?.(event));
  useLayoutEffect(() => {
    if (!enabled) return;
    return openLayer({ elementRef: layerRef, onEscape: handleEscape });
  }, [enabled, layerRef]);
}
