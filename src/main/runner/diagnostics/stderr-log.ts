/*
 * Mirrors error output to a file through one chain of promises, so that texts land in the order
 * they were given and after the header. Failures end as console warnings and never reach the
 * caller.
 */
import { appendFile, mkdir, writeFile } from "node:fs/promises";
import path from "node:path";
import { app } from "electron";

/** The whole error output of one runner process in a file, which replaces that of the last one. */
export class RunnerStderrLog {
  private readonly filePath = resolveStderrLogFilePath();
  /**
   * Must follow the path, which create reads as soon as it is called.
   */
  private readonly created = this.create();
  private writes = this.created.catch(warnAboutFailure);

  append(text: string): void {
    // Waiting for the creation again makes each append fail with it, rather than write to a file
    // that wasn't renewed. The catch keeps the chain usable: a failed append loses only its own
    // text.
    this.writes = this.writes
      .then(() => this.created)
      .then(() => appendFile(this.filePath, text, "utf8"))
      .catch(warnAboutFailure);
  }

  private async create(): Promise<void> {
    await mkdir(path.dirname(this.filePath), { recursive: true });
    const startedAt = new Date().toISOString();
    await writeFile(this.filePath, `[retrovane-runner] stderr log started ${startedAt}\n`, "utf8");
  }
}

function resolveStderrLogFilePath(): string {
  // A path of nothing but spaces counts as not set.
  const configuredPath = process.env.RETROVANE_RUNNER_STDERR_LOG_PATH?.trim();
  return configuredPath
    ? path.resolve(configuredPath)
    : path.join(app.getPath("logs"), "retrovane-runner-stderr.log");
}

function warnAboutFailure(error: Error): void {
  console.warn("[retrovane-runner] failed to mirror stderr log", error.message);
}
