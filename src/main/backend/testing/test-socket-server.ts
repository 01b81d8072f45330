/*
 * Gives a test a local HTTP server that can accept, refuse or ignore WebSocket openings and
 * records what its clients send. An opening takes the next entry from the refusals; without one it
 * becomes a connection that the test can inspect. The returned arrays and replies are the live
 * ones, so a test may change them while the server runs.
 */
import { once } from "node:events";
import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { onTestFinished, vi } from "vitest";
import { type WebSocket, WebSocketServer } from "ws";

/** One client's socket, as the service sees it. */
export class TestConnection {
  readonly received: string[] = [];
  /** Code and reason, once it is closed. */
  farewell?: string;

  constructor(
    readonly request: IncomingMessage,
    readonly socket: WebSocket,
  ) {
    // Listening starts in the constructor, before `onConnection` runs, so early messages are
    // recorded too. Binary ones are kept as text.
    socket.on("message", (data) => this.received.push(data.toString()));
    socket.on("close", (code, reason) => {
      this.farewell = `${code} ${reason}`;
    });
  }

  send(message: unknown): void {
    this.socket.send(typeof message === "string" ? message : JSON.stringify(message));
  }
}

export type TestSocketServer = Awaited<ReturnType<typeof startSocketServer>>;

/** A service that takes sockets at any path, for one test. Other requests get `replies`. */
export async function startSocketServer(onConnection?: (connection: TestConnection) => void) {
  /** By method and path. */
  const replies: Record<string, unknown> = {};
  // An unlisted request gets 404 and an empty body, as undefined has no JSON. A reply of null
  // counts as listed: 200 with the text "null".
  const server = createServer((request, response) => {
    const reply = replies[`${request.method} ${request.url}`];
    response.statusCode = reply === undefined ? 404 : 200;
    response.end(JSON.stringify(reply));
  });
  // Without a server of its own it leaves the upgrade to the handler below, which can refuse
  // first.
  const socketServer = new WebSocketServer({ noServer: true });
  const connections: TestConnection[] = [];
  /** The next openings are refused with these; 0 lets one wait for ever. */
  const refusals: number[] = [];
  server.on("upgrade", (request, connection, head) => {
    // One opening uses up one entry; an empty list gives undefined, and the socket is accepted.
    const status = refusals.shift();
    if (status === 0) return;
    if (status) {
      // An upgrade comes with a raw socket and no response object, so the answer is written by
      // hand.
      connection.end(`HTTP/1.1 ${status} Refused\r\nContent-Length: 0\r\n\r\n`);
      return;
    }
    socketServer.handleUpgrade(request, connection, head, (socket) => {
      const accepted = new TestConnection(request, socket);
      connections.push(accepted);
      onConnection?.(accepted);
    });
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  const stop = async () => {
    // Upgraded sockets are no longer among the connections that the HTTP server closes, so they
    // are ended here.
    for (const socket of socketServer.clients) socket.terminate();
    server.closeAllConnections();
    server.close();
  };
  // This needs a running test, so the server must be started from within one.
  onTestFinished(stop);
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    connections,
    refusals,
    replies,
    stop,
  };
}

export function createTestSigner() {
  return {
    clearCachedSession: vi.fn(),
    createHeaders: vi.fn((method: string, path: string) => ({ "x-signed": `${method} ${path}` })),
  };
}
