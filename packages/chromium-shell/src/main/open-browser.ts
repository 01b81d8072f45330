/*
 * Finds an installed browser and starts it on the start page with a profile, switches and
 * environment that suit the wanted look. The profile is made ready first, because the browser
 * reads it as it starts. The page server's port must be known, too, since a switch leads the
 * page's host name there.
 */
import { existsSync } from "node:fs";
import path from "node:path";
import { BrowserProcess } from "../browser/browser-process.ts";
import { BrowserStartError } from "../browser/browser-start-error.ts";
import { findBrowser } from "../browser/find-browser.ts";
import { createLocaleEnvironment } from "../browser/locale-environment.ts";
import { findBrowserFolder } from "../browser/snap.ts";
import { pageHost, startPage } from "../protocol/addresses.ts";
import { getPath } from "./app-paths.ts";
import { listBrowserSwitches } from "./command-line.ts";
import { pageServer } from "./page-server.ts";
import { removeStaleBrowserLock } from "./stale-browser-lock.ts";
import { tryToWrite } from "./try-to-write.ts";
import { createThemeEnvironment, isDark } from "./window-theme.ts";

export interface BrowserWindowLook {
  backgroundColor: string;
  width: number;
  height: number;
  isFullScreen: boolean;
}

export async function openBrowser(look: BrowserWindowLook): Promise<BrowserProcess> {
  const program = findBrowser();
  if (!program) throw new BrowserStartError("No browser is installed.");
  // The folder depends on the browser that was found, so the preparation, the switch and the theme
  // all have to use this result.
  const profileFolder = findBrowserFolder(program, getPath("sessionData"));
  prepareProfile(profileFolder);
  const switches = [
    ...listBrowserSwitches(),
    `--user-data-dir=${profileFolder}`,
    `--host-resolver-rules=${createHostRules(await pageServer.port())}`,
    `--window-size=${look.width},${look.height}`,
    // Hides the warning about the switches above and below.
    "--test-type",
  ];
  if (isDark(look.backgroundColor)) switches.push("--force-dark-mode");
  if (look.isFullScreen) switches.push("--start-fullscreen");
  // Chromium refuses to start as root with its sandbox on. Windows has no getuid, and there the
  // optional call gives undefined.
  if (process.getuid?.() === 0) switches.push("--no-sandbox");
  const browser = new BrowserProcess({
    program,
    switches,
    startPage,
    environment: {
      ...createLocaleEnvironment(),
      ...createThemeEnvironment(profileFolder, look.backgroundColor),
    },
  });
  // Where Electron has it, too.
  browser.readVersion().then(
    (chrome) => Object.assign(process.versions, { chrome }),
    () => {},
  );
  // The version may not be in process.versions yet at this point, and if it can't be read it stays
  // out without an error.
  return browser;
}

/** Cookies don't tell ports apart: at any other port the host would give the token away. */
function createHostRules(port: number): string {
  return `MAP ${pageHost}:80 127.0.0.1:${port}, MAP ${pageHost} ^NOTFOUND`;
}

/** A new profile starts without the browser's offers to fill in and keep what the user types. */
function prepareProfile(folder: string): void {
  removeStaleBrowserLock(folder);
  const preferencesFile = path.join(folder, "Default", "Preferences");
  // An existing file is left alone, because it holds what the browser has stored since the first
  // start.
  if (!existsSync(preferencesFile)) tryToWrite(preferencesFile, JSON.stringify(initialPreferences));
}

/**
 * Standing below its use does no harm: it is read only when a browser is opened, after the module
 * has loaded.
 */
const initialPreferences = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  credentials_enable_service: false,
  extensions: { theme: { system_theme: 1 } },
};
