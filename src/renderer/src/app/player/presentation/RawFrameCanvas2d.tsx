/*
 * Paints raw frames into a 2D canvas that takes the frame's own size, one canvas pixel for each
 * frame pixel. The effect subscribes through `drawNewestRawFrames` and hands its stop function to
 * React, so a new source, session or callback ends the old drawing before the next begins.
 */
import { useEffect, useRef } from "react";
import type { FramePresentedSample } from "../frames/presentation-frame-rate.ts";
import type { RawFrameSource } from "../frames/raw-frame-source.ts";
import { drawNewestRawFrames } from "./newest-raw-frames.ts";
import { useCanvasRelease } from "./useCanvasRelease.ts";

interface RawFrameCanvas2dProps {
  className: string | undefined;
  rawFrameSource: RawFrameSource;
  sessionId: string;
  title: string;
  onFramePresented: (sample: FramePresentedSample) => void;
}

/** Draws raw frames as they are, where the graphics card can't. */
export function RawFrameCanvas2d({
  className,
  onFramePresented,
  rawFrameSource,
  sessionId,
  title,
}: RawFrameCanvas2dProps) {
  const canvasRef = useRef<HTMLCanvasElement>(null);
  useCanvasRelease(canvasRef);

  useEffect(() => {
    const canvas = canvasRef.current;
    // Without alpha the page can't show through, whatever the frame's fourth bytes hold.
    const context = canvas?.getContext("2d", { alpha: false });
    if (!canvas || !context) return;
    return drawNewestRawFrames(rawFrameSource, sessionId, ({ data, frameIndex, height, width }) => {
      const neededBytes = width * height * 4;
      // `ImageData` throws on a zero side or a length other than width * height * 4, so short
      // frames are skipped and longer ones cut: 256 x 224 takes 229376 bytes.
      if (neededBytes === 0 || data.length < neededBytes) return;
      if (canvas.width !== width) canvas.width = width;
      if (canvas.height !== height) canvas.height = height;
      context.putImageData(new ImageData(data.subarray(0, neededBytes), width, height), 0, 0);
      onFramePresented({ frameIndex, presentedAtMs: performance.now(), sessionId });
    });
  }, [onFramePresented, rawFrameSource, sessionId]);

  return (
    <canvas
      ref={canvasRef}
      className={className}
      role="img"
      aria-label={`${title} emulator frame`}
    />
  );
}
