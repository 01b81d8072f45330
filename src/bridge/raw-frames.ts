import type { RawFramePayload } from "@retrovane/shared/emulation";
import { DesktopIpcChannel } from "@retrovane/shared/ipc";
import { ipcRenderer } from "electron";

type RawFrameListener = (frame: RawFramePayload) => void;

const listeners = new Set<RawFrameListener>();
let subscriptionCount = 0;
let currentPort: MessagePort | null = null;

/**
 * Listens from the bridge's start, so that no port is left with nobody at its end: a port that nobody
 * wants is closed, and the back end opens a new one with its next frame.
 */
export function listenForRawFramePorts(): void {
  ipcRenderer.on(DesktopIpcChannel.emulatorRawFramePortReady, (event) => {
    const [port] = event.ports;
    if (!port) return;
    if (subscriptionCount === 0) port.close();
    else serveFramesFrom(port);
  });
}

export function subscribeRawEmulatorFrameReady(listener: RawFrameListener): () => void {
  listeners.add(listener);
  subscriptionCount += 1;
  return () => {
    listeners.delete(listener);
    subscriptionCount = Math.max(0, subscriptionCount - 1);
    if (subscriptionCount === 0) closeCurrentPort();
  };
}

function serveFramesFrom(port: MessagePort): void {
  closeCurrentPort();
  currentPort = port;
  port.onmessage = (message: MessageEvent<RawFramePayload>) => {
    for (const listener of listeners) listener(message.data);
  };
  port.start();
}

function closeCurrentPort(): void {
  if (!currentPort) return;
  currentPort.onmessage = null;
  currentPort.close();
  currentPort = null;
}
