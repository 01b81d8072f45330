import {
  DesktopIpcChannel,
  type DesktopIpcEventArguments,
  type DesktopIpcEventKey,
} from "@retrovane/shared/ipc";
import { BrowserWindow } from "electron";

/** Tells every open window, hidden and minimised ones included. */
export function sendToAllWindows<Key extends DesktopIpcEventKey>(
  event: Key,
  ...payload: DesktopIpcEventArguments<Key>
): void {
  for (const window of BrowserWindow.getAllWindows()) {
    window.webContents.send(DesktopIpcChannel[event], ...payload);
  }
}
