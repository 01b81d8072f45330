/*
 * Chooses, from the session's platform traits, how the viewport shows the picture and takes input:
 * whether the pointer acts as a touch and whether pixels are smoothed. The session supplies
 * platform and title, and the other props pass through as given.
 */
import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import { type PlatformId, platformTraits } from "@retrovane/shared/platform";
import {
  type EmulatorFrameRenderingMode,
  EmulatorFrameViewport,
  type EmulatorFrameViewportProps,
} from "./EmulatorFrameViewport.tsx";

export function isPointerTouchPlatform(platformId: PlatformId): boolean {
  return platformTraits[platformId].hasTouchScreen;
}

export function resolveEmulatorFrameRenderingMode(
  platformId: PlatformId,
): EmulatorFrameRenderingMode {
  return platformTraits[platformId].hasSmoothPicture ? "smooth" : "pixelated";
}

interface PlatformEmulatorFrameSurfaceProps
  extends Omit<
    EmulatorFrameViewportProps,
    "platformId" | "pointerInputEnabled" | "renderingMode" | "title"
  > {
  activeSession: RunnerActiveSession;
}

/** The picture as the session's console wants it. */
export function PlatformEmulatorFrameSurface({
  activeSession: { platformId, title },
  ...rest
}: PlatformEmulatorFrameSurfaceProps) {
  // `rest` is spread first, so the values derived from the session win over any that a caller
  // slips in under the same names.
  return (
    <EmulatorFrameViewport
      {...rest}
      platformId={platformId}
      pointerInputEnabled={isPointerTouchPlatform(platformId)}
      renderingMode={resolveEmulatorFrameRenderingMode(platformId)}
      title={title}
    />
  );
}
