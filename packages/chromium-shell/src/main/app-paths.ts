/*
 * Answers where the program's folders are, under the names that Electron uses. A path set by
 * setPath() wins, then come the user's own folders, then those derived from the system. Derived
 * paths call getPath() again, so a chosen "userData" also moves "sessionData", "logs" and
 * "crashDumps".
 */
import os from "node:os";
import path from "node:path";
import type { App } from "electron";
import { initialAppName } from "./app-description.ts";
import { findUserFolder, isUserFolder } from "./user-folders.ts";

type PathName = Parameters<App["getPath"]>[0];

const chosenPaths = new Map<string, string>();
let appName = initialAppName;

export function getName(): string {
  return appName;
}

export function setName(name: string): void {
  appName = name;
}

export function setPath(name: string, folder: string): void {
  if (!path.isAbsolute(folder)) throw new Error("Path must be absolute");
  chosenPaths.set(name, folder);
}

export function getPath(name: PathName): string {
  const chosen = chosenPaths.get(name);
  if (chosen) return chosen;
  if (isUserFolder(name)) return findUserFolder(name);
  switch (name) {
    case "home":
      return os.homedir();
    case "temp":
      return os.tmpdir();
    case "exe":
      return process.execPath;
    case "appData":
      return findAppData();
    case "userData":
      // Worked out at each call, so setName() moves this folder too, unless it was chosen by
      // setPath().
      return path.join(getPath("appData"), appName);
    case "sessionData":
      return getPath("userData");
    case "logs":
      return path.join(getPath("userData"), "logs");
    case "crashDumps":
      return path.join(getPath("userData"), "Crashpad");
    default:
      throw new Error(`Failed to get '${name}' path`);
  }
}

function findAppData(): string {
  const home = os.homedir();
  switch (process.platform) {
    case "win32":
      return process.env.APPDATA ?? path.join(home, "AppData", "Roaming");
    case "darwin":
      return path.join(home, "Library", "Application Support");
    default:
      // An empty variable counts as unset here; joined as it is, it would give a relative path.
      return process.env.XDG_CONFIG_HOME || path.join(home, ".config");
  }
}
