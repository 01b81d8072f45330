import { decodeMessage, encodeMessage } from "../protocol/cloned-message.ts";

/** A socket to the back end. What is sent before it is open waits. */
export class MessageSocket {
  readonly #socket: WebSocket;
  #waiting: Uint8Array<ArrayBuffer>[] = [];

  constructor(
    address: string,
    onMessage: (message: unknown, buffer: ArrayBuffer) => void,
    onClose: () => void,
  ) {
    this.#socket = new WebSocket(address);
    this.#socket.binaryType = "arraybuffer";
    this.#socket.onopen = () => {
      for (const message of this.#waiting) this.#socket.send(message);
      this.#waiting = [];
    };
    this.#socket.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => {
      onMessage(decodeMessage(new Uint8Array(data)), data);
    };
    this.#socket.onclose = onClose;
  }

  get isClosed(): boolean {
    return this.#socket.readyState >= WebSocket.CLOSING;
  }

  send(value: unknown): void {
    const message = encodeMessage(value);
    if (this.#socket.readyState === WebSocket.CONNECTING) this.#waiting.push(message);
    else this.#socket.send(message);
  }

  /** The other side learns of it only once they are connected. */
  close(): void {
    if (this.#socket.readyState === WebSocket.CONNECTING) {
      this.#socket.addEventListener("open", () => this.#socket.close());
    } else {
      this.#socket.close();
    }
  }
}
