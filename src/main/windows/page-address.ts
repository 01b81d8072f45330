import path from "node:path";
import { fileURLToPath } from "node:url";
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
  const developmentAddress = developmentPageAddress();
  if (!developmentAddress) return isAddressOfFile(address, pageFilePath);
  return (
    URL.canParse(address) &&
    withoutQueryAndHash(address) === withoutQueryAndHash(developmentAddress)
  );
}

/** Node and the browser spell some addresses differently: a "~", a drive's letter. */
function isAddressOfFile(address: string, filePath: string): boolean {
  try {
    return path.relative(filePath, fileURLToPath(address)) === "";
  } catch {
    return false;
  }
}

function withoutQueryAndHash(address: string): string {
  const url = new URL(address);
  url.search = "";
  url.hash = "";
  return url.href;
}
