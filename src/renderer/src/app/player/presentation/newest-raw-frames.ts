import type { RawFramePayload } from "@retrovane/shared/emulation";
import type { RawFrameSource } from "../frames/raw-frame-source.ts";

/** Draws the session's newest frame on each animation frame that has one, until the returned step. */
export function drawNewestRawFrames(
  source: RawFrameSource,
  sessionId: string,
  draw: (frame: RawFramePayload) => void,
): () => void {
  let pending: RawFramePayload | undefined;
  let animationFrame = 0;
  const queue = (frame: RawFramePayload) => {
    if (frame.sessionId !== sessionId) return;
    pending = frame;
    animationFrame ||= requestAnimationFrame(() => {
      const frameToDraw = pending;
      pending = undefined;
      animationFrame = 0;
      if (frameToDraw) draw(frameToDraw);
    });
  };
  const unsubscribe = source.subscribe(queue);
  const newest = source.getLatest(sessionId);
  if (newest) queue(newest);
  return () => {
    unsubscribe();
    cancelAnimationFrame(animationFrame);
  };
}
