/*
 * Sorts the addresses that the page asks for: a new window is denied and its address may go to the
 * system, while a navigation in place must lead to the own page.
 */
import { type BrowserWindow, shell } from "electron";
import { isOwnPageAddress } from "./page-address.ts";

const addressesForTheSystem = new Set(["http:", "https:", "mailto:"]);

/** Links open outside; the window itself never leaves the own page. */
export function guardNavigation(window: BrowserWindow): void {
  window.webContents.setWindowOpenHandler(({ url }) => {
    openOutside(url);
    return { action: "deny" };
  });
  // Electron does not emit this for loadURL and loadFile, so the window's first load does not pass
  // through here.
  window.webContents.on("will-navigate", (event) => {
    if (isOwnPageAddress(event.url)) return;
    event.preventDefault();
    console.warn(`[retrovane-window] refused to navigate to ${event.url}`);
  });
}

function openOutside(address: string): void {
  // canParse comes first, since new URL throws on an address that it cannot read.
  if (!URL.canParse(address) || !addressesForTheSystem.has(new URL(address).protocol)) {
    console.warn(`[retrovane-window] refused to open ${address}`);
    return;
  }
  shell.openExternal(address).catch((error) => {
    console.warn(`[retrovane-window] could not open ${address}`, error);
  });
}
