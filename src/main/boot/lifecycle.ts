import { setTimeout as delay } from "node:timers/promises";
import { app, BrowserWindow } from "electron";
import { registerDesktopIpcHandlers } from "../ipc/register-ipc-handlers.ts";
import type { DesktopManagedLibraryPathResolver } from "../library/managed/managed-library-paths.ts";
import {
  registerDesktopArtworkProtocol,
  registerDesktopClipLibraryProtocol,
  registerDesktopSaveStateLibraryPreviewProtocol,
  registerDesktopSaveStatePreviewProtocol,
  registerDesktopScreenshotPreviewProtocol,
} from "../library/media/media-protocols.ts";
import { finishRecordUpdates } from "../persistence/json-record-file.ts";
import type { DesktopGameplayPowerSaveBlocker } from "../power/gameplay-power-save-blocker.ts";
import type { RunnerProcessManager } from "../runner/runner-process-manager.ts";
import type { DesktopAudioVideoSettingsService } from "../settings/audio-video-settings.ts";
import type { DesktopDisplayModeService } from "../settings/display-mode.ts";
import { approveDesktopWindowClose } from "../windows/close-handshake.ts";
import { createConfiguredMainWindow, createMainWindow } from "../windows/main-window.ts";

const longestWaitAtQuitMs = 5000;

/** What exists from the load of the script to the end of the process. */
export interface LongLivedObjects {
  desktopAudioVideoSettingsService: DesktopAudioVideoSettingsService;
  desktopDisplayModeService: DesktopDisplayModeService;
  desktopGameplayPowerSaveBlocker: DesktopGameplayPowerSaveBlocker;
  desktopManagedLibraryPathResolver: DesktopManagedLibraryPathResolver;
  runnerProcessManager: RunnerProcessManager;
}

export function registerApplicationLifecycle(objects: LongLivedObjects): void {
  app
    .whenReady()
    .then(() => start(objects))
    .catch((error) => {
      console.error("Failed to start Retrovane Desktop.", error);
      app.quit();
    });
  app.on("before-quit", (event) => {
    if (event.defaultPrevented) return;
    for (const window of BrowserWindow.getAllWindows()) approveDesktopWindowClose(window);
    objects.desktopGameplayPowerSaveBlocker.stop();
    objects.runnerProcessManager.stop();
  });
  app.on("will-quit", finishRecordsAtQuit);
  app.on("second-instance", showOpenWindow);
  app.on("window-all-closed", quitWhenAllWindowsClose);
}

async function start(objects: LongLivedObjects): Promise<void> {
  const paths = objects.desktopManagedLibraryPathResolver;
  registerDesktopArtworkProtocol(paths);
  registerDesktopClipLibraryProtocol(paths);
  registerDesktopSaveStatePreviewProtocol(paths);
  registerDesktopSaveStateLibraryPreviewProtocol(paths);
  registerDesktopScreenshotPreviewProtocol(paths);

  registerDesktopIpcHandlers(objects.runnerProcessManager, paths);
  // After the handlers' own subscription, so that the page hears of a change first.
  objects.runnerProcessManager.subscribe((status) =>
    objects.desktopGameplayPowerSaveBlocker.handleRunnerStatusSnapshot(status),
  );
  objects.runnerProcessManager.startIfPresent();
  await openMainWindow(objects);
  // One after another, or two clicks at once would open two windows.
  let lastActivation = Promise.resolve();
  app.on("activate", () => {
    lastActivation = lastActivation.catch(() => {}).then(() => reopenWindowIfNeeded(objects));
  });
}

function openMainWindow(objects: LongLivedObjects): Promise<BrowserWindow> {
  return createConfiguredMainWindow(
    objects.desktopAudioVideoSettingsService,
    objects.desktopDisplayModeService,
  );
}

async function reopenWindowIfNeeded(objects: LongLivedObjects): Promise<void> {
  if (BrowserWindow.getAllWindows().length > 0) return;
  try {
    await openMainWindow(objects);
  } catch (error) {
    console.error("Failed to reopen Retrovane Desktop window.", error);
    createMainWindow();
  }
}

/** The game that ends with the application still has its play time to store. */
function finishRecordsAtQuit(event: Electron.Event): void {
  event.preventDefault();
  void Promise.race([finishRecordUpdates(), delay(longestWaitAtQuitMs)]).then(() => app.exit());
}

function showOpenWindow(): void {
  const [window] = BrowserWindow.getAllWindows();
  if (window?.isMinimized()) window.restore();
  window?.focus();
}

function quitWhenAllWindowsClose(): void {
  if (process.platform !== "darwin") app.quit();
}
