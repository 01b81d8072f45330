/*
 * Checks which page sent a request and finds the window it belongs to, either as null or as an
 * error when there is none.
 */
import { BrowserWindow, type IpcMainInvokeEvent } from "electron";
import { isOwnPageAddress } from "../windows/page-address.ts";

/** Only the application's own page may ask anything of the back end. */
export function requireOwnPage(event: IpcMainInvokeEvent): void {
  const frame = event.senderFrame;
  // Electron gives no sender frame once it has navigated away or been destroyed. A frame with a
  // parent is embedded, and is refused whatever its address.
  if (!frame || frame.parent || !isOwnPageAddress(frame.url)) {
    throw new Error("This page may not use the desktop bridge.");
  }
}

export function findIpcSenderWindow(event: IpcMainInvokeEvent): BrowserWindow | null {
  return BrowserWindow.fromWebContents(event.sender);
}

export function requireIpcSenderWindow(event: IpcMainInvokeEvent): BrowserWindow {
  const window = findIpcSenderWindow(event);
  if (!window) throw new Error("No browser window is associated with this IPC sender.");
  return window;
}
