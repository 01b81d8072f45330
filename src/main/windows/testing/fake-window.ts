/*
 * Stands in for Electron's window in tests and notes calls made on it. A window and its web
 * contents write into the same array, so that the order of show and send, for example, can be
 * compared. A module-wide list holds the open windows, and a window absent from it counts as
 * destroyed. Apart from close, events are left to the tests to emit.
 */
import { EventEmitter } from "node:events";
import type { BrowserWindow, BrowserWindowConstructorOptions } from "electron";

let openWindows: FakeWindow[] = [];

/** A window without a browser. It notes what is done with it, in order. */
export class FakeWindow extends EventEmitter {
  static getAllWindows = () => openWindows;
  static fromWebContents = (sender: unknown) =>
    openWindows.find(({ webContents }) => webContents === sender) ?? null;

  readonly calls: unknown[][] = [];
  /**
   * Needs calls to exist already: fields are set up in the order in which they stand.
   */
  readonly webContents = new FakeWebContents(this.calls);
  #isMaximized = false;

  constructor(readonly options: BrowserWindowConstructorOptions = {}) {
    super();
    openWindows.push(this);
  }

  static closeAll(): void {
    // Emits no close event, so no listener can prevent it.
    openWindows = [];
  }

  asWindow = () => this as unknown as BrowserWindow;
  isDestroyed = () => !openWindows.includes(this);
  isFocused = () => false;
  isMaximized = () => this.#isMaximized;
  isMinimized = () => false;
  isVisible = () => true;
  loadFile = async (filePath: string) => this.#note("loadFile", filePath);
  loadURL = async (address: string) => this.#note("loadURL", address);
  setFullScreen = (isFullScreen: boolean) => this.#note("setFullScreen", isFullScreen);
  show = () => this.#note("show");
  minimize = () => this.#note("minimize");
  focus = () => this.#note("focus");

  maximize(): void {
    this.#isMaximized = true;
    this.#note("maximize");
  }

  unmaximize(): void {
    this.#isMaximized = false;
    this.#note("unmaximize");
  }

  /** Tells whether the window closes. */
  close(): boolean {
    let isPrevented = false;
    // EventEmitter runs its listeners before emit returns, so isPrevented is settled when it is
    // read below.
    this.emit("close", {
      preventDefault: () => {
        isPrevented = true;
      },
    });
    if (!isPrevented) openWindows = openWindows.filter((window) => window !== this);
    return !isPrevented;
  }

  #note(...call: unknown[]): void {
    this.calls.push(call);
  }
}

class FakeWebContents extends EventEmitter {
  /**
   * Replaced by the handler that a window's owner sets, so a test can call it as if a link asked
   * for a new window.
   */
  openWindow: (details: { url: string }) => unknown = () => undefined;

  constructor(readonly calls: unknown[][]) {
    super();
  }

  send = (...message: unknown[]) => this.calls.push(["send", ...message]);
  setWindowOpenHandler(handler: FakeWebContents["openWindow"]): void {
    this.openWindow = handler;
  }
}
