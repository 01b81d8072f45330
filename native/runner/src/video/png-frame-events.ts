/*
 * Encodes one frame at a time and keeps just the newest of those offered meanwhile. An offer
 * replaces the waiting frame and starts the loop unless it is running already; the loop goes on
 * until nothing waits.
 */
import type { RunnerEvents } from "@retrovane/shared/emulation";
import type { FrameOutput, NewestFrame } from "./frame-output.ts";
import { convertPicture } from "./pixels.ts";
import { encodePng } from "./png.ts";

/** Sends frames as events with a PNG inside, for hosts that cannot read the raw stream. */
export class PngFrameEvents implements FrameOutput {
  readonly #sendFrame: (payload: RunnerEvents["frameReady"]) => void;
  #encoding = false;
  #waiting: NewestFrame | null = null;

  constructor(sendFrame: (payload: RunnerEvents["frameReady"]) => void) {
    this.#sendFrame = sendFrame;
  }

  async announce(): Promise<void> {
    // A frame that is already being encoded is still sent.
    this.#waiting = null;
  }

  offer(frame: NewestFrame): void {
    this.#waiting = frame;
    if (!this.#encoding) void this.#encodeNewest();
  }

  async #encodeNewest(): Promise<void> {
    this.#encoding = true;
    while (this.#waiting) {
      const { frameIndex, picture, sessionId } = this.#waiting;
      this.#waiting = null;
      const { height, width } = picture;
      if (width === 0) continue;
      // The pixels are copied before the first wait, so the core may overwrite its picture while
      // the PNG is made.
      const png = await encodePng(convertPicture(picture));
      this.#sendFrame({
        dataUrl: `data:image/png;base64,${png.toString("base64")}`,
        frameIndex,
        height,
        pixelFormat: "png",
        sessionId,
        width,
      });
    }
    this.#encoding = false;
  }
}
