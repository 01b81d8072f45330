import {
  DesktopIpcChannel,
  type DesktopIpcFamily,
  type DesktopIpcHandlers,
} from "@retrovane/shared/ipc";
import { type IpcMainInvokeEvent, ipcMain } from "electron";
import { requireOwnPage } from "./request-sender.ts";

/** Answers one family of requests; a handler too few or too many doesn't compile. */
export function handleRequests<Family extends DesktopIpcFamily>(
  _family: Family,
  handlers: DesktopIpcHandlers<Family, IpcMainInvokeEvent>,
): void {
  type Handler = (payload: unknown, event: IpcMainInvokeEvent) => unknown;
  for (const [key, handler] of Object.entries<Handler>(handlers as Record<string, Handler>)) {
    const channel = DesktopIpcChannel[key as keyof typeof DesktopIpcChannel];
    ipcMain.handle(channel, (event, payload) => {
      requireOwnPage(event);
      return handler(payload, event);
    });
  }
}
