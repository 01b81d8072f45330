/*
 * Connects to the port that the runner announces, sends the token and cuts the received bytes into
 * frames. Chunks go into a queue; while it starts with a complete frame, that frame is skipped if
 * another complete one follows, or else decoded and given to the callback. A lost connection is
 * retried with growing delays, whereas an invalid header ends the stream until connect is called
 * again. One field holds the current socket, and data or a close from a replaced socket is
 * ignored.
 */
import { connect, type Socket } from "node:net";
import type {
  FrameReadyEventPayload,
  RawFrameStreamReadyPayload,
} from "@retrovane/shared/emulation";
import { RawFrameChunkQueue } from "./raw-frame-chunk-queue.ts";
import {
  decodeRawFrameHeader,
  type RawFrameHeader,
  rawFrameHeaderLength,
  rawFrameProtocolVersion,
} from "./raw-frame-header.ts";
import { RawFrameStreamMetrics } from "./raw-frame-stream-metrics.ts";

const reconnectDelayBaseMs = 250;
const reconnectDelayMaxMs = 2_000;

/** Reads the runner's frame stream and hands on only the newest frame of what has arrived. */
export class RawFrameStreamClient {
  private readonly buffer = new RawFrameChunkQueue();
  private readonly metrics: RawFrameStreamMetrics | null;
  private socket: Socket | null = null;
  /**
   * Retries scheduled since the last successful connection; determines the next delay.
   */
  private reconnectAttempts = 0;
  private reconnectTimer: NodeJS.Timeout | null = null;

  constructor(
    private readonly onFrame: (frame: FrameReadyEventPayload) => void,
    private readonly debugLoggingEnabled: boolean,
  ) {
    // Without debug logging there is no metrics object, and the optional calls below do nothing.
    this.metrics = debugLoggingEnabled ? new RawFrameStreamMetrics() : null;
  }

  /** Ends the stream served so far, also when it refuses the new one. */
  connect(payload: RawFrameStreamReadyPayload): void {
    this.disconnect();
    if (!isLoopbackHost(payload.host)) {
      this.log(`Rejected non-loopback raw frame stream host: ${payload.host}`);
    } else if (payload.protocolVersion !== rawFrameProtocolVersion) {
      this.log(
        `Rejected raw frame stream protocol ${payload.protocolVersion}; expected ${rawFrameProtocolVersion}`,
      );
    } else {
      this.reconnectAttempts = 0;
      this.openSocket(payload);
    }
  }

  disconnect(): void {
    const { socket } = this;
    // Cleared before the socket is destroyed, so that its close event doesn't count as a loss and
    // schedule a reconnect.
    this.socket = null;
    if (this.reconnectTimer) clearTimeout(this.reconnectTimer);
    this.reconnectTimer = null;
    this.startEmpty();
    socket?.destroy();
  }

  private openSocket(payload: RawFrameStreamReadyPayload): void {
    const socket = connect({ host: payload.host, noDelay: true, port: payload.port });
    this.socket = socket;
    // Half a frame left from the last connection would shift every header of this one.
    this.startEmpty();
    socket.on("connect", () => {
      this.reconnectAttempts = 0;
      // Sent anew on each connection, including reconnects.
      socket.write(`${payload.token}\n`);
    });
    socket.on("data", (chunk) => {
      if (this.socket === socket) this.handleData(chunk);
    });
    // Only logged, as Node emits "close" after an error and the retry starts there. Without this
    // listener the error would be thrown.
    socket.on("error", (error) => this.log(`Raw frame stream socket error: ${error.message}`));
    socket.on("close", () => {
      // The socket was given up by disconnect or replaced, so nothing is to be restored.
      if (this.socket !== socket) return;
      this.socket = null;
      this.buffer.clear();
      this.scheduleReconnect(payload);
    });
  }

