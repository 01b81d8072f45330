import type { CorePicture } from "../core/loaded-core.ts";

/** A frame as the core holds it; it is overwritten when the next one runs. */
export interface NewestFrame {
  frameIndex: number;
  picture: CorePicture;
  sessionId: string;
}

/** Takes frames to the back end, leaving out those that a slow reader would only find outdated. */
export interface FrameOutput {
  /** Called for each loaded game, and again when the host has looked away. */
  announce(sessionId: string): Promise<void>;
  /** The same object may be offered again with newer content. */
  offer(frame: NewestFrame): void;
}
