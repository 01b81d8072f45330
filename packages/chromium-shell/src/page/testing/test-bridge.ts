/*
 * Puts the two IPC objects and three promise helpers on the global object, where code run in the
 * page can await one event, one message or one failure.
 */
import type { IpcRendererEvent } from "electron";
import { ipcRenderer, webUtils } from "../index.ts";

/** What the tests call in the page. */
Object.assign(globalThis, { ipcRenderer, webUtils, nextEvent, nextMessage, failureOf });

function nextEvent(target: EventTarget, type: string): Promise<Event> {
  return new Promise((resolve) => target.addEventListener(type, resolve, { once: true }));
}

function nextMessage(channel: string): Promise<{ event: IpcRendererEvent; args: unknown[] }> {
  return new Promise((resolve) => {
    // The listener has a name so that it can take itself off.
    ipcRenderer.on(channel, function listen(event, ...args) {
      ipcRenderer.off(channel, listen);
      resolve({ event, args });
    });
  });
}

function failureOf(request: () => Promise<unknown>): Promise<string> {
  return request().then(
    () => "no failure",
    (error) => error.message,
  );
}
