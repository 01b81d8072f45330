import type * as Electron from "electron";

// The shape comes first, so that others can build against it; the modules follow one by one.
function comingSoon<T>(name: string): T {
  return new Proxy(class {}, {
    get(_target, member) {
      throw new Error(`${name}.${String(member)} isn't built yet.`);
    },
  }) as T;
}

export const app = comingSoon<typeof Electron.app>("app");
export const BrowserWindow = comingSoon<typeof Electron.BrowserWindow>("BrowserWindow");
export const ipcMain = comingSoon<typeof Electron.ipcMain>("ipcMain");
export const protocol = comingSoon<typeof Electron.protocol>("protocol");
export const dialog = comingSoon<typeof Electron.dialog>("dialog");
export const shell = comingSoon<typeof Electron.shell>("shell");
export const safeStorage = comingSoon<typeof Electron.safeStorage>("safeStorage");
export const powerSaveBlocker = comingSoon<typeof Electron.powerSaveBlocker>("powerSaveBlocker");
export const MessageChannelMain =
  comingSoon<typeof Electron.MessageChannelMain>("MessageChannelMain");
