import { existsSync } from "node:fs";
import path from "node:path";

export type DesktopShell = "chromium" | "electron";

/** Electron's own program, where npm could fetch it. */
export function hasElectron(): boolean {
  return existsSync(path.join(import.meta.dirname, "..", "node_modules", "electron", "dist"));
}
