/*
 * Measures the viewport and gives the size at which to show the frame, or undefined before the
 * first measurement. Each measurement goes through the calculation and then the stabilizing step,
 * whose last result lives in a ref, and only a size that really differs reaches state. It measures
 * when the frame's size, session, console or settings change, and whenever the viewport is
 * resized.
 */
import type { FramePresentationEventPayload } from "@retrovane/shared/emulation";
import type { PlatformId } from "@retrovane/shared/platform";
import type { DesktopAudioVideoSettingsSnapshot } from "@retrovane/shared/settings";
import { type RefObject, useLayoutEffect, useRef, useState } from "react";
import {
  calculateFramePresentationSize,
  type FramePresentationSize,
  type StableFramePresentationSizeState,
  stabilizeFramePresentationSize,
} from "./frame-size.ts";

/**
 * Left free on each side: a viewport 1004 wide offers 1000.
 */
const frameSafeInsetPixels = 2;

/** The size at which the frame fills its viewport, kept while the viewport only trembles. */
export function useStableFrameSize(
  viewportRef: RefObject<HTMLElement | null>,
  { height: frameHeight, sessionId, width: frameWidth }: FramePresentationEventPayload,
  platformId: PlatformId,
  { aspectRatio, scaling }: DesktopAudioVideoSettingsSnapshot["video"],
): FramePresentationSize | undefined {
  const [displaySize, setDisplaySize] = useState<FramePresentationSize>();
  const stableSize = useRef<StableFramePresentationSizeState>(undefined);

  // A layout effect, so the size is set before the browser paints.
  useLayoutEffect(() => {
    const viewport = viewportRef.current;
    if (!viewport) return;
    const measure = () => {
      const bounds = viewport.getBoundingClientRect();
      const size = calculateFramePresentationSize({
        containerHeight: Math.max(1, bounds.height - 2 * frameSafeInsetPixels),
        containerWidth: Math.max(1, bounds.width - 2 * frameSafeInsetPixels),
        frameHeight,
        frameWidth,
        platformId,
        videoSettings: { aspectRatio, scaling },
      });
      // The frame's size isn't part of the key, so a game that changes resolution keeps its
      // picture size if the result is nearly the same.
      const key = [sessionId, platformId, aspectRatio, scaling].join(":");
      stableSize.current = stabilizeFramePresentationSize(stableSize.current, size, key);
      const next = stableSize.current.size;
      // A new key brings a new object even for equal numbers. Returning the shown one spares the
      // render and the effects that depend on it.
      setDisplaySize((shown) =>
        shown?.width === next.width && shown.height === next.height ? shown : next,
      );
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(viewport);
    return () => observer.disconnect();
  }, [viewportRef, frameHeight, frameWidth, sessionId, platformId, aspectRatio, scaling]);

  return displaySize;
}
