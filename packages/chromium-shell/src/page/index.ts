import type * as Electron from "electron";

function comingSoon<T>(name: string): T {
  return new Proxy(class {}, {
    get(_target, member) {
      throw new Error(`${name}.${String(member)} isn't built yet.`);
    },
  }) as T;
}

export const contextBridge = comingSoon<typeof Electron.contextBridge>("contextBridge");
export const ipcRenderer = comingSoon<typeof Electron.ipcRenderer>("ipcRenderer");
export const webUtils = comingSoon<typeof Electron.webUtils>("webUtils");
