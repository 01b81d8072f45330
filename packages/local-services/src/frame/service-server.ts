/*
 * Merges the routes and sockets of all services into two tables and serves them from one HTTP
 * server. A request is matched, read in full, perhaps made to misbehave by the switches, handled
 * and reported through `onAnswer`. An upgrade takes the same path up to the handshake, after which
 * the service owns the socket. Dates come from the movable clock, so clients see the time that the
 * services see.
 */
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import type { Duplex } from "node:stream";
import { buffer } from "node:stream/consumers";
import { setTimeout as delay } from "node:timers/promises";
import { WebSocketServer } from "ws";
import { findRoute } from "./find-route.ts";
import type { MovableClock } from "./movable-clock.ts";
import { ReceivedRequest, Refusal } from "./received-request.ts";
import { type LocalService, Reply, type Route, type SocketRoute } from "./service.ts";
import type { Switches } from "./switches.ts";

export interface AnsweredRequest {
  /**
   * The route's name as it was declared, with its ":id", or "unknown" when none fits.
   */
  endpoint: string;
  request: ReceivedRequest;
  /**
   * An opened socket is reported as 101.
   */
  status: number;
}

/** Speaks HTTP for all services, at one address. */
export class ServiceServer {
  readonly #routes: Record<string, Route>;
  readonly #sockets: Record<string, SocketRoute>;
  /**
   * With a timeout of 0 the server doesn't close idle connections by itself; `stop` does.
   */
  readonly #server = createServer({ keepAliveTimeout: 0 }, (message, response) => {
    // Who hangs up gets no answer.
    this.#answer(message, response).catch(() => message.destroy());
  });
  /**
   * Has no server of its own: `#openSocket` hands it connections after the service has agreed. A
   * message over 2 MiB closes its socket.
   */
  readonly #socketServer = new WebSocketServer({ maxPayload: 2 * 1024 * 1024, noServer: true });

  constructor(
    services: readonly LocalService[],
    private readonly clock: MovableClock,
    private readonly switches: Switches,
    private readonly onAnswer: (answered: AnsweredRequest) => void,
  ) {
    // When two services name the same route, the later one in the list wins.
    this.#routes = Object.assign({}, ...services.map((service) => service.routes));
    this.#sockets = Object.assign({}, ...services.map((service) => service.sockets));
    this.#server.on("upgrade", (message, connection, head) => {
      // Without a listener, a connection reset during the handshake would throw and end the
      // program.
      connection.on("error", () => {});
      this.#openSocket(message, connection, head);
    });
  }

  async start(host: string, port: number): Promise<number> {
    this.#server.listen(port, host);
    await once(this.#server, "listening");
    return (this.#server.address() as AddressInfo).port;
  }

  async stop(): Promise<void> {
    // Upgraded connections no longer belong to the HTTP server, so `closeAllConnections` misses
    // them, and an open one would keep "close" from coming.
    for (const socket of this.#socketServer.clients) socket.terminate();
    this.#server.close();
    this.#server.closeAllConnections();
    await once(this.#server, "close");
  }

  async #answer(message: IncomingMessage, response: ServerResponse): Promise<void> {
    const found = findRoute(this.#routes, `${message.method} ${message.url?.split("?")[0]}`);
    const endpoint = found?.endpoint ?? "unknown";
    // Reading fails when the sender hangs up halfway; the error goes to the catch where `#answer`
    // is called, and no handler runs.
    const request = new ReceivedRequest(message, await buffer(message), found?.parameters ?? {});
    // Taken once for each request, because an order may hold for one request only.
    const misbehaviour = this.switches.take(endpoint);
    if (misbehaviour.delayMs) await delay(misbehaviour.delayMs);
    const reply = await createReply(() => {
      // An ordered status takes the place of the handler, so nothing is stored, and it comes
      // before the 404. Hanging up, silence and garbling let the handler do its work and spoil
      // only the answer.
      if (misbehaviour.status) throw new Refusal(misbehaviour.status, "", misbehaviour.body ?? {});
      if (!found) throw new Refusal(404, "There is no such service.");
      return found.handler(request);
    });
    // Reported even if the answer is then held back.
    this.onAnswer({ endpoint, request, status: reply.status });
    if (misbehaviour.hangsUp) message.socket.destroy();
    // A silent request stays open until the client gives up or `stop` cuts it.
    if (misbehaviour.hangsUp || misbehaviour.isSilent) return;
    response.writeHead(reply.status, {
      ...reply.headers,
      ...misbehaviour.headers,
      date: new Date(this.clock.now()).toUTCString(),
    });
    // Cuts the body in half; an odd length rounds down, so 21 bytes become 10.
    response.end(
      misbehaviour.isGarbled ? reply.body.subarray(0, reply.body.length / 2) : reply.body,
    );
  }

  #openSocket(message: IncomingMessage, connection: Duplex, head: Buffer): void {
    const found = findRoute(this.#sockets, message.url?.split("?")[0] ?? "");
    const request = new ReceivedRequest(message, Buffer.alloc(0), found?.parameters ?? {});
    const endpoint = found?.endpoint ?? "unknown";
    try {
      // Only an ordered status counts for sockets, and its body isn't sent on.
      const { body, status } = this.switches.take(endpoint);
      if (status) throw new Refusal(status, "", body ?? {});
      if (!found) throw new Refusal(404, "There is no such service.");
      // The service decides before the handshake, while a refusal can still be an HTTP status.
      const serve = found.handler(request);
      this.onAnswer({ endpoint, request, status: 101 });
      this.#socketServer.handleUpgrade(message, connection, head, (socket) => {
        socket.on("error", () => {}); // a garbled message closes it
        serve(socket);
      });
    } catch (error) {
      const status = error instanceof Refusal ? error.status : 500;
      this.onAnswer({ endpoint, request, status });
      const date = new Date(this.clock.now()).toUTCString();
      // An upgrade comes with a bare connection and no response object, so the refusal is written
      // out by hand.
      connection.end(`HTTP/1.1 ${status} Refused\r\nDate: ${date}\r\nContent-Length: 0\r\n\r\n`);
    }
  }
}

async function createReply(handle: () => unknown): Promise<Reply> {
  try {
    // Awaited inside the try, so a rejected promise is caught just like a thrown error.
    const answer = await handle();
    return answer instanceof Reply ? answer : createJsonReply(answer, 200);
  } catch (error) {
    if (error instanceof Refusal) return createJsonReply(error.body, error.status);
    console.error(error);
    return createJsonReply({ error: "The service failed." }, 500);
  }
}

function createJsonReply(content: unknown, status: number): Reply {
  // A string is sent as it is, without quotes, and a handler that returns nothing answers "null".
  const body = Buffer.from(typeof content === "string" ? content : JSON.stringify(content ?? null));
  return new Reply(body, { "content-type": "application/json" }, status);
}
