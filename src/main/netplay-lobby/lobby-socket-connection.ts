/*
 * Opens one socket to a lobby, waits for the relay to let the player in, and then passes messages
 * on until the line ends. The promise of `connect` and the callbacks share the reporting: before
 * the join, a failure rejects the promise, and after it, failures go to `onError` and `onClose`.
 * `isJoined` decides between the two. A connection that was closed can't be opened again, because
 * `isClosed` is never taken back.
 */
import {
  desktopLobbyCapabilities,
  encodeLobbyClientMessage,
  type NetplayLobbyClientMessage,
  type NetplayLobbyReconnectTicket,
  type NetplayLobbyServerMessage,
} from "@retrovane/netplay-sdk";
import type { ServiceSocket } from "../backend/service-socket.ts";
import { openRelaySocket } from "../netplay/open-relay-socket.ts";
import type { DesktopRequestSigner } from "../security/request-signer.ts";
import { readLobbyServerMessage } from "./read-lobby-messages.ts";

/**
 * Counted from the moment the socket is open, not from the call of `connect`.
 */
const joinTimeLimitMs = 8_000;
const heartbeatIntervalMs = 20_000;

export interface DesktopNetplayLobbyConnectOptions {
  displayName: string | null;
  inviteCode: string;
  reconnectTicket: NetplayLobbyReconnectTicket | null;
  relayBaseUrl: string;
}

export interface LobbySocketCallbacks {
  /** Only after the lobby was joined, and not when the connection was closed from here. */
  onClose(reason: string): void;
  /** For a message that nobody could make use of. */
  onError(error: Error): void;
  onMessage(message: NetplayLobbyServerMessage): void;
}

/** One socket to a lobby, from its opening to its end. */
export class DesktopNetplayLobbyWebSocketConnection {
  private socket?: ServiceSocket;
  private isClosed = false;
  private isJoined = false;
  private isLineAlive = true;
  private heartbeatTimer?: NodeJS.Timeout;
  /**
   * Does nothing until `waitForJoin` replaces it, so `close` may be called while the socket is
   * still opening.
   */
  private settleJoin: (error?: Error) => void = () => {};

  constructor(
    private readonly signer: DesktopRequestSigner,
    private readonly callbacks: LobbySocketCallbacks,
  ) {}

  /** Done once the relay has let the player in and `onMessage` has heard of it. */
  async connect(options: DesktopNetplayLobbyConnectOptions): Promise<void> {
    // The relay's address only serves to open the socket; the rest goes into the join request.
    const { relayBaseUrl, ...query } = options;
    const socket = await openRelaySocket({
      createRequest: (endpoint) =>
        endpoint.lobbyJoinRequest({ ...query, capabilities: desktopLobbyCapabilities() }),
      isWanted: () => !this.isClosed,
      relayBaseUrl,
      signer: this.signer,
    });
    // `close` may have run during the wait, when there was no `socket` yet for it to close. The
    // late socket is therefore closed here.
    if (this.isClosed) {
      socket.close("stale-lobby-connect");
      throw new Error("Lobby socket connection was superseded.");
    }
    this.socket = socket;
    // Has to precede `listen`, so that a message or a close that arrives at once finds the promise
    // it must settle.
    const joined = this.waitForJoin();
    this.heartbeatTimer = setInterval(() => this.beat(), heartbeatIntervalMs).unref();
    socket.listen({
      onClose: (reason) => this.end(reason),
      onError: () => {}, // the close that follows says it
      onMessage: (data) => this.receive(data),
    });
    return joined;
  }

  send(message: NetplayLobbyClientMessage): void {
    if (!this.socket?.isOpen) throw new Error("Lobby socket is not connected.");
    this.socket.send(encodeLobbyClientMessage(message));
  }

  /**
   * Rejects a join that is still pending. Once joined, the rejection has no effect, as a promise
   * settles only once.
   */
  close(reason: string, code?: number): void {
    this.isClosed = true;
    clearInterval(this.heartbeatTimer);
    this.socket?.close(reason, code);
    this.settleJoin(new Error(reason));
  }

  private waitForJoin(): Promise<void> {
    return new Promise((resolve, reject) => {
      const timer = setTimeout(
        () => this.settleJoin(new Error("Lobby did not finish connecting.")),
        joinTimeLimitMs,
      ).unref();
      this.settleJoin = (error) => {
        clearTimeout(timer);
        if (error) reject(error);
        else resolve();
      };
    });
  }

  private receive(data: Buffer): void {
    this.isLineAlive = true;
    try {
      const message = readLobbyServerMessage(data.toString("utf8"));
      // The callback runs before the join is settled, so whoever awaits `connect` finds the
      // message already handled. If the callback throws on `lobbyJoined`, the join fails.
      this.callbacks.onMessage(message);
      if (message.type !== "lobbyJoined") return;
      this.isJoined = true;
      this.settleJoin();
    } catch (error) {
      this.settleJoin(error as Error);
      if (this.isJoined) this.callbacks.onError(error as Error);
    }
  }

  /**
   * Any message since the last beat counts as a sign of life, not just a pong. A silent line is
   * given up between 20 and 40 seconds after its last message, depending on where that fell
   * between two beats.
   */
  private beat(): void {
    if (!this.isLineAlive) {
      this.end("heartbeat-failed", 1001);
      return;
    }
    this.isLineAlive = false;
    if (this.socket?.isOpen) this.socket.send(encodeLobbyClientMessage({ type: "ping" }));
  }

  /** The line was lost, or the relay has closed it. */
  private end(reason: string, code?: number): void {
    this.close(reason, code);
    if (this.isJoined) this.callbacks.onClose(reason);
  }
}
