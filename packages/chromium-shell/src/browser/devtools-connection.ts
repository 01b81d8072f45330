/*
 * Carries commands to the browser and brings results and events back to whoever asked. A session
 * adds its id to each command; the connection numbers the command, keeps its promise callbacks in
 * a map and writes it out. Incoming bytes are cut at zero bytes and parsed; a message with a
 * number settles the pending command of that number, and one without is emitted on the session it
 * names. Once the pipe closes or fails, pending and later commands reject with the same error.
 */
import { EventEmitter } from "node:events";
import type { Readable, Writable } from "node:stream";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.js";

type Commands = ProtocolMapping.Commands;
type Command = keyof Commands;

interface PendingCommand {
  name: Command;
  sessionId: string | undefined;
  resolve: (result: never) => void;
  reject: (error: Error) => void;
}

interface Message {
  id?: number;
  sessionId?: string;
  method: keyof ProtocolMapping.Events;
  params: never;
  result: never;
  error?: { message: string };
}

/** The browser's DevTools protocol over its pipe: JSON messages, each ended by a zero byte. */
export class DevToolsConnection {
  /**
   * Must stay above #sessions, whose first entry reads it. Its id is undefined, so messages
   * without a sessionId find it there.
   */
  readonly browser = new DevToolsSession(this, undefined);
  #lastId = 0;
  #closeReason: Error | null = null;
  readonly #pending = new Map<number, PendingCommand>();
  readonly #sessions = new Map<string | undefined, DevToolsSession>([[undefined, this.browser]]);
  readonly #toBrowser: Writable;

  constructor(toBrowser: Writable, fromBrowser: Readable) {
    this.#toBrowser = toBrowser;
    toBrowser.on("error", () => this.#close());
    fromBrowser.on("error", () => this.#close());
    fromBrowser.on("close", () => this.#close());
    let rest: Buffer[] = [];
    fromBrowser.on("data", (chunk: Buffer) => {
      let start = 0;
      for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
        rest.push(chunk.subarray(start, end));
        // The pieces are joined as bytes before decoding, since a chunk may end in the middle of a
        // character. From `{"id":1}\0{"id"` the first message is received, and `{"id"` waits in
        // `rest` for the next chunk.
        this.#receive(JSON.parse(Buffer.concat(rest).toString()));
        rest = [];
        start = end + 1;
      }
      rest.push(chunk.subarray(start));
    });
  }

  openSession(id: string): DevToolsSession {
    const session = new DevToolsSession(this, id);
    this.#sessions.set(id, session);
    return session;
  }

  send<Name extends Command>(
    name: Name,
    params: Commands[Name]["paramsType"][0],
    sessionId: string | undefined,
  ): Promise<Commands[Name]["returnType"]> {
    return new Promise((resolve, reject) => {
      // Thrown inside the executor, this becomes a rejection, so tell() can swallow it like other
      // failures.
      if (this.#closeReason) throw this.#closeReason;
      const id = ++this.#lastId;
      this.#pending.set(id, { name, sessionId, resolve, reject });
      this.#toBrowser.write(`${JSON.stringify({ id, method: name, params, sessionId })}\0`);
    });
  }

  #receive({ id, sessionId, method, params, result, error }: Message): void {
    if (id === undefined) {
      this.#sessions.get(sessionId)?.emit(method, params);
      // The id in the params is that of the session that ended, while the message's own sessionId
      // names the session that hears of it.
      if (method === "Target.detachedFromTarget") this.#closeSession(params);
      return;
    }
    const command = this.#pending.get(id);
    this.#pending.delete(id);
    if (error) command?.reject(new Error(`${command.name}: ${error.message}`));
    else command?.resolve(result);
  }

  #closeSession({ sessionId }: { sessionId: string }): void {
    this.#sessions.delete(sessionId);
    for (const [id, command] of this.#pending) {
      // Commands of other sessions stay pending. Deleting from a Map during its own iteration is
      // allowed.
      if (command.sessionId !== sessionId) continue;
      this.#pending.delete(id);
      command.reject(new Error(`${command.name}: the page has gone away.`));
    }
  }

  #close(): void {
    // Several pipe events may lead here. The first reason stays, and a later call finds nothing
    // pending.
    this.#closeReason ??= new Error("The browser has gone away.");
    for (const { reject } of this.#pending.values()) reject(this.#closeReason);
    this.#pending.clear();
  }
}

/** Commands to one page, or to the browser itself. */
export class DevToolsSession extends EventEmitter<ProtocolMapping.Events> {
  readonly #connection: DevToolsConnection;
  readonly id: string | undefined;

  constructor(connection: DevToolsConnection, id: string | undefined) {
    super();
    this.#connection = connection;
    this.id = id;
  }

  send<Name extends Command>(name: Name, params?: Commands[Name]["paramsType"][0]) {
    return this.#connection.send(name, params, this.id);
  }

  /** For what needs no answer: it fails only when its receiver is gone. */
  tell<Name extends Command>(name: Name, params?: Commands[Name]["paramsType"][0]): void {
    this.send(name, params).catch(() => {});
  }
}
