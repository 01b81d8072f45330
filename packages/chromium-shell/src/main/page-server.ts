import { randomBytes, randomUUID } from "node:crypto";
import { once } from "node:events";
import http from "node:http";
import type { AddressInfo, Socket } from "node:net";
import { Strangers } from "@retrovane/node-kit/strangers";
import { type WebSocket, WebSocketServer } from "ws";
import {
  fromServedSchemePath,
  fromSocketPath,
  pageHost,
  pageOrigin,
  startPage,
  toSocketAddress,
} from "../protocol/addresses.ts";
import { type PageSource, sendFile } from "./page-source.ts";
import { answerSchemeRequest } from "./protocol.ts";

export interface ExpectedSocket {
  address: string;
  forget(): void;
}

/**
 * Serves the page, the custom schemes and the page's sockets on a loopback port. Only the browser
 * that got this start's token as a cookie is answered, but for an empty first page.
 */
class PageServer {
  readonly cookie = { name: "retrovane-shell", value: randomBytes(32).toString("hex") };
  source: PageSource | null = null;
  /** The browser gives the window the icon that it finds at the usual place. */
  iconFile: string | null = null;
  /** What the browser shows before it has its token. */
  firstPage = "";
  readonly #server = http.createServer({ requireHostHeader: false });
  readonly #sockets = new WebSocketServer({ maxPayload: 0, noServer: true });
  readonly #expectedSockets = new Map<string, (socket: WebSocket) => void>();
  readonly #strangers = new Strangers();
  #port: Promise<number> | null = null;

  constructor() {
    this.#server.on("connection", (socket) => this.#strangers.add(socket));
    // Left to itself, Node would answer some requests before anybody has asked for the token.
    for (const event of ["request", "checkContinue", "checkExpectation"]) {
      this.#server.on(event, (request, response) => this.#answer(request, response));
    }
    this.#server.on("clientError", (_error, socket) => socket.destroy());
    this.#server.on("upgrade", (request, socket: Socket, head) => {
      const key = fromSocketPath(request.url ?? "") ?? "";
      const accept = this.#expectedSockets.get(key);
      if (!accept || !this.#isFromOwnBrowser(request)) socket.destroy();
      else this.#sockets.handleUpgrade(request, socket, head, accept);
    });
  }

  /** Starts the server at its first use. */
  port(): Promise<number> {
    this.#port ??= this.#listen();
    return this.#port;
  }

  /** Only who knows the address reaches `accept`. */
  expectSocket(accept: (socket: WebSocket) => void): ExpectedSocket {
    const key = randomUUID();
    this.#expectedSockets.set(key, accept);
    return { address: toSocketAddress(key), forget: () => this.#expectedSockets.delete(key) };
  }

  toKnownAddress(served: string): string {
    const isServed = served === pageOrigin || served.startsWith(`${pageOrigin}/`);
    return this.source && isServed ? this.source.base + served.slice(pageOrigin.length) : served;
  }

  async #listen(): Promise<number> {
    this.#server.listen(0, "127.0.0.1").unref();
    await once(this.#server, "listening");
    return (this.#server.address() as AddressInfo).port;
  }

  async #answer(request: http.IncomingMessage, response: http.ServerResponse): Promise<void> {
    if (request.url === new URL(startPage).pathname) {
      response.writeHead(200, { connection: "close", "content-type": "text/html; charset=utf-8" });
      response.end(this.firstPage);
      return;
    }
    if (!this.#isFromOwnBrowser(request)) {
      request.socket.destroy();
      return;
    }
    // The token is for nobody further on.
    delete request.headers.cookie;
    try {
      const schemeAddress = fromServedSchemePath(request.url ?? "");
      if (schemeAddress) await answerSchemeRequest(schemeAddress, request, response);
      else if (request.url === "/favicon.ico" && this.iconFile)
        await sendFile(this.iconFile, response);
      else await this.source?.answer(request, response);
    } catch {
      response.destroy();
    }
  }

  #isFromOwnBrowser({ headers, socket }: http.IncomingMessage): boolean {
    const { cookie = "", host, origin = pageOrigin } = headers;
    const token = `${this.cookie.name}=${this.cookie.value}`;
    const isOwn = host === pageHost && origin === pageOrigin && cookie.split("; ").includes(token);
    if (isOwn) this.#strangers.trust(socket);
    return isOwn;
  }
}

export const pageServer = new PageServer();
