import type { RawFramePayload } from "@retrovane/shared/emulation";

type RawFrameListener = (frame: RawFramePayload) => void;

/** Hands the pixels of each frame to whoever draws them, past the page's state. */
export interface RawFrameSource {
  publish(frame: RawFramePayload): void;
  /** Returns the step that ends the subscription. */
  subscribe(listener: RawFrameListener): () => void;
  getLatest(sessionId: string): RawFramePayload | undefined;
  clear(): void;
}

export function createRawFrameSource(): RawFrameSource {
  const listeners = new Set<RawFrameListener>();
  const latestFrames = new Map<string, RawFramePayload>();
  return {
    publish(frame) {
      latestFrames.set(frame.sessionId, frame);
      for (const listener of listeners) listener(frame);
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    getLatest: (sessionId) => latestFrames.get(sessionId),
    clear: () => latestFrames.clear(),
  };
}
