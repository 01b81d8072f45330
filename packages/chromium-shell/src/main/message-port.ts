/*
 * Joins two ends so that what is posted on one arrives at the other, encoded as bytes on the way.
 * Each end keeps what arrives until somebody takes it: start() turns it into events for the back
 * end, connect() passes it to the socket of a page. Closing one end parts both, and a socket that
 * closes counts as its end being closed.
 */
import { EventEmitter } from "node:events";
import type * as Electron from "electron";
import type { WebSocket } from "ws";
import { decodeMessage, encodeMessage } from "../protocol/cloned-message.ts";

type EncodedMessage = Uint8Array<ArrayBuffer>;

interface PortEvents {
  message: [{ data: unknown; ports: [] }];
  close: [];
}

export class MessagePortMain
  extends EventEmitter<PortEvents>
  implements Pick<Electron.MessagePortMain, "postMessage" | "start" | "close">
{
  otherEnd: MessagePortMain | null = null;
  #socket: WebSocket | null = null;
  #waiting: EncodedMessage[] = [];
  #deliver = (message: EncodedMessage): void => {
    this.#waiting.push(message);
  };

  postMessage(message: unknown): void {
    // Encoding comes first, so a value that can't be cloned throws even when the port is closed,
    // and later changes to the value don't reach the receiver.
    const encoded = encodeMessage(message);
    if (this.otherEnd) this.otherEnd.#deliver(encoded);
  }

  start(): void {
    this.#deliverTo((message) => {
      // An error in decoding or in a listener is logged here, so the messages behind it are still
      // delivered.
      try {
        this.emit("message", { data: decodeMessage(message), ports: [] });
      } catch (error) {
        console.warn("A message on a port could not be taken.", error);
      }
    });
  }

  /** Only the other end hears of it. */
  close(): void {
    // Both links are cut before the sockets close. Their close events call this method again,
    // which then returns at once, so the other end hears of it only once.
    const { otherEnd } = this;
    if (!otherEnd) return;
    this.otherEnd = null;
    otherEnd.otherEnd = null;
    this.#socket?.close();
    otherEnd.#socket?.close();
    otherEnd.emit("close");
  }

  /** Makes this the end of the page that has the socket. */
  connect(socket: WebSocket): void {
    this.#socket = socket;
    socket.binaryType = "arraybuffer";
    socket.on("message", (message: ArrayBuffer) => {
      if (this.otherEnd) this.otherEnd.#deliver(new Uint8Array(message));
    });
    socket.on("close", () => this.close());
    this.#deliverTo((message) => socket.send(message));
    // The other end was closed in the meantime.
    if (!this.otherEnd) socket.close();
  }

  /** Bytes that the page hasn't taken yet. A sender of frames leaves some out when they pile up. */
  get bufferedAmount(): number {
    // What this end has posted lies with the other end: in its queue until it is connected, then
    // in its socket's buffer.
    const { otherEnd } = this;
    if (!otherEnd) return 0;
    const waiting = otherEnd.#waiting.reduce((sum, message) => sum + message.length, 0);
    return waiting + (otherEnd.#socket?.bufferedAmount ?? 0);
  }

  #deliverTo(receive: (message: EncodedMessage) => void): void {
    // The new receiver is in place before the queue is emptied, so nothing that arrives meanwhile
    // is left behind in it.
    this.#deliver = receive;
    for (const message of this.#waiting.splice(0)) receive(message);
  }
}

export class MessageChannelMain {
  readonly port1 = new MessagePortMain();
  readonly port2 = new MessagePortMain();

  constructor() {
    this.port1.otherEnd = this.port2;
    this.port2.otherEnd = this.port1;
  }
}
