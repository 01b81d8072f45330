/*
 * Sends the page a snapshot of focus and maximizing, first when the window is ready to show and
 * then whenever one of the two changes.
 */
import { DesktopIpcChannel } from "@retrovane/shared/ipc";
import type { DesktopWindowStateSnapshot } from "@retrovane/shared/window";
import type { BrowserWindow } from "electron";
import { isRunnerDebugLoggingEnabled } from "../runner/diagnostics/debug-logging.ts";

export function createWindowStateSnapshot(window: BrowserWindow): DesktopWindowStateSnapshot {
  return { isFocused: window.isFocused(), isMaximized: window.isMaximized() };
}

/** Tells the page about its window at the moments that it shows. */
export function registerWindowStateSender(window: BrowserWindow): void {
  // Read once here: a later change of the setting does not reach a window already registered.
  const logsState = isRunnerDebugLoggingEnabled();

  const sendWindowState = () => {
    if (logsState) {
      console.info(
        `[retrovane-window] state focus=${window.isFocused()} minimized=${window.isMinimized()} visible=${window.isVisible()}`,
      );
    }
    // The snapshot is read from the window at each send, so it does not depend on which event
    // came.
    window.webContents.send(
      DesktopIpcChannel.windowStateChanged,
      createWindowStateSnapshot(window),
    );
  };

  window.once("ready-to-show", sendWindowState);
  window.on("focus", sendWindowState);
  window.on("blur", sendWindowState);
  window.on("maximize", sendWindowState);
  window.on("unmaximize", sendWindowState);
}
