/*
 * Brings an Electron window to the chosen display mode, treating "fullscreenWindow" as a maximized
 * window outside real full screen.
 */
import type { DesktopAudioVideoSettingsSnapshot } from "@retrovane/shared/settings";
import type { BrowserWindow } from "electron";

export type DesktopDisplayMode = DesktopAudioVideoSettingsSnapshot["video"]["displayMode"];

type ModeWindow = Pick<BrowserWindow, "isMaximized" | "maximize" | "setFullScreen" | "unmaximize">;

export class DesktopDisplayModeService {
  applyDisplayMode(window: ModeWindow, displayMode: DesktopDisplayMode): void {
    // Runs first and for all modes, so that the other two leave full screen before the window's
    // size is changed.
    window.setFullScreen(displayMode === "fullscreen");
    if (displayMode === "fullscreenWindow") window.maximize();
    else if (displayMode === "windowed" && window.isMaximized()) window.unmaximize();
  }
}
