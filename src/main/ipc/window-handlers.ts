/*
 * Answers the page's requests about its own window. Each handler finds the window through the
 * event's sender and ignores the payload, so a page can't name another window.
 */
import {
  approveDesktopWindowClose,
  postponeDesktopWindowClose,
} from "../windows/close-handshake.ts";
import { createWindowStateSnapshot } from "../windows/window-state-sender.ts";
import type { PageRequestHandlers } from "./handle-requests.ts";
import { requireIpcSenderWindow } from "./request-sender.ts";

export function createWindowHandlers(): PageRequestHandlers<"window"> {
  return {
    getWindowState: (_payload, event) => createWindowStateSnapshot(requireIpcSenderWindow(event)),
    closeWindow: (_payload, event) => {
      const window = requireIpcSenderWindow(event);
      // Comes before close(), because that call sets off the window's close event, where a
      // listener can still cancel.
      approveDesktopWindowClose(window);
      window.close();
    },
    postponeWindowClose: (_payload, event) =>
      postponeDesktopWindowClose(requireIpcSenderWindow(event)),
    minimizeWindow: (_payload, event) => requireIpcSenderWindow(event).minimize(),
    toggleMaximizeWindow: (_payload, event) => {
      const window = requireIpcSenderWindow(event);
      if (window.isMaximized()) window.unmaximize();
      else window.maximize();
      // Read after the change, so the page gets the resulting state without asking again.
      return createWindowStateSnapshot(window);
    },
  };
}
