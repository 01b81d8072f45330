/*
 * Lets tests open windows on a virtual display. `useTestWindows` is called while a test file is
 * being set up: it registers hooks that start the display and build the bridge script before the
 * tests, and that close the windows and delete the folder after them. The windows it makes load
 * that script, so they should be created only once the first hook has run.
 */
import { once } from "node:events";
import { mkdtempSync } from "node:fs";
import { rm } from "node:fs/promises";
import os from "node:os";
import path from "node:path";
import type { BrowserWindowConstructorOptions } from "electron";
import { build } from "vite";
import { afterAll, beforeAll } from "vitest";
import { startVirtualDisplay } from "../../../../../tests/virtual-display.ts";
import { app, BrowserWindow } from "../index.ts";

const pageFolder = path.join(import.meta.dirname, "..", "..", "page", "testing");
export const testPage = path.join(pageFolder, "index.html");

interface TestWindows {
  create(options?: BrowserWindowConstructorOptions): BrowserWindow;
  open(options?: BrowserWindowConstructorOptions): Promise<BrowserWindow>;
}

/** Gives the file's tests a screen, a browser profile and a bridge script. */
export function useTestWindows(): TestWindows {
  const folder = mkdtempSync(path.join(os.tmpdir(), "chromium-shell-"));
  // Does nothing until the display has started, so `afterAll` can call it even if `beforeAll`
  // failed.
  let stopDisplay = () => {};

  beforeAll(async () => {
    stopDisplay = await startVirtualDisplay();
    app.setPath("sessionData", folder);
    app.on("window-all-closed", () => {});
    const entry = path.join(pageFolder, "test-bridge.ts");
    await build({
      configFile: false,
      logLevel: "error",
      build: {
        lib: { entry, fileName: () => "bridge.js", formats: ["iife"], name: "testBridge" },
        outDir: folder,
      },
    });
  });

  afterAll(async () => {
    for (const window of BrowserWindow.getAllWindows()) await closeWindow(window);
    stopDisplay();
    await rm(folder, { force: true, maxRetries: 5, recursive: true });
  });

  // The caller's `webPreferences` are replaced as a whole, not merged.
  const create = (options: BrowserWindowConstructorOptions = {}) =>
    new BrowserWindow({ ...options, webPreferences: { preload: path.join(folder, "bridge.js") } });
  return {
    create,
    async open(options) {
      const window = create(options);
      await window.loadFile(testPage);
      return window;
    },
  };
}

export async function closeWindow(window: BrowserWindow): Promise<void> {
  // Listening starts before `destroy`, as an event emitted during that call would otherwise be
  // missed and the wait would never end.
  const closed = once(window, "closed");
  window.destroy();
  await closed;
}

/** Runs in the page, after a click of the user as far as the browser can tell. */
export async function inPage(window: BrowserWindow, expression: string): Promise<unknown> {
  const session = await (await window.webContents.page).session;
  const { result, exceptionDetails } = await session.send("Runtime.evaluate", {
    expression,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  });
  // An exception in the page arrives as part of a successful reply, so it is turned into a
  // rejection here.
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description);
  return result.value;
}
