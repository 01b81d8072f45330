/*
 * Takes the host's commands as lines of JSON, runs the matching handler and sends back its result
 * or error under the command's requestId. Ordinary commands run side by side, while loading or
 * closing a game waits its turn: in the order A, B, closeRom, C, the close waits for A and B, and
 * C waits for the close. The promise of the last change and the set of running commands carry this
 * order.
 */
import {
  type RunnerCommandEnvelope,
  type RunnerCommandName,
  type RunnerCommands,
  unansweredRunnerCommandNames,
} from "@retrovane/shared/emulation";
import type { SendMessage } from "./message-writer.ts";

/**
 * A command without a result lets its handler return anything.
 */
type Reply<Result> = undefined extends Result ? unknown : Result | Promise<Result>;

export type CommandHandlers = {
  [Name in RunnerCommandName]: (
    payload: RunnerCommands[Name]["payload"],
  ) => Reply<RunnerCommands[Name]["result"]>;
};

const changesOfSession: readonly string[] = ["loadRom", "closeRom"];
const unanswered: readonly string[] = unansweredRunnerCommandNames;
/** Its answer can take longer than the host waits for a game to close. */
const slowQuestion = "getClipRecordingStatus";

/** Runs the host's commands and answers each exactly once. */
export class CommandDispatcher {
  readonly #handlers: CommandHandlers;
  readonly #send: SendMessage;
  readonly #running = new Set<Promise<void>>();
  #lastChange: Promise<void> = Promise.resolve();

  constructor(handlers: CommandHandlers, send: SendMessage) {
    this.#handlers = handlers;
    this.#send = send;
  }

  receiveLine(line: string): void {
    const command = parseCommand(line);
    if (!command) return;
    const run = () => this.#run(command);
    if (changesOfSession.includes(command.name)) {
      void this.changeSession(run);
      return;
    }
    const running = this.#lastChange.then(run);
    // Left out of the set, this question may still be running while the session changes.
    if (command.name !== slowQuestion) this.#track(running);
  }

  /** Waits for every command before it, and every command after it waits for it. */
  changeSession(change: () => Promise<void>): Promise<void> {
    // The set is copied here, so the change waits only for what was received earlier. The change
    // must not reject: later commands hang on its promise and would not run.
    this.#lastChange = Promise.all([this.#lastChange, ...this.#running]).then(change);
    this.#track(this.#lastChange);
    return this.#lastChange;
  }

  #track(run: Promise<void>): void {
    this.#running.add(run);
    void run.then(() => this.#running.delete(run));
  }

  async #run({ name, payload, requestId }: RunnerCommandEnvelope): Promise<void> {
    try {
      // Only the object's own keys count, so a name such as toString is unknown. The handler is
      // called without its object and can't reach it through this.
      const handle = Object.hasOwn(this.#handlers, name) ? this.#handlers[name] : undefined;
      if (!handle) throw new Error(`Unknown runner command: ${name}`);
      const result = await handle(payload as never);
      if (!unanswered.includes(name)) this.#send("commandSucceeded", { requestId, result });
    } catch (error) {
      const message = error instanceof Error ? error.message : String(error);
      if (!unanswered.includes(name)) {
        this.#send("commandFailed", { commandName: name, message, requestId });
      }
    }
  }
}

function parseCommand(line: string): RunnerCommandEnvelope | null {
  if (!line.trim()) return null;
  try {
    return JSON.parse(line);
  } catch {
    console.error("Ignored a line that is not a command.");
    return null;
  }
}