  private scheduleReconnect(payload: RawFrameStreamReadyPayload): void {
    // Attempts 0 to 3 give 250, 500, 1000 and 2000 ms; later ones stay at 2000.
    const delayMs = Math.min(
      reconnectDelayBaseMs * 2 ** this.reconnectAttempts,
      reconnectDelayMaxMs,
    );
    this.reconnectAttempts += 1;
    this.log(
      `Raw frame stream closed; reconnecting in ${delayMs}ms for session ${payload.sessionId}`,
    );
    // Unreferenced, so that a pending retry doesn't keep the process alive.
    this.reconnectTimer = setTimeout(() => {
      this.reconnectTimer = null;
      this.openSocket(payload);
    }, delayMs).unref();
  }

  private handleData(chunk: Buffer): void {
    this.buffer.push(chunk);
    this.metrics?.recordChunk(chunk.length, this.buffer.length);
    // One chunk may hold several frames or only part of one; an incomplete rest stays queued for
    // the next chunk.
    while (this.buffer.length >= rawFrameHeaderLength) {
      // Only peeked at, because the header must stay in the queue until its whole frame is there.
      const header = decodeRawFrameHeader(this.buffer.peekBuffer(rawFrameHeaderLength));
      if (typeof header === "string") {
        this.log(header);
        // Without a valid header there is no telling where the next frame starts. Disconnecting
        // also rules out a retry, since the close event then finds no current socket.
        this.disconnect();
        return;
      }
      if (this.buffer.length < header.totalLength) return;
      // With frames 1 to 3 complete and a part of 4, this skips 1 and 2 and delivers 3.
      if (this.hasCompleteFrameAfter(header.totalLength)) {
        this.buffer.consume(header.totalLength);
        this.metrics?.recordSkippedFrame(header.payloadLength);
      } else {
        // The frame has left the queue before the callback runs. If the callback disconnects, the
        // queue is empty and the loop ends.
        this.onFrame(this.readFrame(header));
      }
    }
  }

  private hasCompleteFrameAfter(offset: number): boolean {
    if (this.buffer.length < offset + rawFrameHeaderLength) return false;
    const next = decodeRawFrameHeader(this.buffer.peekBuffer(rawFrameHeaderLength, offset));
    // An invalid header behind this frame doesn't count, so the frame is still delivered before
    // the next round ends the stream.
    return typeof next !== "string" && this.buffer.length >= offset + next.totalLength;
  }

  private readFrame(header: RawFrameHeader): FrameReadyEventPayload {
    const startedAtMs = performance.now();
    // The reads must follow the order in the stream: header, session id, pixel format, payload.
    this.buffer.consume(rawFrameHeaderLength);
    const sessionId = this.buffer.readBuffer(header.sessionIdLength).toString("utf8");
    const pixelFormat = this.buffer.readBuffer(header.pixelFormatLength).toString("utf8");
    const copyStartedAtMs = performance.now();
    // Wraps the block without copying it a second time.
    const data = new Uint8ClampedArray(this.buffer.readArrayBuffer(header.payloadLength));
    const endedAtMs = performance.now();
    if (this.metrics) {
      this.metrics.recordDecodedFrame(
        header.payloadLength,
        endedAtMs - startedAtMs,
        endedAtMs - copyStartedAtMs,
      );
      const logLine = this.metrics.takeLogLine();
      if (logLine) this.log(logLine);
    }
    const { frameIndex, height, pitch, width } = header;
    return {
      data,
      frameIndex,
      height,
      pitch,
      pixelFormat,
      sessionId,
      transport: "raw-rgba",
      width,
    };
  }

  private startEmpty(): void {
    this.buffer.clear();
    this.metrics?.restart();
  }

  private log(message: string): void {
    if (this.debugLoggingEnabled) console.info(`[retrovane-video] ${message}`);
  }
}

function isLoopbackHost(host: string): boolean {
  return host === "127.0.0.1" || host === "localhost" || host === "::1";
}
