/*
 * Registers each handler of a family on its own IPC channel. A request must pass the sender check
 * before its handler runs, and what the handler throws goes through withPlainReason on its way to
 * the page.
 */
import { withPlainReason } from "@retrovane/node-kit/system-reason";
import {
  DesktopIpcChannel,
  type DesktopIpcFamily,
  type DesktopIpcHandlers,
} from "@retrovane/shared/ipc";
import { type IpcMainInvokeEvent, ipcMain } from "electron";
import { requireOwnPage } from "./request-sender.ts";

/** The answers to one family of requests; one too few or too many doesn't compile. */
export type PageRequestHandlers<Family extends DesktopIpcFamily> = DesktopIpcHandlers<
  Family,
  IpcMainInvokeEvent
>;

export function handleRequests<Family extends DesktopIpcFamily>(
  handlers: PageRequestHandlers<Family>,
): void {
  type Handler = (payload: unknown, event: IpcMainInvokeEvent) => unknown;
  for (const [key, handler] of Object.entries<Handler>(handlers as Record<string, Handler>)) {
    const channel = DesktopIpcChannel[key as keyof typeof DesktopIpcChannel];
    ipcMain.handle(channel, async (event, payload) => {
      // Stands outside the try, so a refused sender's error isn't reworded.
      requireOwnPage(event);
      try {
        // Without the await, a rejected promise would leave the try block uncaught.
        return await handler(payload, event);
      } catch (error) {
        throw withPlainReason(error);
      }
    });
  }
}
