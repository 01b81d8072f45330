import { DesktopIpcChannel } from "@retrovane/shared/ipc";
import type { NetplayPublicLobbySummary } from "@retrovane/shared/netplay";
import { type IpcRendererEvent, ipcRenderer } from "electron";
import { invokeDesktopIpc } from "./invoke.ts";

type LobbiesListener = (lobbies: NetplayPublicLobbySummary[]) => void;

const listeners = new Set<LobbiesListener>();
let subscriptionCount = 0;

// A page that is left or loaded anew no longer looks.
window.addEventListener("pagehide", () => {
  if (subscriptionCount > 0) request(DesktopIpcChannel.stopDesktopNetplayPublicLobbyDirectory);
});

/** The back end keeps the directory open exactly while somebody on the page looks at it. */
export function subscribePublicLobbyDirectory(listener: LobbiesListener): () => void {
  listeners.add(listener);
  if (subscriptionCount === 0) {
    ipcRenderer.on(DesktopIpcChannel.desktopNetplayPublicLobbiesChanged, tellListeners);
    request(DesktopIpcChannel.startDesktopNetplayPublicLobbyDirectory);
  }
  subscriptionCount += 1;
  return () => {
    listeners.delete(listener);
    subscriptionCount = Math.max(0, subscriptionCount - 1);
    if (subscriptionCount > 0) return;
    ipcRenderer.off(DesktopIpcChannel.desktopNetplayPublicLobbiesChanged, tellListeners);
    request(DesktopIpcChannel.stopDesktopNetplayPublicLobbyDirectory);
  };
}

function tellListeners(_event: IpcRendererEvent, lobbies: NetplayPublicLobbySummary[]): void {
  for (const listener of listeners) listener(lobbies);
}

function request(channel: string): void {
  invokeDesktopIpc(channel).catch(() => {});
}
