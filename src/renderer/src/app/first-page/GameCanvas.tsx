/*
 * Listens to both frame channels of the desktop and paints the latest frame on a canvas. Frames
 * that arrive faster than the screen repaints replace each other before they are drawn. A change
 * of session ends the subscriptions and starts with no frame.
 */
import type { FrameReadyEventPayload } from "@retrovane/shared/emulation";
import { useEffect, useRef } from "react";
import { desktop } from "../../desktop.ts";
import styles from "./first-page.module.css";

/** Draws the newest frame of the session on the next animation frame. */
export function GameCanvas({ sessionId }: { sessionId: string }) {
  const canvasRef = useRef<HTMLCanvasElement>(null);

  useEffect(() => {
    let newestFrame: FrameReadyEventPayload | null = null;
    let scheduledDraw = 0;

    const draw = () => {
      // Cleared so that the next frame can schedule a draw again; `||=` would otherwise skip it.
      scheduledDraw = 0;
      if (canvasRef.current && newestFrame) drawFrame(canvasRef.current, newestFrame);
    };
    const receive = (frame: FrameReadyEventPayload) => {
      if (frame.sessionId !== sessionId) return;
      newestFrame = frame;
      // Handles are never 0, so 0 means that no draw is pending. Three frames before a repaint
      // cause one draw, of the third.
      scheduledDraw ||= requestAnimationFrame(draw);
    };
    const unsubscribe = [
      desktop.onRawEmulatorFrameReady(receive),
      desktop.onEmulatorFrameReady(receive),
    ];
    return () => {
      cancelAnimationFrame(scheduledDraw);
      for (const end of unsubscribe) end();
    };
  }, [sessionId]);

  return <canvas ref={canvasRef} className={styles.canvas} />;
}

async function drawFrame(canvas: HTMLCanvasElement, frame: FrameReadyEventPayload): Promise<void> {
  const context = canvas.getContext("2d", { alpha: false });
  const { height, width } = frame;
  if (!context || width === 0 || height === 0) return;
  const image =
    frame.transport === "raw-rgba"
      ? new ImageData(frame.data, width, height)
      : await createImageBitmap(await (await fetch(frame.dataUrl)).blob());
  // Setting a canvas's size clears it, even to the same value. It happens after decoding, so no
  // blank canvas shows in between.
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
  if (image instanceof ImageData) context.putImageData(image, 0, 0);
  else context.drawImage(image, 0, 0);
}
