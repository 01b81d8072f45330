/*
 * Adds up counts, bytes and send times of frames and prints them as one line. The record methods
 * write to one shared window object, and a delivery that finds it at least two seconds old logs it
 * and starts the next. No timer is involved, so nothing is printed while no frame is delivered,
 * and the next line then covers the longer span.
 */
import type { FrameReadyEventPayload } from "@retrovane/shared/emulation";
import { formatMegabytes, formatNumber } from "../runner/frame-stream/metric-format.ts";

const logIntervalMs = 2_000;

/** How delivery to the windows goes, logged every two seconds while debug logging is on. */
export class FrameDeliveryMetrics {
  private window = createWindow();

  restart(): void {
    this.window = createWindow();
  }

  recordEnqueued(): void {
    this.window.enqueued += 1;
  }

  recordReplaced(frame: FrameReadyEventPayload): void {
    this.window.replaced += 1;
    this.window.replacedBytes += framePayloadByteLength(frame);
  }

  /**
   * Expects the time for sending one frame to all its windows together, so the average is per
   * frame and not per window.
   */
  recordDelivered(frame: FrameReadyEventPayload, windowCount: number, sendMs: number): void {
    const { window } = this;
    window.delivered += 1;
    window.deliveredBytes += framePayloadByteLength(frame);
    window.windowCount += windowCount;
    window.sendMs += sendMs;
    window.maxSendMs = Math.max(window.maxSendMs, sendMs);
    const elapsedMs = performance.now() - window.startedAtMs;
    if (elapsedMs >= logIntervalMs) this.log(elapsedMs);
  }

  /**
   * Runs only after a delivery was counted, so the averages never divide by zero. With 120
   * deliveries in 2,000 ms, fps is 120 / 2 = 60.
   */
  private log(elapsedMs: number): void {
    const { window } = this;
    console.info(
      [
        "[retrovane-video] rawFrameIpc",
        `enqueued=${window.enqueued}`,
        `delivered=${window.delivered}`,
        `replaced=${window.replaced}`,
        `fps=${formatNumber(window.delivered / (elapsedMs / 1000), 1)}`,
        `deliveredMB=${formatMegabytes(window.deliveredBytes)}`,
        `replacedMB=${formatMegabytes(window.replacedBytes)}`,
        `avgSendMs=${formatNumber(window.sendMs / window.delivered, 2)}`,
        `maxSendMs=${formatNumber(window.maxSendMs, 2)}`,
        `avgWindows=${formatNumber(window.windowCount / window.delivered, 1)}`,
      ].join(" "),
    );
    this.restart();
  }
}

function createWindow() {
  return {
    delivered: 0,
    deliveredBytes: 0,
    enqueued: 0,
    maxSendMs: 0,
    replaced: 0,
    replacedBytes: 0,
    sendMs: 0,
    startedAtMs: performance.now(),
    windowCount: 0,
  };
}

/**
 * Raw frames count the bytes of their pixels, PNG frames the characters of their data URL.
 */
function framePayloadByteLength(frame: FrameReadyEventPayload): number {
  return frame.transport === "raw-rgba" ? frame.data.byteLength : frame.dataUrl.length;
}
