/*
 * Keeps a socket to the relay's list of public lobbies open and hands on each list it receives.
 * `connect` starts it, and after a failed opening or a lost line a timer opens the next socket,
 * with growing delays, until `close`. As opening takes time, each attempt remembers the
 * `generation` it began with and gives way if that has moved on.
 */
import { decodePublicLobbyDirectoryServerMessage } from "@retrovane/netplay-sdk";
import type { NetplayPublicLobbySummary } from "@retrovane/shared/netplay";
import type { ServiceSocket } from "../backend/service-socket.ts";
import { openRelaySocket } from "../netplay/open-relay-socket.ts";
import type { DesktopRequestSigner } from "../security/request-signer.ts";

/**
 * Indexed by the attempts so far: 1, 3 and 5 seconds, then `longestReconnectDelayMs` for each
 * further one.
 */
const reconnectDelaysMs = [1_000, 3_000, 5_000];
const longestReconnectDelayMs = 10_000;

interface DirectoryCallbacks {
  onError(error: Error): void;
  onSnapshot(lobbies: NetplayPublicLobbySummary[]): void;
}

/** Hears of every change of the public list, until it is closed. */
export class DesktopNetplayPublicLobbyDirectoryConnection {
  /** Null while nobody looks at the list. */
  private relayBaseUrl: string | null = null;
  /** Raised whenever a socket that is still opening is no longer wanted. */
  private generation = 0;
  private socket?: ServiceSocket;
  private reconnectAttempt = 0;
  private reconnectTimer?: NodeJS.Timeout;

  constructor(
    private readonly signer: DesktopRequestSigner,
    private readonly callbacks: DirectoryCallbacks,
  ) {}

  connect(relayBaseUrl: string): void {
    // The same address again changes nothing, even while a reconnect is pending. Another address
    // replaces the current connection.
    if (relayBaseUrl === this.relayBaseUrl) return;
    this.relayBaseUrl = relayBaseUrl;
    void this.open(relayBaseUrl);
  }

  close(reason: string): void {
    // Has to be cleared, or a later `connect` to the same relay would return at once.
    this.relayBaseUrl = null;
    this.reconnectAttempt = 0;
    this.endConnection(reason);
  }

  private async open(relayBaseUrl: string): Promise<void> {
    this.endConnection("public-lobby-directory-reconnecting");
    // Read after `endConnection`, which raises it; read earlier, this attempt would count as
    // unwanted from the start.
    const { generation } = this;
    const isWanted = () => generation === this.generation;
    try {
      const socket = await openRelaySocket({
        createRequest: (endpoint) => endpoint.publicLobbiesRequest(),
        isWanted,
        relayBaseUrl,
        signer: this.signer,
      });
      // `close` or another `connect` may have come during the wait, and neither could reach this
      // socket yet.
      if (isWanted()) this.use(socket, relayBaseUrl);
      else socket.close("stale-public-lobby-directory-connect");
    } catch (error) {
      // The failure of an attempt that was given up is neither reported nor followed by another.
      if (isWanted()) this.reconnectLater(relayBaseUrl, (error as Error).message);
    }
  }

  private use(socket: ServiceSocket, relayBaseUrl: string): void {
    this.socket = socket;
    // An opened socket is enough to start the delays afresh, before any list has arrived.
    this.reconnectAttempt = 0;
    socket.listen({
      onClose: (reason) => this.reconnectLater(relayBaseUrl, reason),
      onError: () => {}, // the close that follows says it
      onMessage: (data) => {
        // A list that can't be decoded is reported and the socket stays in use. An error thrown by
        // `onSnapshot` takes the same path.
        try {
          const text = data.toString("utf8");
          this.callbacks.onSnapshot(decodePublicLobbyDirectoryServerMessage(text).lobbies);
        } catch (error) {
          this.callbacks.onError(error as Error);
        }
      },
    });
  }

  private reconnectLater(relayBaseUrl: string, reason: string): void {
    const delayMs = reconnectDelaysMs[this.reconnectAttempt] ?? longestReconnectDelayMs;
    this.reconnectAttempt += 1;
    this.reconnectTimer = setTimeout(() => this.open(relayBaseUrl), delayMs).unref();
    this.callbacks.onError(new Error(`Public lobby directory disconnected: ${reason}`));
  }

  private endConnection(reason: string): void {
    // Makes an opening still under way stale. The timer has to go too, or it would open a socket
    // after the end.
    this.generation += 1;
    clearTimeout(this.reconnectTimer);
    this.socket?.close(reason);
    this.socket = undefined;
  }
}
