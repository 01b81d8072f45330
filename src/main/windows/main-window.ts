/*
 * Builds the application's main window, hidden at first, and shows it when its page is ready. The
 * window gets its display mode and its helpers before the page starts to load, so that their
 * listeners are in place for the events of that first load. The saved settings are read before the
 * window exists; if that fails, it opens without a display mode.
 */
import path from "node:path";
import { app, BrowserWindow, type BrowserWindowConstructorOptions } from "electron";
import type { DesktopAudioVideoSettingsService } from "../settings/audio-video-settings.ts";
import type { DesktopDisplayModeService } from "../settings/display-mode.ts";
import { registerCloseHandshake } from "./close-handshake.ts";
import { reviveCrashedPage } from "./crashed-page.ts";
import { askWhatHungPageNeeds } from "./hung-page.ts";
import { guardNavigation } from "./navigation-guard.ts";
import { loadOwnPage } from "./page-address.ts";
import { registerWindowStateSender } from "./window-state-sender.ts";

export interface MainWindowOptions {
  /** Applied to the hidden window, and once more just before it is shown. */
  configureInitialWindow?: (window: BrowserWindow) => void;
}

export function createMainWindow({ configureInitialWindow }: MainWindowOptions = {}) {
  const window = new BrowserWindow(createWindowOptions());
  configureInitialWindow?.(window);
  // Registered before the state sender, whose listener for the same event then runs second: the
  // page learns the state after the display mode is applied and the window shown.
  window.once("ready-to-show", () => {
    configureInitialWindow?.(window);
    window.show();
  });
  registerWindowStateSender(window);
  registerCloseHandshake(window);
  askWhatHungPageNeeds(window);
  reviveCrashedPage(window);
  guardNavigation(window);
  // Not awaited, so the caller gets the window while its page still loads.
  loadOwnPage(window).catch((error) => {
    // The window may have been closed during the load, and show throws on a destroyed window.
    if (window.isDestroyed()) return;
    console.error("Failed to load the page of the main window.", error);
    // Shown even so: ready-to-show may not come after a failed load, and the window would stay
    // hidden.
    window.show();
  });
  return window;
}

/** Opens the window in the display mode that the user saved. */
export async function createConfiguredMainWindow(
  settings: DesktopAudioVideoSettingsService,
  displayModes: DesktopDisplayModeService,
): Promise<BrowserWindow> {
  const stored = await settings.getSettings().catch((error) => {
    console.error("Failed to load initial Audio & Video settings.", error);
    return null;
  });
  if (!stored) return createMainWindow();
  const { displayMode } = stored.video;
  return createMainWindow({
    configureInitialWindow: (window) => displayModes.applyDisplayMode(window, displayMode),
  });
}

function createWindowOptions(): BrowserWindowConstructorOptions {
  return {
    // At each start: where the window was, and how large, is not stored.
    width: 1480,
    height: 920,
    minWidth: 1080,
    minHeight: 720,
    frame: false,
    autoHideMenuBar: true,
    backgroundColor: "#09080f",
    show: false,
    title: "Retrovane Desktop",
    icon: resolveMainWindowIconPath(),
    webPreferences: {
      preload: path.join(import.meta.dirname, "..", "preload", "index.cjs"),
      contextIsolation: true,
      nodeIntegration: false,
      sandbox: false,
      webSecurity: true,
      backgroundThrottling: false, // a game goes on behind other windows, with its sound
    },
  };
}

/**
 * A packaged application takes the icon from its resources; otherwise it comes from the build
 * folder, two levels above the running module.
 */
export function resolveMainWindowIconPath(): string {
  return app.isPackaged
    ? path.join(process.resourcesPath, "icon.png")
    : path.join(import.meta.dirname, "..", "..", "build", "icon.png");
}
