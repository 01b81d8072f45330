/*
 * Stands between the back end and one browser page: messages go through a bridge, while loading
 * and page control go through a page session that exists only once the browser has started. The
 * session's events are passed on under Electron's event names, and addresses are translated from
 * the served form to the one the application knows. A hang watch shares the bridge: it sends its
 * question over it and hears the page's answer on `ipc`. Once destroyed, the object refuses to
 * send.
 */
import { EventEmitter } from "node:events";
import type * as Electron from "electron";
import type { BrowserProcess } from "../browser/browser-process.ts";
import { ShellChannel } from "../protocol/bridge-messages.ts";
import { createBridgeScript } from "./bridge-script.ts";
import { createCancellableEvent } from "./cancellable-event.ts";
import { HangWatch } from "./hang-watch.ts";
import { answerInvoke, emitFromPage, ipcMain } from "./ipc-main.ts";
import type { MessagePortMain } from "./message-port.ts";
import { PageBridge } from "./page-bridge.ts";
import { pageServer } from "./page-server.ts";
import { PageSession } from "./page-session.ts";
import { listSchemes } from "./protocol.ts";

type WindowOpenHandler = (details: { url: string }) => { action: "deny" };

/** The page of a window, as the back end sees it. */
export class WebContents extends EventEmitter {
  static #lastId = 0;

  readonly id = ++WebContents.#lastId;
  /** What this page sends is heard here first, and then by `ipcMain`. */
  readonly ipc = new EventEmitter();
  readonly page: Promise<PageSession>;
  readonly #bridge = new PageBridge({
    invoke: (channel, args) => answerInvoke(this.#createIpcEvent(), channel, args),
    send: (channel, args) => {
      const event = this.#createIpcEvent();
      this.ipc.emit(channel, event, ...args);
      emitFromPage(event, channel, args);
    },
  });
  readonly #hangWatch = new HangWatch(
    () => this.#bridge.send(ShellChannel.areYouAlive, []),
    (hangs) => this.#noteHang(hangs).catch(() => {}),
  );
  #servedUrl = "";
  #isDestroyed = false;
  #windowOpenHandler: WindowOpenHandler | null = null;

  constructor(
    browser: Promise<BrowserProcess>,
    preload: string | undefined,
    mayClose: () => boolean,
  ) {
    super();
    // The bridge exists at once, but the page waits for the browser, so whatever needs the session
    // awaits this promise.
    this.page = browser.then((browser) => this.#openPage(browser, preload, mayClose));
    this.ipc.on(ShellChannel.alive, () => this.#hangWatch.noteAnswer());
    this.ipc.on(ShellChannel.openWindow, (_event, url: string) => {
      // The handler is merely told the address. Its answer isn't read, as the type allows only
      // "deny", and no window is opened here.
      this.#windowOpenHandler?.({ url });
    });
  }

  get mainFrame() {
    return { url: this.getURL(), parent: null };
  }

  getURL(): string {
    return pageServer.toKnownAddress(this.#servedUrl);
  }

  isDestroyed(): boolean {
    return this.#isDestroyed;
  }

  /** Bytes that the page hasn't taken yet. A sender of states leaves some out when they pile up. */
  get bufferedAmount(): number {
    return this.#bridge.bufferedAmount;
  }

  send(channel: string, ...args: unknown[]): void {
    this.#requireLife();
    this.#bridge.send(channel, args);
  }

  postMessage(channel: string, message: unknown, transfer: MessagePortMain[] = []): void {
    this.#requireLife();
    this.#bridge.send(channel, [message], transfer);
  }

  setWindowOpenHandler(handler: WindowOpenHandler): void {
    this.#windowOpenHandler = handler;
  }

  focus(): void {
    this.page
      .then((page) => page.session)
      .then((session) => session.send("Page.bringToFront"))
      .catch(() => {});
  }

  async load(servedUrl: string): Promise<void> {
    // Awaited outside the `try`, so a browser that never started rejects without a
    // `did-fail-load`. Only a failed navigation is reported both as that event and as a rejection.
    const page = await this.page;
    try {
      await page.navigate(servedUrl);
    } catch (error) {
      const description = error instanceof Error ? error.message : String(error);
      const url = pageServer.toKnownAddress(servedUrl);
      this.emit("did-fail-load", {}, -2, description, url, true);
      throw new Error(`${description} loading '${url}'`);
    }
  }

  destroy(): void {
    this.#isDestroyed = true;
    this.#hangWatch.stop();
    this.#bridge.close();
    this.emit("destroyed");
  }

  #openPage(browser: BrowserProcess, preload: string | undefined, mayClose: () => boolean) {
    // The schemes are listed when the browser is there, not when this object is made.
    const start = { bridgeAddress: this.#bridge.address, schemes: listSchemes() };
    const page = new PageSession(browser, preload ? createBridgeScript(preload, start) : "", {
      mayClose,
      mayNavigate: (url) => {
        // A listener that calls `preventDefault` makes the answer false. Listeners run
        // synchronously inside `emit`, so one that decides after an `await` comes too late.
        const event = this.#createNavigationEvent(url);
        this.emit("will-navigate", event, event.url);
        return !event.defaultPrevented;
      },
    });
    page.on("start-navigation", (url) => {
      this.#bridge.expectPage();
      this.emit("did-start-navigation", this.#createNavigationEvent(url));
    });
    page.on("show-address", (url) => {
      this.#servedUrl = url;
    });
    page.on("load", () => {
      // The watch starts with a finished load, and a crash or `destroy` stops it.
      this.#hangWatch.start();
      this.emit("did-finish-load");
    });
    page.on("crash", () => {
      this.#hangWatch.stop();
      this.#bridge.forgetPage();
      this.emit("render-process-gone", {}, { reason: "crashed", exitCode: 1 });
    });
    return page;
  }

  #createNavigationEvent(servedUrl: string) {
    const url = pageServer.toKnownAddress(servedUrl);
    return createCancellableEvent({ url, isMainFrame: true, isSameDocument: false });
  }

  #createIpcEvent() {
    return {
      sender: this,
      senderFrame: this.mainFrame,
      ...createCancellableEvent({}),
    } as unknown as Electron.IpcMainInvokeEvent & Electron.IpcMainEvent;
  }

  async #noteHang(hangs: boolean): Promise<void> {
    const page = await this.page;
    // On a hang the event comes only after `letGo` is done. If that fails, the hang watch's
    // callback drops the error and no event is emitted.
    if (hangs) await page.letGo();
    else page.takeUp();
    this.emit(hangs ? "unresponsive" : "responsive");
  }

  #requireLife(): void {
    if (this.#isDestroyed) throw new TypeError("Object has been destroyed");
  }
}

// Registered once for the whole process; the sender tells which page holds the files under that
// key.
ipcMain.handle(ShellChannel.findFilePaths, async ({ sender }, key: string) => {
  const page = await (sender as unknown as WebContents).page;
  return page.findFilePaths(key);
});
