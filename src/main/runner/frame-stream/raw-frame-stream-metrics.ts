/*
 * Adds up figures about chunks, skipped frames and decoded frames and turns them into one log
 * line. The client records events as they happen and asks for the line after each decoded frame.
 * All counts sit in a single window object, which is replaced whole when a line is taken or the
 * stream starts afresh.
 */
import { formatMegabytes, formatNumber } from "./metric-format.ts";

const metricsLogIntervalMs = 2_000;

/** The figures of the last two seconds, kept for the debug log only. */
export class RawFrameStreamMetrics {
  private window = createMetricsSnapshot();

  restart(): void {
    this.window = createMetricsSnapshot();
  }

  recordChunk(chunkLength: number, queuedLength: number): void {
    const { window } = this;
    window.chunks += 1;
    window.chunkBytes += chunkLength;
    window.maxChunkBytes = Math.max(window.maxChunkBytes, chunkLength);
    // The length already includes the chunk just queued, so this catches the peak before frames
    // are taken out.
    window.bufferHighWaterBytes = Math.max(window.bufferHighWaterBytes, queuedLength);
  }

  recordSkippedFrame(payloadBytes: number): void {
    this.window.skippedFrames += 1;
    this.window.skippedBytes += payloadBytes;
  }

  /**
   * The parse time spans the whole read of the frame and includes the copy time, so the two must
   * not be added.
   */
  recordDecodedFrame(payloadBytes: number, parseMs: number, copyMs: number): void {
    const { window } = this;
    window.frames += 1;
    window.payloadBytes += payloadBytes;
    window.parseMs += parseMs;
    window.maxParseMs = Math.max(window.maxParseMs, parseMs);
    window.copyMs += copyMs;
    window.maxCopyMs = Math.max(window.maxCopyMs, copyMs);
  }

  /** The log line, once a window with frames is complete; the next one then begins. */
  takeLogLine(): string | null {
    const { window } = this;
    // Rates use the true length of the window, which may exceed the interval: 120 frames in 2400
    // ms give 50.0 fps.
    const elapsedMs = performance.now() - window.startedAtMs;
    // A window without decoded frames runs on, since the averages below would divide by zero.
    if (elapsedMs < metricsLogIntervalMs || window.frames === 0) return null;
    // Puts a new object in the field; the local variable still holds the finished window for the
    // line below.
    this.restart();
    return [
      "rawFrameMain",
      `frames=${window.frames}`,
      `fps=${formatNumber(window.frames / (elapsedMs / 1000), 1)}`,
      `payloadMB=${formatMegabytes(window.payloadBytes)}`,
      `avgParseMs=${formatNumber(window.parseMs / window.frames, 2)}`,
      `maxParseMs=${formatNumber(window.maxParseMs, 2)}`,
      `avgCopyMs=${formatNumber(window.copyMs / window.frames, 2)}`,
      `maxCopyMs=${formatNumber(window.maxCopyMs, 2)}`,
      `skipped=${window.skippedFrames}`,
      `skippedMB=${formatMegabytes(window.skippedBytes)}`,
      `maxBufferedMB=${formatMegabytes(window.bufferHighWaterBytes)}`,
      `chunks=${window.chunks}`,
      `chunkMB=${formatMegabytes(window.chunkBytes)}`,
      `maxChunkMB=${formatMegabytes(window.maxChunkBytes)}`,
    ].join(" ");
  }
}

function createMetricsSnapshot() {
  return {
    bufferHighWaterBytes: 0,
    chunkBytes: 0,
    chunks: 0,
    copyMs: 0,
    frames: 0,
    maxChunkBytes: 0,
    maxCopyMs: 0,
    maxParseMs: 0,
    parseMs: 0,
    payloadBytes: 0,
    skippedBytes: 0,
    skippedFrames: 0,
    startedAtMs: performance.now(),
  };
}
