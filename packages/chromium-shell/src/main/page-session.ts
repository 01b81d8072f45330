import { EventEmitter } from "node:events";
import type { BrowserProcess } from "../browser/browser-process.ts";
import type { DevToolsSession } from "../browser/devtools-connection.ts";
import { pageOrigin, toServedSchemeAddress } from "../protocol/addresses.ts";
import { pageServer } from "./page-server.ts";
import { listSchemes } from "./protocol.ts";

interface PageEvents {
  "start-navigation": [url: string];
  "show-address": [url: string];
  load: [];
  "first-paint": [];
  crash: [];
}

/** Asked before the page is left. After a no it goes on as if nothing had happened. */
export interface LeaveQuestions {
  mayClose(): boolean;
  mayNavigate(url: string): boolean;
}

/** Drives the page of a window through the DevTools protocol. */
export class PageSession extends EventEmitter<PageEvents> {
  session: Promise<DevToolsSession>;
  readonly #browser: BrowserProcess;
  readonly #bridgeScript: string;
  readonly #questions: LeaveQuestions;
  /** Names the document that is shown. The browser's own pages don't count. */
  #document: string | null = null;
  #loadedDocument: string | null = null;
  #navigation: { url: string; isWishOfPage: boolean } | null = null;

  constructor(browser: BrowserProcess, bridgeScript: string, questions: LeaveQuestions) {
    super();
    this.#browser = browser;
    this.#bridgeScript = bridgeScript;
    this.#questions = questions;
    this.session = this.#open();
    browser.allowMicrophone(pageOrigin);
  }

  /** Completes when the page has loaded. */
  async navigate(url: string): Promise<void> {
    const load = new Promise<void>((resolve, reject) => {
      this.once("load", resolve).once("crash", () => reject(new Error("The page has crashed.")));
    });
    load.catch(() => {});
    const session = await this.session;
    const { errorText } = await session.send("Page.navigate", { url });
    if (errorText) throw new Error(errorText);
    const end = this.#browser.exited.then(() => {
      throw new Error("The window was closed.");
    });
    await Promise.race([load, end]);
  }

  /** Gives the paths of the files that the page has laid under the key. */
  async findFilePaths(key: string): Promise<string[]> {
    const session = await this.session;
    const { result: held } = await session.send("Runtime.evaluate", {
      expression: `globalThis[Symbol.for(${JSON.stringify(key)})]`,
      objectGroup: key,
    });
    const { result: members } = await session.send("Runtime.getProperties", {
      objectId: held.objectId ?? "",
      ownProperties: true,
    });
    const files = members.filter(({ value }) => value?.className === "File");
    const paths = files.map(async ({ value }) => {
      const { path } = await session.send("DOM.getFileInfo", { objectId: value?.objectId ?? "" });
      return path;
    });
    return Promise.all(paths).finally(() =>
      session.tell("Runtime.releaseObjectGroup", { objectGroup: key }),
    );
  }

  /**
   * While the shell is attached, the browser waits for ever for a page that hangs. Left alone, it
   * closes the window without an answer, and offers to end the page.
   */
  async letGo(): Promise<void> {
    this.#browser.closePageSession(await this.session);
  }

  takeUp(): void {
    this.session = this.#open();
  }

  #open(): Promise<DevToolsSession> {
    const session = this.#openSession();
    // Who uses the session learns of its failure; without a user there is nobody to tell.
    session.catch(() => {});
    return session;
  }

  async #openSession(): Promise<DevToolsSession> {
    const session = await this.#browser.openPageSession();
    this.#listen(session, await this.#browser.pageId);
    const { name, value } = pageServer.cookie;
    const patterns = listSchemes().map((scheme) => ({ urlPattern: `${scheme}:*` }));
    await Promise.all([
      session.send("Storage.setCookies", {
        cookies: [{ name, value, url: pageOrigin, httpOnly: true, sameSite: "Strict" }],
      }),
      session.send("Page.enable"),
      session.send("Page.setLifecycleEventsEnabled", { enabled: true }),
      session.send("Page.addScriptToEvaluateOnNewDocument", { source: this.#bridgeScript }),
      session.send("Inspector.enable"),
      patterns.length > 0 && session.send("Fetch.enable", { patterns }),
    ]);
    return session;
  }

  #listen(session: DevToolsSession, mainFrame: string): void {
    session.on("Page.frameRequestedNavigation", ({ frameId, url, disposition }) => {
      if (frameId !== mainFrame || disposition !== "currentTab") return;
      this.#navigation = { url, isWishOfPage: true };
    });
    session.on("Page.frameStartedNavigating", ({ frameId, url }) => {
      if (frameId !== mainFrame || url === this.#browser.startPage) return;
      this.#navigation = { url, isWishOfPage: false };
      this.emit("start-navigation", url);
    });
    session.on("Page.frameStoppedLoading", ({ frameId }) => {
      if (frameId === mainFrame) this.#navigation = null;
    });
    session.on("Page.javascriptDialogOpening", ({ type }) => {
      if (type !== "beforeunload") return;
      session.tell("Page.handleJavaScriptDialog", { accept: this.#mayLeave() });
    });
    session.on("Page.frameNavigated", ({ frame: { id, loaderId, unreachableUrl, url } }) => {
      if (id !== mainFrame || unreachableUrl || url === this.#browser.startPage) return;
      // Nobody goes back to where the browser started.
      if (!this.#document) session.tell("Page.resetNavigationHistory");
      this.#document = loaderId;
      this.emit("show-address", url);
      // The browser asks before leaving a page only if the user has touched it.
      session.tell("Runtime.evaluate", { expression: "0", userGesture: true });
    });
    session.on("Page.lifecycleEvent", ({ loaderId, name }) => {
      if (loaderId !== this.#document) return;
      // A session that is opened anew hears of everything again.
      if (name === "load" && loaderId !== this.#loadedDocument) {
        this.#loadedDocument = loaderId;
        this.emit("load");
      }
      if (name === "firstPaint") this.emit("first-paint");
    });
    session.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId === mainFrame) this.emit("show-address", url);
    });
    session.on("Inspector.targetCrashed", () => this.emit("crash"));
    session.on("Fetch.requestPaused", ({ requestId, request }) => {
      const url = toServedSchemeAddress(request.url);
      session.tell("Fetch.continueRequest", { requestId, url });
    });
  }

  #mayLeave(): boolean {
    const navigation = this.#navigation;
    this.#navigation = null;
    if (!navigation) return this.#questions.mayClose();
    return !navigation.isWishOfPage || this.#questions.mayNavigate(navigation.url);
  }
}
