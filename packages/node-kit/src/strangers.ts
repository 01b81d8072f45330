import type { Socket } from "node:net";

const longestStayMs = 10_000;
const mostStrangers = 20;

/**
 * Connections to a loopback port that haven't shown its token. Every user of the computer can open
 * them, so they go after a while, and the oldest one when there are too many.
 */
export class Strangers {
  readonly #sockets = new Set<Socket>();

  add(newest: Socket): void {
    this.#sockets.add(newest);
    const giveUp = setTimeout(() => this.#dismiss(newest), longestStayMs).unref();
    newest.once("close", () => {
      clearTimeout(giveUp);
      this.#sockets.delete(newest);
    });
    const [oldest] = this.#sockets;
    if (oldest && this.#sockets.size > mostStrangers) this.#dismiss(oldest);
  }

  /** It has shown the token. */
  trust(socket: Socket): void {
    this.#sockets.delete(socket);
  }

  #dismiss(socket: Socket): void {
    if (this.#sockets.delete(socket)) socket.destroy();
  }
}
