import type { WebSocket } from "ws";
import { RoundTrips } from "./input-delay.ts";

type Content = string | Uint8Array;

/** One open socket of a player. */
export class PlayerSocket {
  readonly roundTrips = new RoundTrips();
  /** Pieces of a state; each leaves once the one before it has, and all else goes between them. */
  #pieces: { holdBackMs: number; text: string }[] = [];
  #isSendingPiece = false;
  readonly #heldBack: { content: Content; dueAt: number; whenSent?: () => void }[] = [];

  constructor(private readonly socket: WebSocket) {
    socket.on("pong", (sentAt) => this.roundTrips.add(performance.now() - Number(sentAt)));
  }

  send(content: Content, holdBackMs = 0, whenSent?: () => void): void {
    if (holdBackMs === 0 && this.#heldBack.length === 0) {
      this.socket.send(content, whenSent);
      return;
    }
    this.#heldBack.push({ content, dueAt: performance.now() + holdBackMs, whenSent });
    if (this.#heldBack.length === 1) this.#sendHeldBack();
  }

  sendPiece(text: string, holdBackMs: number): void {
    this.#pieces.push({ holdBackMs, text });
    if (!this.#isSendingPiece) this.#sendNextPiece();
  }

  dropPieces(): void {
    this.#pieces = [];
  }

  /** Ends this player's game, or fails what waits in the lobby. */
  refuse(message: string): void {
    this.send(JSON.stringify({ code: "refused", message, type: "error" }));
  }

  measure(): void {
    this.socket.ping(String(performance.now()));
  }

  close(reason: string): void {
    this.socket.close(1000, reason);
  }

  /** Without a word, as a line breaks. */
  cut(): void {
    this.socket.terminate();
  }

  #sendNextPiece(): void {
    const piece = this.#pieces.shift();
    this.#isSendingPiece = piece !== undefined;
    if (piece) this.send(piece.text, piece.holdBackMs, () => this.#sendNextPiece());
  }

  #sendHeldBack(): void {
    const first = this.#heldBack[0];
    if (!first) return;
    setTimeout(() => {
      this.#heldBack.shift();
      this.socket.send(first.content, first.whenSent);
      this.#sendHeldBack();
    }, first.dueAt - performance.now());
  }
}
