/*
 * Gives out the list of public lobbies, either asked for once over HTTP or followed over a socket.
 * Both ways end in the same step, which drops malformed entries before the subscribers are told.
 * One connection serves all consumers: start and stop count them, and the line is closed when the
 * count comes down to zero.
 */
import type { NetplayPublicLobbySummary } from "@retrovane/shared/netplay";
import { ListenerSet } from "../listener-set.ts";
import type { DesktopNetplayHttpClient } from "../netplay/relay-http-client.ts";
import type { DesktopRequestSigner } from "../security/request-signer.ts";
import { DesktopNetplayPublicLobbyDirectoryConnection } from "./public-lobby-directory-connection.ts";
import { keepWholeSummaries } from "./read-lobby-messages.ts";

/** The lobbies that anybody may join. The list is followed only while somebody looks at it. */
export class PublicLobbyDirectory {
  private consumerCount = 0;
  private readonly listeners = new ListenerSet<NetplayPublicLobbySummary[]>();
  private readonly connection: DesktopNetplayPublicLobbyDirectoryConnection;

  constructor(
    private readonly client: DesktopNetplayHttpClient,
    signer: DesktopRequestSigner,
    /** Fails while multiplayer is turned off. */
    private readonly requireNetplaySettings: () => Promise<{ relayBaseUrl: string }>,
  ) {
    this.connection = new DesktopNetplayPublicLobbyDirectoryConnection(signer, {
      onError: ({ message }) =>
        console.warn(`[retrovane-netplay] public lobby directory error: ${message}`),
      onSnapshot: (lobbies) => this.publish(lobbies),
    });
  }

  subscribe(listener: (lobbies: NetplayPublicLobbySummary[]) => void): () => void {
    return this.listeners.add(listener);
  }

  async list(): Promise<NetplayPublicLobbySummary[]> {
    const { relayBaseUrl } = await this.requireNetplaySettings();
    const { lobbies } = await this.client.getPublicLobbies(relayBaseUrl);
    return this.publish(lobbies);
  }

  async start(): Promise<void> {
    // Counted before the settings are awaited, so that a stop in the meantime has something to
    // take back.
    this.consumerCount += 1;
    try {
      const { relayBaseUrl } = await this.requireNetplaySettings();
      // If a stop came during the wait, the count is 0 again, and connecting now would open a line
      // for nobody.
      if (this.consumerCount > 0) this.connection.connect(relayBaseUrl);
    } catch (error) {
      // A caller whose start was rejected must not call stop as well, or it takes away another
      // consumer's count. The floor matters if a stop came during the wait: the count goes 1, 0
      // and stays 0 instead of becoming -1.
      this.consumerCount = Math.max(0, this.consumerCount - 1);
      throw error;
    }
  }

  stop(): void {
    this.consumerCount = Math.max(0, this.consumerCount - 1);
    if (this.consumerCount === 0) this.connection.close("public-lobby-directory-unused");
  }

  private publish(lobbies: NetplayPublicLobbySummary[]): NetplayPublicLobbySummary[] {
    const whole = keepWholeSummaries(lobbies);
    this.listeners.notify(whole);
    return whole;
  }
}
