/*
 * Gives a browser process the interface of an Electron window. The constructor claims the single
 * module-level slot, sets up what the page server shows first and queues the start of the browser,
 * so that the process comes up only after the caller's synchronous code. Pages are loaded through
 * the page server or straight from their address, while focus and placement changes come back from
 * the page over IPC. A close is first put to listeners, who may refuse it. The window counts as
 * destroyed only when the browser has exited or failed to start and the slot is free again.
 */
import { EventEmitter, once } from "node:events";
import path from "node:path";
import { fileURLToPath } from "node:url";
import type { BrowserWindowConstructorOptions } from "electron";
import type { BrowserProcess } from "../browser/browser-process.ts";
import { BrowserStartError } from "../browser/browser-start-error.ts";
import { pageOrigin } from "../protocol/addresses.ts";
import { ShellChannel, type WindowChange } from "../protocol/bridge-messages.ts";
import { createCancellableEvent } from "./cancellable-event.ts";
import { failToStart } from "./fail-to-start.ts";
import { openBrowser } from "./open-browser.ts";
import { pageServer } from "./page-server.ts";
import { PageFolder, PageRelay } from "./page-source.ts";
import { WebContents } from "./web-contents.ts";
import { WindowPlacement } from "./window-placement.ts";

let openWindow: BrowserWindow | null = null;

/** True from the moment that the window may close, until there is another. */
export let isWindowLeaving = false;

export const windowEvents = new EventEmitter<{ "all-closed": [] }>();

/** The browser belongs to one window, so there is one at a time. */
export class BrowserWindow extends EventEmitter {
  static getAllWindows(): BrowserWindow[] {
    return openWindow ? [openWindow] : [];
  }

  static getFocusedWindow(): BrowserWindow | null {
    return openWindow?.isFocused() ? openWindow : null;
  }

  static fromWebContents({ id }: { id: number }): BrowserWindow | null {
    return openWindow?.id === id ? openWindow : null;
  }

  readonly webContents: WebContents;
  readonly #browser: Promise<BrowserProcess>;
  readonly #placement: WindowPlacement;
  #isVisible: boolean;
  #isFocused = false;

