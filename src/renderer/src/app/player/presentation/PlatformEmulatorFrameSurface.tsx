import type { RunnerActiveSession } from "@retrovane/shared/emulation";
import type { PlatformId } from "@retrovane/shared/platform";
import {
  type EmulatorFrameRenderingMode,
  EmulatorFrameViewport,
  type EmulatorFrameViewportProps,
} from "./EmulatorFrameViewport.tsx";

const pointerTouchPlatformIds: readonly PlatformId[] = ["ds", "3ds"];

/** Consoles of the third dimension: their pictures were never meant as single pixels. */
const smoothRenderingPlatformIds: readonly PlatformId[] = [
  "3ds",
  "dreamcast",
  "gamecube",
  "n64",
  "ps1",
  "psp",
  "wii",
];

export function isPointerTouchPlatform(platformId: PlatformId): boolean {
  return pointerTouchPlatformIds.includes(platformId);
}

export function resolveEmulatorFrameRenderingMode(
  platformId: PlatformId,
): EmulatorFrameRenderingMode {
  return smoothRenderingPlatformIds.includes(platformId) ? "smooth" : "pixelated";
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
