/*
 * Checks the window requests from the page's side, through the same registration as in the
 * program. Fake windows record what is done to them, so the tests can tell the asking page's
 * window from another one. The second group checks that a refused request leaves its window open.
 */
import { expect, it, vi } from "vitest";
import { registerCloseHandshake } from "../windows/close-handshake.ts";
import { FakeWindow } from "../windows/testing/fake-window.ts";
import { handleRequests } from "./handle-requests.ts";
import { receivePageRequests } from "./testing/page-requests.ts";
import { createWindowHandlers } from "./window-handlers.ts";

// Vitest hoists this above the imports, so the handlers already load with the fake BrowserWindow.
// The rest of the electron module stays as it is.
vi.mock("electron", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  BrowserWindow: (await import("../windows/testing/fake-window.ts")).FakeWindow,
}));

/**
 * Must come before handleRequests, which registers its handlers on the spied ipcMain.
 */
const { ask } = receivePageRequests();
handleRequests(createWindowHandlers());

it("acts on the window of the page that asks", async () => {
  const window = new FakeWindow();
  const other = new FakeWindow();
  registerCloseHandshake(window.asWindow());
  window.webContents.emit("did-finish-load");
  const maximized = { isFocused: false, isMaximized: true };
  expect(await ask("toggleMaximizeWindow", undefined, { window })).toEqual(maximized);
  expect(await ask("getWindowState", undefined, { window })).toEqual(maximized);
  expect(await ask("toggleMaximizeWindow", undefined, { window })).toMatchObject({
    isMaximized: false,
  });
  await ask("minimizeWindow", undefined, { window });
  await ask("closeWindow", undefined, { window });
  expect(window.calls).toEqual([["maximize"], ["unmaximize"], ["minimize"]]);
  // The close shows in the list of open windows, not among the recorded calls; the other window
  // has to survive it.
  expect(FakeWindow.getAllWindows()).toEqual([other]);
  await expect(ask("getWindowState", undefined, { window })).rejects.toThrow(
    "No browser window is associated with this IPC sender.",
  );
});

it.each([
  ["a page that is gone", null],
  ["a foreign page", { parent: null, url: "https://retrovane.example/" }],
  ["a frame inside the own page", { parent: {}, url: "http://localhost:5173/" }],
])("refuses %s", async (_who, frame) => {
  const window = new FakeWindow();
  await expect(ask("closeWindow", undefined, { frame, window })).rejects.toThrow(
    "This page may not use the desktop bridge.",
  );
  // The window is still listed, so the refusal came before the handler could close it.
  expect(FakeWindow.getAllWindows()).toContain(window);
});
