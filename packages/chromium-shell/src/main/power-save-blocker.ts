import type { PowerSaveBlocker } from "electron";
import { ShellChannel } from "../protocol/bridge-messages.ts";
import { BrowserWindow } from "./browser-window.ts";
import { ipcMain } from "./ipc-main.ts";

const blockers = new Set<number>();
let lastId = 0;

/** It is the page that keeps the display awake: browsers know how to on each system. */
export const powerSaveBlocker: PowerSaveBlocker = {
  start() {
    blockers.add(++lastId);
    tellPage();
    return lastId;
  },
  stop(id) {
    const wasStarted = blockers.delete(id);
    tellPage();
    return wasStarted;
  },
  isStarted: (id) => blockers.has(id),
};

ipcMain.handle(ShellChannel.keepDisplayAwake, () => blockers.size > 0);

function tellPage(): void {
  for (const { webContents } of BrowserWindow.getAllWindows()) {
    webContents.send(ShellChannel.keepDisplayAwake, blockers.size > 0);
  }
}
