import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import puppeteer, { type Browser, type Page } from "puppeteer-core";
import { findCoreBundleDirectory } from "../scripts/system-tools.ts";
import { longestWaitMs } from "./longest-wait.ts";

const root = path.dirname(import.meta.dirname);

/** No test speaks to the maker's services, wherever a developer's own settings may lead. */
const noServices = {
  DROPBOX_APP_KEY: "",
  RETROVANE_DROPBOX_APP_KEY: "",
  RETROVANE_AVATAR_SERVICE_URL: "",
  RETROVANE_CHEAT_SERVICE_BASE_URL: "",
  RETROVANE_METADATA_SERVICE_BASE_URL: "",
  RETROVANE_PROTECTED_CLIENT_BASE_URL: "",
};

export async function createProfileRoot(): Promise<string> {
  return mkdtemp(path.join(tmpdir(), "retrovane-profiles-"));
}

export interface ApplicationOptions {
  /** What must be there before the test begins: by default the library, without its welcome. */
  awaits?: string;
  /** A page that loads is slowed by the tool that attaches to it. */
  attachAfterMs?: number;
  environment?: Record<string, string>;
  profile?: string;
  profileRoot: string;
  /** For the browser that shows the window. */
  switches?: string[];
}

/** The built application in its real window, with a tool attached to its page. */
export class RunningApplication {
  private constructor(
    readonly process: ChildProcess,
    readonly browser: Browser,
    readonly page: Page,
    readonly output: () => string,
    /** Holds "user-data", "logs" and the like. */
    readonly profileFolder: string,
  ) {}

  static async start(options: ApplicationOptions): Promise<RunningApplication> {
    const { attachAfterMs = 0, awaits, environment, profile = "test", profileRoot } = options;
    const { switches = [] } = options;
    const profileFolder = path.join(profileRoot, profile);
    const addressFile = path.join(profileFolder, "session-data", "browser", "DevToolsActivePort");
    await rm(addressFile, { force: true }); // of an earlier start
    const program = spawn(
      process.execPath,
      [path.join(root, "dist", "main", "index.cjs"), "--remote-debugging-port=0", ...switches],
      {
        cwd: root,
        env: {
          ...process.env,
          DBUS_SESSION_BUS_ADDRESS: "disabled:", // leaves the user's own keyring alone
          RETROVANE_AUDIO_SINK: "fakesink", // spares the search for a sound device
          RETROVANE_CORE_BUNDLE_DIR: findCoreBundleDirectory() ?? "",
          RETROVANE_DESKTOP_PROFILE: profile,
          RETROVANE_DESKTOP_PROFILE_ROOT: profileRoot,
          RETROVANE_DROPBOX_REDIRECT_URI: "http://127.0.0.1/", // at a port that is free
          ...noServices,
          ...environment,
        },
      },
    );
    let output = "";
    for (const stream of [program.stdout, program.stderr]) {
      stream.on("data", (chunk) => {
        output += chunk;
      });
    }
    try {
      await delay(attachAfterMs);
      const browser = await attach(addressFile, program, () => output);
      const page = await findPage(browser);
      await page.waitForSelector(awaits ?? "#root main");
      if (!awaits) await (await page.$("::-p-text(Skip for Now)"))?.click();
      return new RunningApplication(program, browser, page, () => output, profileFolder);
    } catch (error) {
      program.kill("SIGKILL");
      throw error;
    }
  }

  get isRunning(): boolean {
    return this.process.exitCode === null && this.process.signalCode === null;
  }

  async waitForExit(): Promise<void> {
    if (this.isRunning) await once(this.process, "exit");
  }

  /** With "SIGKILL" it ends as in a crash. */
  async stop(signal: NodeJS.Signals = "SIGTERM"): Promise<void> {
    await this.browser.disconnect().catch(() => {});
    this.process.kill(signal);
    await this.waitForExit();
  }
}

export async function removeFolder(folder: string): Promise<void> {
  await rm(folder, { force: true, maxRetries: 5, recursive: true });
}

/** The browser chooses its port, and writes down where it can be reached. */
async function attach(
  addressFile: string,
  program: ChildProcess,
  output: () => string,
): Promise<Browser> {
  const giveUp = AbortSignal.timeout(longestWaitMs);
  while (program.exitCode === null && !giveUp.aborted) {
    try {
      const [port, name] = (await readFile(addressFile, "utf8")).split("\n");
      return await puppeteer.connect({
        browserWSEndpoint: `ws://127.0.0.1:${port}${name}`,
        defaultViewport: null,
        // Spares the browser from turning every picture of a game into text for the tool.
        networkEnabled: false,
      });
    } catch {
      await delay(50);
    }
  }
  throw new Error(`The application did not open its window.\n${output()}`);
}

async function findPage(browser: Browser): Promise<Page> {
  const target = await browser.waitForTarget(
    (candidate) => candidate.type() === "page" && candidate.url().includes("index.html"),
    { timeout: longestWaitMs },
  );
  const page = await target.page();
  if (!page) throw new Error("The window has no page.");
  page.setDefaultTimeout(longestWaitMs);
  return page;
}
