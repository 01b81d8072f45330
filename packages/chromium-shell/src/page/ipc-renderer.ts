/*
 * Carries messages between the page and the back end over one socket that is opened when the
 * module loads. An invoke gets a number and waits in a map until a reply or a failure with that
 * number settles it, while events go to the listeners of their channel. When the socket closes,
 * the invokes still waiting are rejected.
 */
import type { IpcRenderer, IpcRendererEvent } from "electron";
import type { MessageToPage } from "../protocol/bridge-messages.ts";
import { openMessagePort } from "./message-port.ts";
import { MessageSocket } from "./message-socket.ts";
import { bridgeAddress } from "./page-start.ts";

type Listener = (event: IpcRendererEvent, ...args: never[]) => void;

interface PendingInvoke {
  resolve: (value: unknown) => void;
  reject: (error: Error) => void;
}

const listeners = new Map<string, Listener[]>();
const pendingInvokes = new Map<number, PendingInvoke>();
let lastInvokeId = 0;

const socket = new MessageSocket(
  bridgeAddress,
  (message) => receive(message as MessageToPage),
  () => {
    for (const { reject } of pendingInvokes.values()) reject(createGoneError());
    pendingInvokes.clear();
  },
);

function receive(message: MessageToPage): void {
  switch (message.type) {
    case "reply":
      takeInvoke(message.id)?.resolve(message.value);
      break;
    case "failure":
      takeInvoke(message.id)?.reject(new Error(message.message));
      break;
    case "event": {
      const event = { sender: ipcRenderer, ports: message.portAddresses.map(openMessagePort) };
      // `on` and `off` store new arrays, so a listener that removes itself doesn't disturb this
      // loop.
      for (const listener of listeners.get(message.channel) ?? []) {
        listener(event as unknown as IpcRendererEvent, ...(message.args as never[]));
      }
    }
  }
}

const createGoneError = () => new Error("The back end is gone.");

function takeInvoke(id: number): PendingInvoke | undefined {
  const invoke = pendingInvokes.get(id);
  pendingInvokes.delete(id);
  return invoke;
}

function off(channel: string, listener: Listener) {
  const rest = (listeners.get(channel) ?? []).slice();
  const index = rest.lastIndexOf(listener);
  if (index !== -1) rest.splice(index, 1);
  listeners.set(channel, rest);
  return ipcRenderer as IpcRenderer;
}

export const ipcRenderer: Pick<IpcRenderer, "invoke" | "send" | "on" | "off" | "removeListener"> = {
  invoke(channel, ...args) {
    return new Promise((resolve, reject) => {
      // Thrown inside the executor, this rejects the promise rather than reaching the caller
      // directly.
      if (socket.isClosed) throw createGoneError();
      const id = ++lastInvokeId;
      // Sent before it is noted: if the arguments can't be encoded, nothing stays behind in the
      // map. No reply can be handled before this function returns.
      socket.send({ type: "invoke", id, channel, args });
      pendingInvokes.set(id, { resolve, reject });
    });
  },
  send(channel, ...args) {
    socket.send({ type: "send", channel, args });
  },
  on(channel, listener) {
    listeners.set(channel, [...(listeners.get(channel) ?? []), listener]);
    return ipcRenderer as IpcRenderer;
  },
  off,
  removeListener: off,
};
