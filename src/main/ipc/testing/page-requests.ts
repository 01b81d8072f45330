/*
 * Stands in for Electron's request channel in tests. A spy on ipcMain.handle collects handlers by
 * channel, and ask calls them directly with a made-up event. Call it before the code under test
 * registers its handlers, since earlier ones aren't collected.
 */
import { DesktopIpcChannel, type DesktopIpcRequestKey } from "@retrovane/shared/ipc";
import { type IpcMainInvokeEvent, ipcMain } from "electron";
import { vi } from "vitest";
import type { FakeWindow } from "../../windows/testing/fake-window.ts";

type Handler = (event: IpcMainInvokeEvent, payload?: unknown) => unknown;

const pageUrl = "http://localhost:5173/";

/** Lets a test ask, as a page does, the handlers that are registered from now on. */
export function receivePageRequests() {
  vi.stubEnv("RETROVANE_DESKTOP_PAGE_URL", pageUrl);
  const handlers = new Map<string, Handler>();
  vi.spyOn(ipcMain, "handle").mockImplementation((channel, handler) => {
    // A second handler for a channel fails here instead of silently replacing the first in the
    // map.
    if (handlers.has(channel)) throw new Error(`There are two handlers for ${channel}.`);
    handlers.set(channel, handler);
  });

  async function ask(
    key: DesktopIpcRequestKey,
    payload?: unknown,
    from: { frame?: object | null; window?: FakeWindow } = {},
  ): Promise<unknown> {
    // The default applies only to undefined, so a test can pass null for a frame that is gone.
    const { frame = { parent: null, url: pageUrl }, window } = from;
    const event = { sender: window?.webContents, senderFrame: frame };
    const handler = handlers.get(DesktopIpcChannel[key]) as Handler;
    return handler(event as unknown as IpcMainInvokeEvent, payload);
  }
  return { ask, channels: handlers };
}
