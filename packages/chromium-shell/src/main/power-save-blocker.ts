import type { PowerSaveBlocker } from "electron";
import { ShellChannel } from "../protocol/bridge-messages.ts";
import { BrowserWindow } from "./browser-window.ts";

const blockers = new Set<number>();
let lastId = 0;

/** The page keeps the display awake: browsers know how on each system. */
export const powerSaveBlocker: PowerSaveBlocker = {
  start() {
    blockers.add(++lastId);
    tellPages();
    return lastId;
  },
  stop(id) {
    const wasStarted = blockers.delete(id);
    tellPages();
    return wasStarted;
  },
  isStarted: (id) => blockers.has(id),
};

function tellPages(): void {
  for (const { webContents } of BrowserWindow.getAllWindows()) {
    webContents.send(ShellChannel.keepDisplayAwake, blockers.size > 0);
  }
}
