import { setTimeout as delay } from "node:timers/promises";
import { app, BrowserWindow } from "electron";
import type { DesktopServices } from "../create-services.ts";
import { answerPage } from "../ipc/answer-page.ts";
import { tellPage } from "../ipc/tell-page.ts";
import {
  registerDesktopArtworkProtocol,
  registerDesktopClipLibraryProtocol,
  registerDesktopSaveStateLibraryPreviewProtocol,
  registerDesktopSaveStatePreviewProtocol,
  registerDesktopScreenshotPreviewProtocol,
} from "../library/media/media-protocols.ts";
import { finishRecordUpdates } from "../persistence/json-record-file.ts";
import { approveDesktopWindowClose } from "../windows/close-handshake.ts";
import { createConfiguredMainWindow, createMainWindow } from "../windows/main-window.ts";
import { startBackgroundWork, startLibraryWork } from "./background-work.ts";

const longestWaitAtQuitMs = 5000;
const longestWaitForPageMs = 10_000;

export function registerApplicationLifecycle(services: DesktopServices): void {
  let gameEnd = Promise.resolve();
  app
    .whenReady()
    .then(() => start(services))
    .catch((error) => {
      console.error("Failed to start Retrovane Desktop.", describeStartFailure(error));
      app.exit(1);
    });
  app.on("before-quit", (event) => {
    if (event.defaultPrevented) return;
    for (const window of BrowserWindow.getAllWindows()) approveDesktopWindowClose(window);
    services.desktopGameplayPowerSaveBlocker.stop();
    gameEnd = endGame(services);
  });
  app.on("will-quit", (event) => {
    event.preventDefault();
    void gameEnd.then(() => finishFiles(services)).finally(() => app.exit());
  });
  app.on("second-instance", showOpenWindow);
  app.on("window-all-closed", quitWhenAllWindowsClose);
}

async function start(services: DesktopServices): Promise<void> {
  const paths = services.desktopManagedLibraryPathResolver;
  registerDesktopArtworkProtocol(paths);
  registerDesktopClipLibraryProtocol(paths);
  registerDesktopSaveStatePreviewProtocol(paths);
  registerDesktopSaveStateLibraryPreviewProtocol(paths);
  registerDesktopScreenshotPreviewProtocol(paths);

  startBackgroundWork(services);
  tellPage(services);
  answerPage(services);
  // After the page's own subscription, so that the page hears of a change first.
  services.runnerProcessManager.subscribe((status) =>
    services.desktopGameplayPowerSaveBlocker.handleRunnerStatusSnapshot(status),
  );
  services.runnerProcessManager.startIfPresent();
  const window = await openMainWindow(services);
  void startLibrary(services);
  window.once("show", () => services.secretStorage.open());
  // One after another, or two clicks at once would open two windows.
  let lastActivation = Promise.resolve();
  app.on("activate", () => {
    lastActivation = lastActivation.catch(() => {}).then(() => reopenWindowIfNeeded(services));
  });
}

/** What the page will ask for is read while the browser starts; the rest would hold that up. */
async function startLibrary(services: DesktopServices): Promise<void> {
  const { desktopLibrarySnapshotService: library } = services;
  library.getSnapshot().catch(() => {}); // the page is told when it asks
  setTimeout(library.noteShown, longestWaitForPageMs).unref();
  await library.firstShown;
  startLibraryWork(services);
}

function describeStartFailure(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

function openMainWindow(services: DesktopServices): Promise<BrowserWindow> {
  return createConfiguredMainWindow(
    services.desktopAudioVideoSettingsService,
    services.desktopDisplayModeService,
  );
}

async function reopenWindowIfNeeded(services: DesktopServices): Promise<void> {
  if (BrowserWindow.getAllWindows().length > 0) return;
  try {
    await openMainWindow(services);
  } catch (error) {
    console.error("Failed to reopen Retrovane Desktop window.", error);
    createMainWindow();
  }
}

/** A room's game keeps its last state, from which the next room can go on. */
async function endGame(services: DesktopServices): Promise<void> {
  const { desktopNetplayCoordinator, runnerProcessManager } = services;
  await Promise.race([
    desktopNetplayCoordinator.leaveRoom().catch(() => {}),
    delay(longestWaitAtQuitMs),
  ]);
  runnerProcessManager.stop();
}

/**
 * The game that ends with the application still has its play time to store and may be writing its
 * save, which the next start must find.
 */
async function finishFiles({ runnerProcessManager }: DesktopServices): Promise<void> {
  await runnerProcessManager.farewell;
  await Promise.race([finishRecordUpdates(), delay(longestWaitAtQuitMs)]);
}

function showOpenWindow(): void {
  const [window] = BrowserWindow.getAllWindows();
  if (window?.isMinimized()) window.restore();
  window?.focus();
}

function quitWhenAllWindowsClose(): void {
  if (process.platform !== "darwin") app.quit();
}
