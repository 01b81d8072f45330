import path from "node:path";
import { pathToFileURL } from "node:url";
import type { BrowserWindow } from "electron";

const pageFilePath = path.join(import.meta.dirname, "..", "renderer", "index.html");

/** `RETROVANE_DESKTOP_PAGE_URL` names the page of a development server. */
function developmentPageAddress(): string | null {
  return process.env.RETROVANE_DESKTOP_PAGE_URL || null;
}

export async function loadOwnPage(window: BrowserWindow): Promise<void> {
  const developmentAddress = developmentPageAddress();
  if (developmentAddress) await window.loadURL(developmentAddress);
  else await window.loadFile(pageFilePath);
}

/** Only the own page may hold the bridge. */
export function isOwnPageAddress(address: string): boolean {
  const own = developmentPageAddress() ?? pathToFileURL(pageFilePath).href;
  return withoutQueryAndHash(address) === withoutQueryAndHash(own);
}

function withoutQueryAndHash(address: string): string | null {
  if (!URL.canParse(address)) return null;
  const url = new URL(address);
  url.search = "";
  url.hash = "";
  return url.href;
}
