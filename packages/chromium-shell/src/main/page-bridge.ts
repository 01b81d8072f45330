/*
 * Carries calls, events and ports between the back end and a page over one socket. What the page
 * sends is decoded and passed to the given requests, and a call gets a reply or a failure under
 * its own id. What goes to the page is sent at once, kept while a page is to come, or dropped when
 * none is. Ports travel as addresses at which the page opens a socket for each.
 */
import type { WebSocket } from "ws";
import type { MessageFromPage, MessageToPage } from "../protocol/bridge-messages.ts";
import { decodeMessage, encodeMessage } from "../protocol/cloned-message.ts";
import type { MessagePortMain } from "./message-port.ts";
import { type ExpectedSocket, pageServer } from "./page-server.ts";

/**
 * A rejected invoke reaches the page as a failure, whereas an error thrown by send is only logged
 * in the back end.
 */
export interface PageRequests {
  invoke(channel: string, args: unknown[]): Promise<unknown>;
  send(channel: string, args: unknown[]): void;
}

/** The back end's end of a page's bridge. Each load of the page connects anew. */
export class PageBridge {
  readonly #requests: PageRequests;
  /**
   * It stays valid from one load to the next, so a reloaded page connects at the same address
   * until close() forgets it.
   */
  readonly #expectedSocket = pageServer.expectSocket((socket) => this.#connect(socket));
  readonly #offeredPorts = new Map<MessagePortMain, ExpectedSocket>();
  #socket: WebSocket | null = null;
  /** Holds what is sent to a page that is still loading; null when no page is to come. */
  #waiting: Uint8Array[] | null = [];

  constructor(requests: PageRequests) {
    this.#requests = requests;
  }

  get address(): string {
    return this.#expectedSocket.address;
  }

  get bufferedAmount(): number {
    const waiting = this.#waiting?.reduce((sum, message) => sum + message.length, 0) ?? 0;
    return waiting + (this.#socket?.bufferedAmount ?? 0);
  }

  /**
   * The ports are offered first because their addresses are part of the message. When no page is
   * to come, they are closed again at once, so that their other ends don't wait in vain.
   */
  send(channel: string, args: unknown[], ports: MessagePortMain[] = []): void {
    const portAddresses = ports.map((port) => this.#offer(port));
    const message = encode({ type: "event", channel, args, portAddresses });
    if (this.#socket) this.#socket.send(message);
    else if (this.#waiting) this.#waiting.push(message);
    else this.#withdrawPorts();
  }

  expectPage(): void {
    // A queue that already exists is kept, with the messages in it.
    this.#waiting ??= [];
  }

  /** Nothing is sent, and nothing kept, before a page loads again. */
  forgetPage(): void {
    this.#waiting = null;
    this.#withdrawPorts();
  }

  close(): void {
    // The address goes first, so no page can connect while the rest is taken down.
    this.#expectedSocket.forget();
    this.#socket?.close();
    this.forgetPage();
  }

  #connect(socket: WebSocket): void {
    // A reloaded page may connect before the old socket reports its close; ports the old page left
    // untaken are then withdrawn. Without an old socket the offers stay, since they belong to
    // messages still waiting for this page.
    if (this.#socket) this.#withdrawPorts();
    this.#socket = socket;
    socket.binaryType = "arraybuffer";
    socket.on("message", (data: ArrayBuffer) => {
      try {
        this.#receive(decodeMessage(new Uint8Array(data)) as MessageFromPage, socket);
      } catch (error) {
        console.warn("A message of the page could not be taken.", error);
      }
    });
    socket.on("close", () => {
      // The late close of a replaced socket must not cut off the page that came after it.
      if (this.#socket !== socket) return;
      this.#socket = null;
      this.#withdrawPorts();
    });
    // Waiting messages go out before any newer one, which keeps their order. The queue is then
    // empty rather than null, so what is sent between this page's end and the next load is kept
    // again.
    for (const message of this.#waiting ?? []) socket.send(message);
    this.#waiting = [];
  }

  /**
   * Calls aren't awaited, so a slow handler holds up no later message. Replies can therefore
   * overtake each other, and the id tells the page which call is meant.
   */
  #receive(message: MessageFromPage, socket: WebSocket): void {
    if (message.type === "send") this.#requests.send(message.channel, message.args);
    else void this.#answer(message, socket);
  }

  async #answer(
    { id, channel, args }: Extract<MessageFromPage, { type: "invoke" }>,
    socket: WebSocket,
  ): Promise<void> {
    try {
      // Encoding happens inside the try, so an answer that can't be cloned becomes a failure, too.
      // The reply goes to the socket that asked: a page loaded since then knows nothing of this
      // id.
      socket.send(encode({ type: "reply", id, value: await this.#requests.invoke(channel, args) }));
    } catch (error) {
      const message = `Error invoking remote method '${channel}': ${error}`;
      socket.send(encode({ type: "failure", id, message }));
    }
  }

  #offer(port: MessagePortMain): string {
    const expected = pageServer.expectSocket((socket) => {
      // The address serves for one connection only, and a port once taken is no longer withdrawn
      // with the untaken ones.
      expected.forget();
      this.#offeredPorts.delete(port);
      port.connect(socket);
    });
    this.#offeredPorts.set(port, expected);
    return expected.address;
  }

  /** Their page is gone without having taken them. */
  #withdrawPorts(): void {
    for (const [port, expected] of this.#offeredPorts) {
      expected.forget();
      port.close();
    }
    this.#offeredPorts.clear();
  }
}

const encode = (message: MessageToPage) => encodeMessage(message);
