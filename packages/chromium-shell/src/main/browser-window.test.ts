/*
 * Tries windows in a running browser from two sides: through the window object, as a program
 * would, and through a raw DevTools session, which plays the user, the window manager or a crash.
 * Each test leaves its window in the shared `window`, and the hook after it closes what is still
 * open. The browser acts in its own time, so listeners are set before the action they wait for,
 * and states are mostly polled.
 */
import { once } from "node:events";
import { writeFileSync } from "node:fs";
import http from "node:http";
import type { AddressInfo } from "node:net";
import path from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { app, type BrowserWindow } from "./index.ts";
import { closeWindow, inPage, testPage, useTestWindows } from "./testing/test-window.ts";

const windows = useTestWindows();
let window: BrowserWindow;

afterEach(async () => {
  if (!window.isDestroyed()) await closeWindow(window);
});

/** As the user does it, with the button in the frame. */
async function pressCloseButton(): Promise<void> {
  const session = await (await window.webContents.page).session;
  session.tell("Page.close");
}

test("closing by the user can be refused, and the page lives on", async () => {
  window = await windows.open();
  await inPage(window, "globalThis.game = 'running'");
  window.once("close", (event) => event.preventDefault());
  const asked = once(window, "close");
  await pressCloseButton();
  await asked;
  // The variable lives only in the page's memory, so a reload in between would have lost it.
  expect(await inPage(window, "game")).toBe("running");

  // The listener that refused was added with `once`, so nothing holds the window this time.
  const closed = once(window, "closed");
  await pressCloseButton();
  await closed;
  expect(window.isDestroyed()).toBe(true);
});

test("a page that crashed doesn't hold its window", async () => {
  window = await windows.open();
  const gone = once(window.webContents, "render-process-gone");
  const session = await (await window.webContents.page).session;
  // A crashed page may never answer, so the command is told and not awaited.
  session.tell("Page.crash");
  await gone;
  const closed = once(window, "closed");
  await pressCloseButton();
  await closed;
});

test("a page that crashes before it has loaded fails to load", async () => {
  // The response is never ended, so the page can't finish loading before it crashes.
  const server = http.createServer((_request, response) => response.write("<title>Half"));
  await once(server.listen(0, "127.0.0.1"), "listening");
  const { port } = server.address() as AddressInfo;
  window = windows.create();
  const load = window.loadURL(`http://127.0.0.1:${port}/`);
  const page = await window.webContents.page;
  page.once("show-address", async () => (await page.session).tell("Page.crash"));
  await expect(load).rejects.toThrow("The page has crashed.");
  // The unfinished response would otherwise keep its connection, and with it the server, open.
  server.closeAllConnections();
  server.close();
});

test("navigation and new windows are the back end's to decide", async () => {
  window = await windows.open();
  const openOutside = vi.fn(() => ({ action: "deny" as const }));
  window.webContents.setWindowOpenHandler(openOutside);
  const refuse = vi.fn((event) => event.preventDefault());
  window.webContents.on("will-navigate", refuse);
  // The script ends with a round trip to the back end, whose failure it ignores, so that the
  // requests made before it have time to arrive. The second link would leave the page; that
  // navigation is polled for below.
  await inPage(
    window,
    `(async () => {
      open("https://example.com/opened");
      document.body.innerHTML =
        '<a target="_blank" href="https://example.com/linked">a</a><a href="https://example.com/left">b</a>';
      for (const link of document.links) link.click();
      await ipcRenderer.invoke("nobody").catch(() => {});
    })()`,
  );
  expect(openOutside.mock.calls).toEqual([
    [{ url: "https://example.com/opened" }],
    [{ url: "https://example.com/linked" }],
  ]);
  await expect.poll(() => refuse.mock.lastCall?.[0].url).toBe("https://example.com/left");
  // Both links are still there, so the page hasn't been replaced.
  expect(await inPage(window, "document.links.length")).toBe(2);
});

test("the browser's own windows have no place beside the page", async () => {
  window = await windows.open();
  // dispatchEvent() returns false when a listener prevented the default of a cancelable event. So
  // false means that the page kept the key from the browser, and true that the browser may act on
  // it.
  const isLeftToBrowser = (key: string, held: object) =>
    inPage(
      window,
      `dispatchEvent(new KeyboardEvent("keydown", {
        key: "${key}", cancelable: true, ...${JSON.stringify(held)}
      }))`,
    );
  expect(await isLeftToBrowser("Escape", { shiftKey: true })).toBe(false);
  expect(await isLeftToBrowser("Delete", { ctrlKey: true, shiftKey: true })).toBe(false);
  expect(await isLeftToBrowser("n", { ctrlKey: true })).toBe(false);
  // These two are for editing text and must get through, though they differ from the keys above by
  // little: Delete with Shift alone, and another letter with Ctrl.
  expect(await isLeftToBrowser("Delete", { shiftKey: true })).toBe(true);
  expect(await isLeftToBrowser("v", { ctrlKey: true })).toBe(true);

  const session = await (await window.webContents.page).session;
  // Awaited, so that the extra window exists before the list is first read. Otherwise the poll
  // could pass before there was anything to close.
  await session.send("Target.createTarget", { url: "chrome://settings", newWindow: true });
  const listPages = async () => {
    const { targetInfos } = await session.send("Target.getTargets", { filter: [{ type: "page" }] });
    return targetInfos.map(({ url }) => url);
  };
  await expect.poll(listPages).toEqual(["http://retrovane.localhost/index.html"]);
});

