/*
 * Keeps what the program registers for a channel and runs it when a page's message comes in. A
 * call that wants an answer goes to the channel's one handler, an event to its listeners. The
 * exported object is where the program registers; the two functions at the end are the way in for
 * messages from the page.
 */
import { EventEmitter } from "node:events";
import type { IpcMain, IpcMainEvent, IpcMainInvokeEvent } from "electron";

type Handler = Parameters<IpcMain["handle"]>[1];

const handlers = new Map<string, Handler>();
const listeners = new EventEmitter();

export const ipcMain: Pick<
  IpcMain,
  "handle" | "removeHandler" | "on" | "off" | "removeListener" | "removeAllListeners"
> = {
  handle(channel, handler) {
    if (handlers.has(channel)) {
      throw new Error(`Attempted to register a second handler for '${channel}'`);
    }
    handlers.set(channel, handler);
  },
  removeHandler(channel) {
    handlers.delete(channel);
  },
  on(channel, listener) {
    listeners.on(channel, listener);
    return ipcMain as IpcMain;
  },
  off(channel, listener) {
    listeners.off(channel, listener);
    return ipcMain as IpcMain;
  },
  removeListener(channel, listener) {
    return ipcMain.off(channel, listener);
  },
  removeAllListeners(channel) {
    listeners.removeAllListeners(channel);
    return ipcMain as IpcMain;
  },
};

/**
 * Being async, it rejects alike for a missing handler, one that throws at once and one whose
 * promise fails, so a caller has one kind of failure to deal with.
 */
export async function answerInvoke(
  event: IpcMainInvokeEvent,
  channel: string,
  args: unknown[],
): Promise<unknown> {
  const handler = handlers.get(channel);
  if (!handler) throw new Error(`No handler registered for '${channel}'`);
  return handler(event, ...args);
}

/**
 * Listeners run before this returns, and one that throws passes its error on to the caller and
 * keeps later ones from running.
 */
export function emitFromPage(event: IpcMainEvent, channel: string, args: unknown[]): void {
  listeners.emit(channel, event, ...args);
}
