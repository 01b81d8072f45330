import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import type { Readable, Writable } from "node:stream";
import type { Protocol } from "devtools-protocol";
import { BrowserStartError } from "./browser-start-error.ts";
import { DevToolsConnection, type DevToolsSession } from "./devtools-connection.ts";

/** The browser writes down what the page has stored, however slow the disk. */
const exitPatienceMs = 10_000;
const wordsLength = 2000;

interface BrowserStart {
  program: string;
  switches: string[];
  startPage: string;
  environment: NodeJS.ProcessEnv;
}

/** A browser that shows one page, in a window without browser controls. Both end together. */
export class BrowserProcess {
  readonly #process: ChildProcess;
  readonly #connection: DevToolsConnection;
  readonly exited: Promise<unknown>;
  readonly startPage: string;
  readonly pageId: Promise<string>;
  readonly #program: string;
  #words = "";
  #isClosing = false;

  constructor({ program, switches, startPage, environment }: BrowserStart) {
    this.startPage = startPage;
    this.#program = program;
    this.#process = spawn(program, [...switches, "--remote-debugging-pipe", `--app=${startPage}`], {
      env: { ...process.env, ...environment },
      stdio: ["ignore", "pipe", "pipe", "pipe", "pipe"],
      // Spares the browser the signals of the terminal, which the back end follows in good order.
      detached: process.platform !== "win32",
    });
    const [, , , toBrowser, fromBrowser] = this.#process.stdio;
    this.#connection = new DevToolsConnection(toBrowser as Writable, fromBrowser as Readable);
    this.exited = once(this.#process, "exit").catch((error) => this.#hear(error.message));
    this.#process.stdout?.on("data", (words) => this.#hear(words));
    this.#process.stderr?.on("data", (words) => this.#hear(words));
    this.pageId = this.#findPage();
  }

  /** Such as "140.0.7339.80". */
  async readVersion(): Promise<string | undefined> {
    const { product } = await this.#connection.browser.send("Browser.getVersion");
    return product.split("/")[1];
  }

  async openPageSession(): Promise<DevToolsSession> {
    const targetId = await this.pageId;
    const { browser } = this.#connection;
    const { sessionId } = await browser.send("Target.attachToTarget", { targetId, flatten: true });
    return this.#connection.openSession(sessionId);
  }

  closePageSession({ id }: DevToolsSession): void {
    this.#connection.browser.tell("Target.detachFromTarget", { sessionId: id });
  }

  /** As Electron does, which asks nobody. Until then the page can't even name its audio devices. */
  allowMicrophone(origin: string): void {
    const permission = { name: "microphone" };
    this.#connection.browser.tell("Browser.setPermission", {
      origin,
      permission,
      setting: "granted",
    });
  }

  async readWindow(): Promise<Protocol.Browser.GetWindowForTargetResponse> {
    const targetId = await this.pageId;
    return this.#connection.browser.send("Browser.getWindowForTarget", { targetId });
  }

  async placeWindow(bounds: Protocol.Browser.Bounds): Promise<void> {
    const { windowId } = await this.readWindow();
    await this.#connection.browser.send("Browser.setWindowBounds", { windowId, bounds });
  }

  /** Leaves neither the process nor the lock of its profile behind. */
  async close(): Promise<void> {
    this.#isClosing = true;
    const patience = setTimeout(() => this.#process.kill("SIGKILL"), exitPatienceMs);
    this.#connection.browser.tell("Browser.close");
    await this.exited;
    clearTimeout(patience);
  }

  #findPage(): Promise<string> {
    const { browser } = this.#connection;
    browser.tell("Target.setDiscoverTargets", { discover: true, filter: [{ type: "page" }] });
    return new Promise((resolve, reject) => {
      browser.once("Target.targetCreated", ({ targetInfo: { targetId } }) => {
        this.#guardWindow(targetId);
        resolve(targetId);
      });
      this.exited.then(() => reject(this.#explainEnd()));
    });
  }

  #explainEnd(): Error {
    if (this.#isClosing) return new Error("The browser was closed.");
    return new BrowserStartError(`${this.#program} opens no window.`, this.#words);
  }

  /** Its first words tell why a browser can't start. */
  #hear(words: string | Buffer): void {
    this.#words = (this.#words + words).slice(0, wordsLength);
  }

  /** Beside the page there is no other window but the inspector. */
  #guardWindow(pageId: string): void {
    const { browser } = this.#connection;
    browser.on("Target.targetCreated", ({ targetInfo: { targetId, url } }) => {
      if (!url.startsWith("devtools:")) browser.tell("Target.closeTarget", { targetId });
    });
    browser.on("Target.targetDestroyed", ({ targetId }) => {
      if (targetId === pageId) void this.close();
    });
  }
}
