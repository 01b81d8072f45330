/*
 * Joins a lobby through a signed WebSocket request and records what it hears. enter opens the
 * socket and waits for the first message; each message is kept in heard and applied to the state
 * machine. say and close act on the socket that enter left behind, and do nothing before it.
 */
import { once } from "node:events";
import {
  decodeLobbyServerMessage,
  encodeLobbyClientMessage,
  LobbyStateMachine,
  type NetplayLobbyClientMessage,
  type NetplayLobbyPlace,
  type NetplayLobbyServerMessage,
  NetplayWebSocketEndpoint,
} from "@retrovane/netplay-sdk";
import { WebSocket } from "ws";
import type { SignedInstallation } from "./signed-installation.ts";

/** Follows a lobby, and says there what a test wants it to say. */
export class ScriptedLobbyPlayer {
  readonly machine = new LobbyStateMachine();
  readonly heard: NetplayLobbyServerMessage[] = [];
  #socket: WebSocket | undefined;

  constructor(
    private readonly address: string,
    private readonly installation: SignedInstallation,
  ) {}

  async enter({ lobby, playerIndex, resumeToken }: NetplayLobbyPlace): Promise<void> {
    const { inviteCode, lobbyEpoch } = lobby;
    const { headers, pathAndQuery } = await new NetplayWebSocketEndpoint(
      this.installation,
    ).lobbyJoinRequest({
      inviteCode,
      reconnectTicket: { lobbyEpoch, playerIndex, resumeToken },
    });
    // Only the first match is replaced, so http becomes ws and https becomes wss.
    const url = `${this.address.replace("http", "ws")}${pathAndQuery}`;
    const socket = new WebSocket(url, { headers });
    this.#socket = socket;
    socket.on("message", (data) => {
      const message = decodeLobbyServerMessage(String(data));
      this.heard.push(message);
      this.machine.apply(message);
    });
    // The listener above was added first and has run when this resolves, so the machine has
    // applied the first message by the time enter returns.
    await once(socket, "message");
  }

  say(message: NetplayLobbyClientMessage): void {
    this.#socket?.send(encodeLobbyClientMessage(message));
  }

  close(reason: string): void {
    this.#socket?.close(1000, reason);
  }
}
