import type { FrameReadyEventPayload } from "@retrovane/shared/emulation";
import { DesktopIpcChannel } from "@retrovane/shared/ipc";
import { BrowserWindow, MessageChannelMain, type MessagePortMain } from "electron";
import { FrameDeliveryMetrics } from "./frame-delivery-metrics.ts";

const switchedOffValues = ["0", "false", "FALSE", "no", "NO"];

/** A page that hangs would else leave the back end with all frames since. */
const maxFramesBehind = 2;

const repeatDelayMs = 500;

/** Only the Chromium shell tells how many bytes the page hasn't taken yet. */
type RawFramePort = MessagePortMain & { bufferedAmount?: number };

/** Keeps the newest frame and hands it to the windows at an even pace. */
export class FrameIpcDeliveryScheduler {
  private pendingFrame: FrameReadyEventPayload | null = null;
  private lastFrame: FrameReadyEventPayload | null = null;
  private lastDeliveryAtMs = Number.NEGATIVE_INFINITY;
  private scheduledDelivery: NodeJS.Timeout | null = null;
  private scheduledRepeat: NodeJS.Timeout | null = null;
  private readonly rawFramePorts = new WeakMap<BrowserWindow, MessagePortMain>();
  private readonly portDisabledWindows = new WeakSet<BrowserWindow>();
  private readonly metrics: FrameDeliveryMetrics | null;

  constructor(
    private readonly frameRateCap = 60,
    debugLoggingEnabled = false,
    private readonly listTargets = getFrameDeliveryTargets,
    private readonly deliverFrame = (window: BrowserWindow, frame: FrameReadyEventPayload) =>
      this.deliverFrameToWindow(window, frame),
    private readonly createChannel = createBridgeRawFrameChannel,
    private readonly rawFramePortsEnabled = isRawFramePortDeliveryEnabled(),
  ) {
    this.metrics = debugLoggingEnabled ? new FrameDeliveryMetrics() : null;
  }

  enqueue(frame: FrameReadyEventPayload): void {
    if (this.pendingFrame) this.metrics?.recordReplaced(this.pendingFrame);
    this.metrics?.recordEnqueued();
    this.pendingFrame = frame;
    if (this.scheduledDelivery) return;
    const minimumIntervalMs = Math.max(1, Math.floor(1000 / this.frameRateCap));
    const elapsedMs = performance.now() - this.lastDeliveryAtMs;
    this.scheduledDelivery = setTimeout(
      () => this.deliverPendingFrame(),
      // Not rounded up, or deliveries would fall behind games of 60 frames a second.
      Math.max(0, minimumIntervalMs - elapsedMs),
    );
  }

  /** The time of the last delivery stays, so that the next game keeps the pace. */
  clear(): void {
    if (this.scheduledDelivery) clearTimeout(this.scheduledDelivery);
    this.scheduledDelivery = null;
    this.pendingFrame = null;
    this.lastFrame = null;
    this.metrics?.restart();
  }

  private deliverPendingFrame(): void {
    const frame = this.pendingFrame;
    this.scheduledDelivery = null;
    this.pendingFrame = null;
    if (!frame) return;
    this.lastFrame = frame;
    this.lastDeliveryAtMs = performance.now();
    const windows = this.listTargets();
    for (const window of windows) {
      if (!window.isDestroyed()) this.deliverFrame(window, frame);
    }
    this.metrics?.recordDelivered(frame, windows.length, performance.now() - this.lastDeliveryAtMs);
  }

  /** A page that was loaded again must show a paused game too, of which no further frame comes. */
  private repeatLastFrame(): void {
    this.scheduledRepeat ??= setTimeout(() => {
      this.scheduledRepeat = null;
      if (this.lastFrame && !this.pendingFrame) this.enqueue(this.lastFrame);
    }, repeatDelayMs).unref();
  }

  /** Raw frames go over a port of the window's own; whatever can't goes over the event channel. */
  private deliverFrameToWindow(window: BrowserWindow, frame: FrameReadyEventPayload): void {
    const usesPort =
      frame.transport === "raw-rgba" &&
      this.rawFramePortsEnabled &&
      !this.portDisabledWindows.has(window);
    if (usesPort) {
      try {
        const port: RawFramePort = this.getRawFramePort(window);
        const isPageBehind = (port.bufferedAmount ?? 0) > maxFramesBehind * frame.data.byteLength;
        if (!isPageBehind) port.postMessage(frame);
        return;
      } catch {
        this.disableRawFramePort(window);
      }
    }
    sendFrameOverIpc(window, frame);
  }

  private getRawFramePort(window: BrowserWindow): MessagePortMain {
    return this.rawFramePorts.get(window) ?? this.openRawFramePort(window);
  }

  /** The port lasts until the page lets go of its end or the window closes. */
  private openRawFramePort(window: BrowserWindow): MessagePortMain {
    const { port1: port, port2: pagePort } = this.createChannel();
    const cleanUp = () => {
      port.off("close", cleanUp);
      window.off("closed", cleanUp);
      if (this.rawFramePorts.get(window) === port) this.rawFramePorts.delete(window);
      port.close();
    };
    port.on("close", cleanUp);
    port.once("close", () => this.repeatLastFrame());
    window.on("closed", cleanUp);
    port.start();
    this.rawFramePorts.set(window, port);
    try {
      window.webContents.postMessage(DesktopIpcChannel.emulatorRawFramePortReady, null, [pagePort]);
    } catch (error) {
      cleanUp();
      throw error;
    }
    return port;
  }

  private disableRawFramePort(window: BrowserWindow): void {
    this.portDisabledWindows.add(window);
    this.rawFramePorts.get(window)?.close();
    this.rawFramePorts.delete(window);
  }
}

export function getFrameDeliveryTargets(): BrowserWindow[] {
  return BrowserWindow.getAllWindows().filter(
    (window) => !window.isDestroyed() && window.isVisible() && !window.isMinimized(),
  );
}

export function sendFrameOverIpc(window: BrowserWindow, frame: FrameReadyEventPayload): void {
  window.webContents.send(DesktopIpcChannel.emulatorFrameReady, frame);
}

export function isRawFramePortDeliveryEnabled(): boolean {
  return !switchedOffValues.includes(process.env.RETROVANE_RAW_FRAME_MESSAGE_PORT ?? "");
}

function createBridgeRawFrameChannel(): MessageChannelMain {
  return new MessageChannelMain();
}
