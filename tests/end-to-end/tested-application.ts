import { mkdtemp, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import type { RunnerCommandEnvelope } from "@retrovane/shared/emulation";
import type { Page } from "puppeteer-core";
import { afterAll, afterEach, beforeAll, beforeEach, type TestContext } from "vitest";
import {
  type ApplicationOptions,
  createProfileRoot,
  RunningApplication,
  removeFolder,
} from "../application.ts";
import { leaveOutAfterFailure } from "./leave-out-after-failure.ts";
import { withFakeRunner } from "./playing.ts";
import { keepScreenshotOfFailure } from "./screenshots.ts";

interface StartOptions extends Omit<ApplicationOptions, "profileRoot"> {
  /** Switches, or "", for a runner that plays nothing and keeps what it was sent. */
  fakeRunner?: string;
}

/**
 * The application and its folders, anew for each test of a file or once for all, which then go on from
 * each other. They are cleared away by themselves; a picture of what a failed test showed is kept.
 */
export function provideApplication(share: "each" | "all" = "each"): TestedApplication {
  const application = new TestedApplication();
  const [before, after] = share === "each" ? [beforeEach, afterEach] : [beforeAll, afterAll];
  if (share === "all") leaveOutAfterFailure();
  before(() => application.prepare());
  after(() => application.clear());
  afterEach((context) => application.keepScreenshotOfFailure(context));
  return application;
}

export class TestedApplication {
  /** For games and whatever else the tests need. */
  folder = "";
  profileRoot = "";
  #running: RunningApplication | null = null;

  get running(): RunningApplication {
    if (!this.#running) throw new Error("The application was not started.");
    return this.#running;
  }

  get page(): Page {
    return this.running.page;
  }

  get profileFolder(): string {
    return this.running.profileFolder;
  }

  async prepare(): Promise<void> {
    this.profileRoot = await createProfileRoot();
    this.folder = await mkdtemp(path.join(tmpdir(), "retrovane-test-"));
  }

  /** One that runs is stopped first. */
  async start({ fakeRunner, ...options }: StartOptions = {}): Promise<RunningApplication> {
    await this.stop();
    this.#running = await RunningApplication.start({
      ...options,
      environment: {
        RETROVANE_DIALOG_ANSWERS: this.#dialogAnswers,
        ...(fakeRunner !== undefined && withFakeRunner(`${fakeRunner} [log ${this.#runnerLog}]`)),
        ...options.environment,
      },
      profileRoot: this.profileRoot,
    });
    return this.#running;
  }

  async stop(): Promise<void> {
    await this.#running?.stop();
  }

  /** The next dialogs of the system get these paths, or the label of a button. */
  async answerDialogs(...answers: string[][]): Promise<void> {
    await writeFile(this.#dialogAnswers, JSON.stringify(answers));
  }

  async readRunnerCommands(): Promise<RunnerCommandEnvelope[]> {
    const lines = (await readFile(this.#runnerLog, "utf8")).split("\n");
    // The last one may still be written.
    return lines.slice(0, -1).map((line) => JSON.parse(line));
  }

  async keepScreenshotOfFailure(context: TestContext): Promise<void> {
    if (this.#running) await keepScreenshotOfFailure(context, this.page);
  }

  async clear(): Promise<void> {
    await this.stop();
    this.#running = null;
    await Promise.all([removeFolder(this.profileRoot), removeFolder(this.folder)]);
  }

  get #dialogAnswers(): string {
    return path.join(this.folder, "answers.json");
  }

  get #runnerLog(): string {
    return path.join(this.folder, "commands.log");
  }
}
