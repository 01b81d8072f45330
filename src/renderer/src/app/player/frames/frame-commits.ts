/*
 * Holds back a stream of frames so that the page's state changes at a bounded rate. A new frame
 * replaces the waiting one and asks for an animation frame; there it is either committed or, if
 * the last commit is too recent, left for a timer that asks again. The object URLs made for
 * pictures are owned here and released once they are replaced or cleared.
 */
import {
  createFramePresentationEventPayload,
  type FramePresentationEventPayload,
  type FrameReadyEventPayload,
} from "@retrovane/shared/emulation";
import { createFrameObjectUrl } from "./frame-object-url.ts";

const frameCommitIntervalMs = 1000 / 60;
const rawFrameMetadataCommitIntervalMs = 250;

/**
 * Lets frames into the page's state only as often as it can use them: pictures sixty times a second,
 * the description of raw frames, whose pixels take another way, four times. Only the newest waits.
 */
export class FrameCommits {
  readonly #commit: (frame: FramePresentationEventPayload | undefined) => void;
  #pending: FramePresentationEventPayload | undefined;
  #shownObjectUrl: string | undefined;
  #lastCommitAt = 0;
  #animationFrame = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(commit: (frame: FramePresentationEventPayload | undefined) => void) {
    this.#commit = commit;
  }

  enqueue(frame: FrameReadyEventPayload): void {
    this.#pending = createFramePresentationEventPayload(frame);
    this.#requestCommit();
  }

  /**
   * Both waits are cancelled first, so no old frame can be committed after the state was emptied.
   * The time of the last commit stays, so the interval also holds across a clear.
   */
  clear(): void {
    cancelAnimationFrame(this.#animationFrame);
    clearTimeout(this.#timer);
    this.#animationFrame = 0;
    this.#timer = undefined;
    this.#pending = undefined;
    this.#commit(undefined);
    this.#replaceObjectUrl(undefined);
  }

  #requestCommit(): void {
    // A request id is never 0, so ||= lets just one request wait at a time, however many frames
    // arrive.
    this.#animationFrame ||= requestAnimationFrame(() => {
      this.#animationFrame = 0;
      this.#commitPending();
    });
  }

  #commitPending(): void {
    const frame = this.#pending;
    if (!frame) return;
    const isRaw = frame.transport === "raw-rgba";
    const interval = isRaw ? rawFrameMetadataCommitIntervalMs : frameCommitIntervalMs;
    // With the last commit at 1000 and now at 1010, a picture waits about 6.7 ms more and a raw
    // frame 240 ms.
    const remainingMs = this.#lastCommitAt + interval - performance.now();
    if (remainingMs > 0) {
      this.#timer ??= setTimeout(() => {
        this.#timer = undefined;
        this.#requestCommit();
      }, remainingMs);
      return;
    }
    this.#pending = undefined;
    const objectUrl = isRaw ? undefined : tryCreateFrameObjectUrl(frame.dataUrl);
    // A picture that can't be read is dropped before the commit time is noted, so the next one
    // needn't wait for it.
    if (!isRaw && !objectUrl) return;
    this.#lastCommitAt = performance.now();
    this.#commit(isRaw || !objectUrl ? frame : { ...frame, dataUrl: objectUrl });
    // The old address is released only after the new one is committed, so the state never names a
    // released picture.
    this.#replaceObjectUrl(objectUrl);
  }

  #replaceObjectUrl(next: string | undefined): void {
    if (this.#shownObjectUrl) URL.revokeObjectURL(this.#shownObjectUrl);
    this.#shownObjectUrl = next;
  }
}

function tryCreateFrameObjectUrl(dataUrl: string): string | undefined {
  try {
    return createFrameObjectUrl(dataUrl);
  } catch {
    return undefined; // the next frame takes its place
  }
}
