import type { RawFramePayload } from "@retrovane/shared/emulation";
import type { RawFrameSource } from "../frames/raw-frame-source.ts";

/** In animation frames; long enough for most games to fall back into step by themselves. */
const longestLag = 4;

/**
 * Draws the session's newest frame on each animation frame that has one, until the returned step.
 *
 * Game and screen keep nearly the same pace. When both are at the same moment, two frames arrive
 * before one drawing and none before the next: then the second waits for that one.
 */
export function drawNewestRawFrames(
  source: RawFrameSource,
  sessionId: string,
  draw: (frame: RawFramePayload) => void,
): () => void {
  let waiting: RawFramePayload[] = [];
  let lag = 0;
  let animationFrame = 0;

  const drawNext = () => {
    const isLate = lag === longestLag;
    const [frame] = isLate ? waiting.slice(-1) : waiting;
    waiting = isLate ? [] : waiting.slice(1);
    lag = waiting.length > 0 ? lag + 1 : 0;
    animationFrame = waiting.length > 0 ? requestAnimationFrame(drawNext) : 0;
    if (frame) draw(frame);
  };
  const queue = (frame: RawFramePayload) => {
    if (frame.sessionId !== sessionId) return;
    waiting = [...waiting, frame].slice(-2);
    animationFrame ||= requestAnimationFrame(drawNext);
  };

  const unsubscribe = source.subscribe(queue);
  const newest = source.getLatest(sessionId);
  if (newest) queue(newest);
  return () => {
    unsubscribe();
    cancelAnimationFrame(animationFrame);
  };
}
