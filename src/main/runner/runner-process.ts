import { type ChildProcess, spawn } from "node:child_process";
import { readLines } from "@retrovane/node-kit/read-lines";
import { longestWaitForRunnerEndMs, type RunnerCommandEnvelope } from "@retrovane/shared/emulation";

interface RunnerProcessListener {
  onError(error: Error): void;
  onExit(exitCode: number | null, signal: NodeJS.Signals | null): void;
  onPipeError(error: Error): void;
  onStderr(text: string): void;
  onStdoutLine(line: string): void;
}

/** One running runner program and its three pipes. */
export class RunnerProcess {
  /** Set by who ends the process on purpose. */
  exitExpected = false;
  private readonly child: ChildProcess;

  constructor(binaryPath: string, environment: NodeJS.ProcessEnv, listener: RunnerProcessListener) {
    this.child = spawn(binaryPath, [], { env: environment, stdio: "pipe", windowsHide: true });
    this.child.on("error", (error) => listener.onError(error));
    // Not "exit", which may come before the last words.
    this.child.on("close", (exitCode, signal) => {
      if (this.hasStarted) listener.onExit(exitCode, signal);
    });
    // The pipes are missing when the system had no room for another process.
    this.child.stdin?.on("error", (error) => listener.onPipeError(error));
    if (this.child.stdout) readLines(this.child.stdout, (line) => listener.onStdoutLine(line));
    this.child.stderr?.setEncoding("utf8").on("data", (text) => listener.onStderr(text));
  }

  get hasStarted(): boolean {
    return this.child.pid !== undefined;
  }

  /** Also true for a process that failed to start: its error, already on its way, fails what waits. */
  get isWritable(): boolean {
    return !this.hasStarted || this.child.stdin?.writable === true;
  }

  /** False when the command could not be written; `onError` also hears of later failures. */
  write(envelope: RunnerCommandEnvelope, onError: (error: Error) => void): boolean {
    try {
      this.child.stdin?.write(`${JSON.stringify(envelope)}\n`, (error) => error && onError(error));
      return true;
    } catch (error) {
      onError(error as Error);
      return false;
    }
  }

  /** Resolves once it is gone; one that no longer listens is killed. */
  end(signal: NodeJS.Signals): Promise<void> {
    this.exitExpected = true;
    // Windows has no signal that lets a program finish; the end of its input does.
    if (signal === "SIGTERM" && process.platform === "win32") this.child.stdin?.end();
    else this.child.kill(signal);
    return new Promise((resolve) => {
      const timer = setTimeout(() => {
        this.child.kill("SIGKILL");
        resolve();
      }, longestWaitForRunnerEndMs).unref();
      this.child.once("close", () => {
        clearTimeout(timer);
        resolve();
      });
    });
  }
}
