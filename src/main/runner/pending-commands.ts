/*
 * Pairs each command sent to the runner with the promise its caller awaits. `waitForCommand`
 * stores the promise's callbacks and a timer, then sends; a reply, a timeout, a failed send or
 * `rejectAll` settles it later. Each of these ends goes through `take`, which removes the entry,
 * so a command is settled once.
 */
import type {
  RunnerCommandEnvelope,
  RunnerCommandName,
  RunnerCommands,
} from "@retrovane/shared/emulation";
import { resolveRunnerCommandTimeoutMs } from "./command-time-limits.ts";

interface PendingCommand {
  commandName: RunnerCommandName;
  reject: (error: Error) => void;
  resolve: (result?: unknown) => void;
  timer: NodeJS.Timeout;
}

/** The runner is there, but does not do what it was asked. */
export class RunnerRefusal extends Error {}

/** The commands that wait for the runner's reply, by request id. */
export class RunnerPendingCommandRegistry {
  private readonly commands = new Map<string, PendingCommand>();

  /** `send` writes the command and throws when it can't. */
  waitForCommand<Name extends RunnerCommandName>(
    envelope: RunnerCommandEnvelope<Name>,
    send: (envelope: RunnerCommandEnvelope<Name>) => void,
  ): Promise<RunnerCommands[Name]["result"]> {
    const { name: commandName, requestId } = envelope;
    return new Promise((resolve, reject) => {
      const timer = setTimeout(
        () => this.reject(requestId, new Error(`Runner command timed out: ${commandName}`)),
        resolveRunnerCommandTimeoutMs(commandName),
      );
      // Stored before `send` runs, so that a failed send finds the entry and clears its timer.
      // Request ids must be unique, as a second one would replace the first and leave its promise
      // unsettled.
      this.commands.set(requestId, {
        commandName,
        reject,
        resolve: resolve as PendingCommand["resolve"],
        timer,
      });
      try {
        send(envelope);
      } catch (error) {
        this.reject(requestId, error instanceof Error ? error : new Error(String(error)));
      }
    });
  }

  resolveWithResult(requestId: string, result: unknown): void {
    this.take(requestId)?.resolve(result);
  }

  reject(requestId: string, error: Error): void {
    this.take(requestId)?.reject(error);
  }

  /** Commands of the given names complete without a result instead of failing. */
  rejectAll(error: Error, resolvedNames: readonly RunnerCommandName[] = []): void {
    // A Map may lose the current entry while it is iterated. With `pause` in `resolvedNames`, a
    // waiting `pause` resolves with undefined while a waiting `saveState` rejects.
    for (const [requestId, { commandName }] of this.commands) {
      if (resolvedNames.includes(commandName)) this.resolveWithResult(requestId, undefined);
      else this.reject(requestId, error);
    }
  }

  hasPendingCommand(names: readonly RunnerCommandName[]): boolean {
    return this.snapshotPendingCommands().some(({ commandName }) => names.includes(commandName));
  }

  snapshotPendingCommands(): { commandName: RunnerCommandName; requestId: string }[] {
    return [...this.commands].map(([requestId, { commandName }]) => ({ commandName, requestId }));
  }

  /**
   * Returns undefined for an id that is unknown or already settled, so a reply that arrives after
   * its timeout does nothing.
   */
  private take(requestId: string): PendingCommand | undefined {
    const command = this.commands.get(requestId);
    if (!command) return undefined;
    clearTimeout(command.timer);
    this.commands.delete(requestId);
    return command;
  }
}