test("a window opens in the state that it was given while hidden", async () => {
  window = windows.create({ show: false });
  window.setFullScreen(true);
  // As some window managers do with a window that has just opened.
  const session = await (await window.webContents.page).session;
  const { windowId } = await session.send("Browser.getWindowForTarget");
  // This goes past the window object, which was told of full screen and has to bring it about
  // again.
  await session.send("Browser.setWindowBounds", { windowId, bounds: { windowState: "normal" } });
  await window.loadFile(testPage);
  const isFullScreen = () => inPage(window, `matchMedia("(display-mode: fullscreen)").matches`);
  await expect.poll(isFullScreen).toBe(true);
  // The poll above asked the page; this asks the window object, and both must agree.
  expect(window.isFullScreen()).toBe(true);
});

test("a maximized window that leaves full screen is maximized again", async () => {
  window = await windows.open();
  const session = await (await window.webContents.page).session;
  const readState = async () =>
    (await session.send("Browser.getWindowForTarget")).bounds.windowState;
  window.maximize();
  await expect.poll(readState).toBe("maximized");
  window.setFullScreen(true);
  await expect.poll(readState).toBe("fullscreen");
  window.setFullScreen(false);
  // Asked at once, without a poll, so the answer must be right before the browser has reported its
  // new state.
  expect(window.isMaximized()).toBe(true);
  window.unmaximize();
  // Full screen has only just been left, so this also shows that the last wish wins over the
  // return to maximized.
  await expect.poll(readState).toBe("normal");
});

test("a window that was minimized in full screen comes back in full screen", async () => {
  window = await windows.open();
  const session = await (await window.webContents.page).session;
  const readWindow = () => session.send("Browser.getWindowForTarget");
  const readState = async () => (await readWindow()).bounds.windowState;
  window.setFullScreen(true);
  await expect.poll(readState).toBe("fullscreen");
  window.minimize();
  await expect.poll(readState).toBe("minimized");
  // Each round asks for a window that is still minimized to be restored as "normal", and returns
  // the state found before that. The poll therefore starts with "minimized" and ends only when the
  // window is found in full screen, though nobody asked for that again.
  const showAgain = async () => {
    const { bounds, windowId } = await readWindow();
    if (bounds.windowState === "minimized") {
      await session.send("Browser.setWindowBounds", {
        windowId,
        bounds: { windowState: "normal" },
      });
    }
    return bounds.windowState;
  };
  await expect.poll(showAgain).toBe("fullscreen");
});

test("the user can't make the window smaller than its minimum", async () => {
  window = await windows.open({ width: 900, height: 700, minWidth: 800, minHeight: 600 });
  await inPage(window, "resizeTo(300, 650)");
  // Only the side below its minimum is corrected: a width of 300 becomes 800, while a height of
  // 650 is above 600 and stays.
  await expect.poll(() => inPage(window, "[outerWidth, outerHeight]")).toEqual([800, 650]);
});

test("the page's storage is there again at the next start", async () => {
  window = await windows.open();
  // Storage belongs to an origin within a profile, so the value is found again only if both
  // windows load the page from the same origin and share the profile.
  await inPage(window, "localStorage.setItem('theme', 'dark')");
  await closeWindow(window);
  window = await windows.open();
  expect(await inPage(window, "localStorage.getItem('theme')")).toBe("dark");
});

test("a page that isn't there fails to load, and its window still closes", async () => {
  window = windows.create();
  await expect(window.loadFile("/no/such/page.html")).rejects.toThrow("file:///no/such/page.html");
  // The failed load has left the window open, so closing it is still a step of its own.
  const closed = once(window, "closed");
  window.close();
  await closed;
});

test("a load that fails because its window closes finds the window gone", async () => {
  window = windows.create();
  const closed = once(window, "closed");
  const load = window.loadFile(testPage);
  window.close();
  // The handler reads isDestroyed() at the moment the load fails, before "closed" is awaited. A
  // window that was destroyed only afterwards would give false.
  expect(await load.catch(() => window.isDestroyed())).toBe(true);
  await closed;
});

test("a window opens though its theme can't be written", async () => {
  window = await windows.open();
  await closeWindow(window);
  // A plain file takes the place of a folder, so nothing can be created below it. The window
  // opened and closed before has made the browser folder that this is written to.
  writeFileSync(path.join(app.getPath("sessionData"), "browser", "themes"), "in the way");
  const warn = vi.spyOn(console, "warn").mockReturnValue();
  window = await windows.open({ backgroundColor: "#09080f" });
  // One warning is all that the failure may cause; the window has opened by now.
  expect(warn).toHaveBeenCalledOnce();
});

test("no other server of this machine gets the page's token", async () => {
  const hear = vi.fn();
  const server = http.createServer(hear);
  await once(server.listen(0, "127.0.0.1"), "listening");
  const { port } = server.address() as AddressInfo;
  window = await windows.open();
  // The address has the page's host name but the port of another server. The block waits for the
  // image's error, so the attempt is over before the server's calls are checked.
  await inPage(
    window,
    `{
      const image = new Image();
      image.src = "http://retrovane.localhost:${port}/";
      nextEvent(image, "error").then(() => 0);
    }`,
  );
  expect(hear).not.toHaveBeenCalled();
  server.close();
});