  constructor(options: BrowserWindowConstructorOptions = {}) {
    super();
    // The slot is freed only when the browser is gone, so whoever replaces a window has to wait
    // for "closed", not merely call destroy().
    if (openWindow) throw new Error("The Chromium shell shows one window at a time.");
    openWindow = this;
    isWindowLeaving = false;
    this.#isVisible = options.show ?? true;
    const { backgroundColor = "#ffffff", icon, minWidth = 0, minHeight = 0, title = "" } = options;
    pageServer.iconFile = typeof icon === "string" ? icon : null;
    pageServer.firstPage = `<!doctype html><title>${title}</title><link rel="icon" href="data:,"><body bgcolor="${backgroundColor}">`;
    this.#placement = new WindowPlacement({ width: minWidth, height: minHeight }, (event) =>
      this.emit(event),
    );
    // The browser starts when the window has been told how to open.
    this.#browser = Promise.resolve().then(() => this.#openBrowser(options));
    // A browser that can't start ends the program. A page id that fails does so only with a
    // BrowserStartError; its other errors are dropped here.
    this.#browser.then(
      ({ pageId }) =>
        pageId.catch((error) => {
          if (error instanceof BrowserStartError) failToStart(error);
        }),
      failToStart,
    );
    this.webContents = new WebContents(this.#browser, options.webPreferences?.preload, () =>
      this.#mayClose(),
    );
    // Whichever comes first counts, so this is emitted at most once, and not at all when the page
    // itself fails.
    this.webContents.page
      .then((page) => Promise.race([once(page, "first-paint"), once(page, "load")]))
      .then(() => this.emit("ready-to-show"))
      .catch(() => {});
    this.webContents.ipc.on(ShellChannel.windowChanged, (_event, change: WindowChange) => {
      this.#noteFocus(change.hasFocus);
      this.#placement.follow(change).catch(() => {});
    });
  }

  get id(): number {
    return this.webContents.id;
  }

  /**
   * The folder becomes the source before the load begins, as the address holds only the file's
   * name: "/ui/my page.html" serves "/ui" and loads "/my%20page.html" from the page origin.
   */
  loadFile(file: string): Promise<void> {
    pageServer.source = new PageFolder(path.dirname(path.resolve(file)));
    return this.#load(`${pageOrigin}/${encodeURIComponent(path.basename(file))}`);
  }

  loadURL(address: string): Promise<void> {
    const { protocol, origin } = new URL(address);
    if (protocol === "file:") return this.loadFile(fileURLToPath(address));
    if (protocol !== "http:") return this.#load(address);
    pageServer.source = new PageRelay(origin);
    return this.#load(pageOrigin + address.slice(origin.length));
  }

  /** What a closing window no longer loads fails once it is gone, so that nobody takes it for a fault. */
  async #load(address: string): Promise<void> {
    try {
      await this.webContents.load(address);
    } catch (error) {
      // Once the window is destroyed, "closed" has already been emitted, and waiting for it would
      // never end.
      if (isWindowLeaving && !this.isDestroyed()) await once(this, "closed");
      throw error;
    }
  }

  /** The browser's window is on the screen from its start; only the back end learns of it here. */
  show(): void {
    if (this.#isVisible) return;
    this.#isVisible = true;
    this.emit("show");
  }

  focus(): void {
    this.restore();
    this.webContents.focus();
  }

  maximize(): void {
    this.#placement.change("maximized");
  }

  unmaximize(): void {
    if (this.isMaximized()) this.#placement.change("normal");
  }

  minimize(): void {
    this.#placement.change("minimized");
  }

  restore(): void {
    // A window that isn't minimized keeps its state, so that focus(), which calls this each time,
    // doesn't undo a maximized or fullscreen one.
    if (this.isMinimized()) this.#placement.change(this.#placement.shownState);
  }

  setFullScreen(isFullScreen: boolean): void {
    if (isFullScreen) this.#placement.change("fullscreen");
    else if (this.isFullScreen()) this.#placement.change(this.#placement.restingState);
  }

  close(): void {
    this.requestClose();
  }

  /** Tells whether the window closes. */
  requestClose(): boolean {
    const mayClose = this.#mayClose();
    if (mayClose) this.destroy();
    return mayClose;
  }

  destroy(): void {
    // No "close" event is emitted here, so nobody can refuse. The state changes later, when the
    // exit of the browser leads to #end. A failed start is dropped because the constructor already
    // handles it.
    this.#browser.then((browser) => browser.close()).catch(() => {});
  }

  isDestroyed(): boolean {
    return openWindow !== this;
  }

  isVisible(): boolean {
    return this.#isVisible;
  }

  isFocused(): boolean {
    return this.#isFocused;
  }

  isMinimized(): boolean {
    return this.#placement.state === "minimized";
  }

  isMaximized(): boolean {
    return this.#placement.state === "maximized";
  }

  isFullScreen(): boolean {
    return this.#placement.state === "fullscreen";
  }

  async #openBrowser(options: BrowserWindowConstructorOptions): Promise<BrowserProcess> {
    const { backgroundColor = "#ffffff", width = 800, height = 600 } = options;
    // Read when the queued start runs, not in the constructor, so the state at that moment decides
    // how the browser opens.
    const isFullScreen = this.isFullScreen();
    try {
      const browser = await openBrowser({ backgroundColor, width, height, isFullScreen });
      browser.exited.then(() => this.#endSoon());
      this.#placement.take(browser);
      return browser;
    } catch (error) {
      // No process exists whose exit could free the slot, so a failed start has to do it.
      this.#endSoon();
      throw error;
    }
  }

  #mayClose(): boolean {
    const event = createCancellableEvent({});
    // Listeners run synchronously within emit, so a refusal counts only if it is made before the
    // listener returns or first awaits.
    this.emit("close", event);
    // A refusal also takes back an earlier consent, after which failed loads are reported at once
    // again.
    isWindowLeaving = !event.defaultPrevented;
    return isWindowLeaving;
  }

  #noteFocus(hasFocus: boolean): void {
    // Reports that repeat the known state are dropped, so "focus" and "blur" alternate.
    if (hasFocus === this.#isFocused) return;
    this.#isFocused = hasFocus;
    this.emit(hasFocus ? "focus" : "blur");
  }

  /** Who waits for the page learns first why it won't come: after this the program may end. */
  #endSoon(): void {
    setImmediate(() => this.#end());
  }

  #end(): void {
    // The slot is freed before "closed" is emitted, so a listener may open the next window right
    // there. That window sets isWindowLeaving back to false, and the check below then leaves out
    // "all-closed".
    openWindow = null;
    isWindowLeaving = true;
    this.webContents.destroy();
    this.emit("closed");
    if (!openWindow) windowEvents.emit("all-closed");
  }
}
