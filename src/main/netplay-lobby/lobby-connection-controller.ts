/*
 * Holds one lobby socket at a time and makes a new one when it is lost. A closed socket or a
 * failed reconnect sets a timer, which leads back into connect with the ticket valid at that time.
 * The connection field tells which attempt still counts: whoever awaited an older one compares and
 * gives up. Closing clears both field and timer, which ends the cycle.
 */
import type {
  NetplayLobbyClientMessage,
  NetplayLobbyReconnectTicket,
} from "@retrovane/netplay-sdk";
import type { DesktopRequestSigner } from "../security/request-signer.ts";
import {
  type DesktopNetplayLobbyConnectOptions,
  DesktopNetplayLobbyWebSocketConnection,
  type LobbySocketCallbacks,
} from "./lobby-socket-connection.ts";

/**
 * Indexed by the attempts since the last success: 750, 1,500 and 3,000 ms, then 5,000 ms for each
 * further one.
 */
const reconnectDelaysMs = [750, 1_500, 3_000];
const longestReconnectDelayMs = 5_000;

export interface DesktopNetplayLobbyConnectionCallbacks
  extends Pick<LobbySocketCallbacks, "onError" | "onMessage"> {
  getReconnectTicket(): NetplayLobbyReconnectTicket | null;
  onConnected(): void;
  onDisconnected(reason: string): void;
}

/** Keeps the player in the lobby: a lost connection is made anew until it holds or is closed. */
export class DesktopNetplayLobbyConnectionController {
  /** An attempt counts as long as its connection is this one. */
  private connection?: DesktopNetplayLobbyWebSocketConnection;
  private reconnectAttempt = 0;
  private reconnectTimer?: NodeJS.Timeout;

  constructor(
    private readonly signer: DesktopRequestSigner,
    private readonly callbacks: DesktopNetplayLobbyConnectionCallbacks,
  ) {}

  async connect(options: DesktopNetplayLobbyConnectOptions): Promise<void> {
    this.endConnection("lobby-socket-replaced");
    const { onError, onMessage } = this.callbacks;
    const connection = new DesktopNetplayLobbyWebSocketConnection(this.signer, {
      onClose: (reason) => {
        this.callbacks.onDisconnected(reason);
        this.reconnectLater(options, reason);
      },
      onError,
      onMessage,
    });
    this.connection = connection;
    await connection.connect(options);
    // A close or a newer connect may have come during the await; reporting success now would
    // revive a lobby that was left.
    if (connection !== this.connection) throw new Error("Lobby closed.");
    this.reconnectAttempt = 0;
    this.callbacks.onConnected();
  }

  send(message: NetplayLobbyClientMessage): void {
    // The field is set from the start of an attempt, so a socket that isn't open yet passes this
    // check and is left to the connection itself.
    if (!this.connection) throw new Error("Lobby is not connected.");
    this.connection.send(message);
  }

  close(reason: string): void {
    this.endConnection(reason);
    this.reconnectAttempt = 0;
  }

  private endConnection(reason: string): void {
    clearTimeout(this.reconnectTimer);
    const { connection } = this;
    this.connection = undefined;
    connection?.close(reason);
  }

  private reconnectLater(options: DesktopNetplayLobbyConnectOptions, reason: string): void {
    // Asked for at each loss, since the ticket in options dates from an earlier attempt. Null ends
    // the retries with an error.
    const reconnectTicket = this.callbacks.getReconnectTicket();
    if (!reconnectTicket) {
      this.callbacks.onError(new Error(`Lobby disconnected: ${reason}`));
      return;
    }
    const delayMs = reconnectDelaysMs[this.reconnectAttempt] ?? longestReconnectDelayMs;
    this.reconnectAttempt += 1;
    this.reconnectTimer = setTimeout(
      () => this.reconnect({ ...options, reconnectTicket }),
      delayMs,
    ).unref();
  }

  private async reconnect(options: DesktopNetplayLobbyConnectOptions): Promise<void> {
    const attempt = this.connect(options);
    // connect runs up to its first await at once, so the field already holds this attempt's own
    // connection. Read after the await, it might be a later one.
    const { connection } = this;
    try {
      await attempt;
    } catch (error) {
      // An attempt that was replaced or closed must neither report its failure nor start another.
      if (connection !== this.connection) return;
      connection?.close("lobby-socket-replaced");
      this.callbacks.onError(error as Error);
      this.reconnectLater(options, (error as Error).message);
    }
  }
}
