/*
 * Leads the program from start to end with the events of Electron's `app`. It is ready once the
 * entry script has run and the profile's lock is held, and only then does it follow signals.
 * quit() asks the listeners and then the window; if that agrees, the phase is "quitting" until the
 * last window has closed, and "will-quit" and exit() follow. So the phase tells whether a closed
 * window belongs to a quit, to exit() or to neither.
 */
import { EventEmitter } from "node:events";
import type { App } from "electron";
import { appFolder, appVersion } from "./app-description.ts";
import { getName, getPath, setName, setPath } from "./app-paths.ts";
import { BrowserWindow, isWindowLeaving, windowEvents } from "./browser-window.ts";
import { createCancellableEvent } from "./cancellable-event.ts";
import { commandLine } from "./command-line.ts";
import { failToStart } from "./fail-to-start.ts";
import { lockFolder } from "./instance-lock.ts";

type AppMember =
  | "exit"
  | "getAppPath"
  | "getName"
  | "getPath"
  | "getVersion"
  | "isPackaged"
  | "quit"
  | "requestSingleInstanceLock"
  | "setName"
  | "setPath"
  | "whenReady";

class Application extends EventEmitter implements Pick<App, AppMember> {
  readonly commandLine = commandLine;
  readonly isPackaged = false;
  readonly getAppPath = () => appFolder;
  readonly getVersion = () => appVersion;
  readonly getName = getName;
  readonly setName = setName;
  readonly getPath = getPath;
  readonly setPath = setPath;
  #isAlone = Promise.resolve(true);
  /** The entry script runs to its end first. */
  readonly #ready = new Promise<void>((resolve) => setImmediate(resolve)).then(async () => {
    // Read only now, so that a lock requested by the entry script has replaced the initial
    // promise. A program that requests none counts as alone.
    if (await this.#isAlone.catch(failToStart)) return;
    console.info(`${getName()} is open already.`);
    process.exit();
  });
  #phase: "running" | "quitting" | "exiting" = "running";

  constructor() {
    super();
    void this.#ready.then(() => {
      // These listeners replace Node's default of ending at once, so from here on a signal can be
      // refused.
      for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) process.on(signal, () => this.quit());
      this.emit("ready");
    });
    windowEvents.on("all-closed", () => this.#followLastWindow());
  }

  whenReady(): Promise<void> {
    return this.#ready;
  }

  /** Always true: a program that comes second ends before it is ready. */
  requestSingleInstanceLock(): boolean {
    this.#isAlone = lockFolder(getPath("userData"), () => {
      if (!isWindowLeaving) this.emit("second-instance");
      return !isWindowLeaving;
    });
    return true;
  }

  /** Goes on as long as no listener refuses a step. */
  quit(): void {
    if (this.#phase !== "running" || this.#isRefused("before-quit")) return;
    const [window] = BrowserWindow.getAllWindows();
    if (!window) this.#quitWithoutWindow();
    else if (window.requestClose()) this.#phase = "quitting";
  }

  /** Asks nobody. */
  exit(exitCode = 0): void {
    // Keeps #followLastWindow() from starting a quit of its own when the window below closes.
    this.#phase = "exiting";
    const [window] = BrowserWindow.getAllWindows();
    if (window) {
      // Comes back with the same exit code once the window is gone, and reaches process.exit()
      // when none is left.
      window.once("closed", () => this.exit(exitCode));
      window.destroy();
      return;
    }
    this.emit("quit", {}, exitCode);
    process.exit(exitCode);
  }

  #quitWithoutWindow(): void {
    // Set before the listeners are asked: if one refuses, the program goes on and can quit later.
    this.#phase = "running";
    if (!this.#isRefused("will-quit")) this.exit();
  }

  #followLastWindow(): void {
    if (this.#phase === "quitting") this.#quitWithoutWindow();
    else if (this.#phase === "running") {
      // emit() returns false when nobody listens, and then the program quits as if asked to.
      const isHandled = this.emit("window-all-closed");
      // A program without a window stays on macOS, but nothing could call this one back.
      if (!isHandled || process.platform === "darwin") this.quit();
    }
  }

  #isRefused(step: "before-quit" | "will-quit"): boolean {
    const event = createCancellableEvent({});
    this.emit(step, event);
    return event.defaultPrevented;
  }
}

export const app = new Application();
