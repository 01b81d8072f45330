/*
 * Keeps a shader renderer for the canvas and feeds it by one of two paths: raw frames from the
 * source, or PNG frames decoded from the `frame` prop. The first effect makes the renderer and
 * puts it in state, which starts whichever drawing effect fits the transport. A renderer that
 * can't be made and a drawing that throws are both reported through `onRenderUnavailable`.
 */
import type { FramePresentationEventPayload } from "@retrovane/shared/emulation";
import type { DesktopShaderPresetId } from "@retrovane/shared/settings";
import { useEffect, useRef, useState } from "react";
import type { FramePresentedSample } from "../frames/presentation-frame-rate.ts";
import type { RawFrameSource } from "../frames/raw-frame-source.ts";
import { ShaderFrameRenderer } from "../shaders/shader-frame-renderer.ts";
import type { FramePresentationSize } from "./frame-size.ts";
import { drawNewestRawFrames } from "./newest-raw-frames.ts";
import { useCanvasRelease } from "./useCanvasRelease.ts";

interface ShaderFrameCanvasProps {
  className: string | undefined;
  displaySize: FramePresentationSize | undefined;
  frame: FramePresentationEventPayload;
  maximumCanvasScale: number;
  presetId: DesktopShaderPresetId;
  rawFrameSource: RawFrameSource;
  title: string;
  onFramePresented: (sample: FramePresentedSample) => void;
  /** As after sleep: the canvas is told when they are back. */
  onGraphicsLost: (canvas: HTMLCanvasElement) => void;
  onRenderUnavailable: () => void;
}

/** Draws frames through a shader preset on the graphics card. */
export function ShaderFrameCanvas({
  className,
  displaySize,
  frame,
  maximumCanvasScale,
  onFramePresented,
  onGraphicsLost,
  onRenderUnavailable,
  presetId,
  rawFrameSource,
  title,
}: ShaderFrameCanvasProps) {
  const canvasRef = useRef<HTMLCanvasElement>(null);
  useCanvasRelease(canvasRef);
  // State and not a ref: setting it renders again, so the drawing effects below run with the new
  // renderer. It is undefined until the first effect has run, and stays so if making the renderer
  // fails.
  const [renderer, setRenderer] = useState<ShaderFrameRenderer>();
  const { sessionId, transport } = frame;

  // A new preset rebuilds the renderer, and so does a new identity of either callback, so callers
  // should keep the callbacks stable.
  useEffect(() => {
    const canvas = canvasRef.current;
    if (!canvas) return;
    const handleLoss = (event: Event) => {
      event.preventDefault(); // else they stay lost to it
      onGraphicsLost(canvas);
    };
    try {
      const nextRenderer = new ShaderFrameRenderer(canvas, presetId);
      setRenderer(nextRenderer);
      canvas.addEventListener("webglcontextlost", handleLoss);
      return () => {
        canvas.removeEventListener("webglcontextlost", handleLoss);
        nextRenderer.dispose();
        setRenderer(undefined);
      };
    } catch {
      onRenderUnavailable();
    }
  }, [onGraphicsLost, onRenderUnavailable, presetId]);

  useEffect(() => {
    // Depends on the session and transport, not on `frame`, so a new frame object alone doesn't
    // end the subscription and start another.
    if (!renderer || !displaySize || transport !== "raw-rgba") return;
    return drawNewestRawFrames(rawFrameSource, sessionId, (rawFrame) => {
      try {
        renderer.draw(rawFrame, displaySize, maximumCanvasScale);
        // Counted only once `draw` has returned, so a frame that throws isn't reported as
        // presented.
        onFramePresented(describePresented(rawFrame));
      } catch {
        onRenderUnavailable();
      }
    });
  }, [
    displaySize,
    maximumCanvasScale,
    onFramePresented,
    onRenderUnavailable,
    rawFrameSource,
    renderer,
    sessionId,
    transport,
  ]);

  useEffect(() => {
    // Tested on `frame` itself, so that TypeScript knows it has a `dataUrl`.
    if (!renderer || !displaySize || frame.transport !== "png-data-url") return;
    const image = new Image();
    image.decoding = "async";
    image.onload = () => {
      try {
        renderer.draw(frame, displaySize, maximumCanvasScale, image);
        onFramePresented(describePresented(frame));
      } catch {
        onRenderUnavailable();
      }
    };
    image.src = frame.dataUrl;
    // A newer frame or size may come before this picture is decoded. Without its handler the late
    // picture can't be drawn over the newer one.
    return () => {
      image.onload = null;
    };
  }, [displaySize, frame, maximumCanvasScale, onFramePresented, onRenderUnavailable, renderer]);

  return (
    <canvas
      ref={canvasRef}
      className={className}
      role="img"
      aria-label={`${title} emulator frame with shader`}
    />
  );
}

/**
 * The time is read here, so this has to be called right after drawing.
 */
function describePresented({
  frameIndex,
  sessionId,
}: FramePresentationEventPayload): FramePresentedSample {
  return { frameIndex, presentedAtMs: performance.now(), sessionId };
}
