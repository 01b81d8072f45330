import type {
  RunnerCommandEnvelope,
  RunnerCommandName,
  RunnerCommands,
} from "@retrovane/shared/emulation";
import type { SendMessage } from "./message-writer.ts";

type Reply<Result> = undefined extends Result ? unknown : Result | Promise<Result>;

export type CommandHandlers = {
  [Name in RunnerCommandName]: (
    payload: RunnerCommands[Name]["payload"],
  ) => Reply<RunnerCommands[Name]["result"]>;
};

/** They wait for every command before them, and every command after them waits for them. */
const changesOfSession: readonly string[] = ["loadRom", "closeRom"];
/** Sent with every move of a player, and their sender reads no reply. */
const unanswered: readonly string[] = ["setInputState"];

/** Runs the host's commands and answers each exactly once. */
export class CommandDispatcher {
  readonly #handlers: CommandHandlers;
  readonly #send: SendMessage;
  readonly #running = new Set<Promise<void>>();
  #lastChange: Promise<unknown> = Promise.resolve();

  constructor(handlers: CommandHandlers, send: SendMessage) {
    this.#handlers = handlers;
    this.#send = send;
  }

  receiveLine(line: string): void {
    const command = parseCommand(line);
    if (!command) return;
    const changesSession = changesOfSession.includes(command.name);
    const turn = changesSession
      ? Promise.all([this.#lastChange, ...this.#running])
      : this.#lastChange;
    const done = turn.then(() => this.#run(command));
    if (changesSession) this.#lastChange = done;
    this.#running.add(done);
    void done.then(() => this.#running.delete(done));
  }

  /** Resolves once every command received so far has been answered. */
  async finish(): Promise<void> {
    await Promise.all(this.#running);
  }

  async #run({ name, payload, requestId }: RunnerCommandEnvelope): Promise<void> {
    try {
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
