/*
 * Offers lobbies over HTTP and WebSockets. Creating or joining one by HTTP yields a place and its
 * resume token; the player then opens a socket with invite code and token, and from there on its
 * messages are read, checked and handed to the lobby. Those who watch the public list get it whole
 * when they connect and again whenever a public lobby changes.
 */
import { netplayProtocolVersion } from "@retrovane/netplay-sdk";
import * as v from "valibot";
import type { WebSocket } from "ws";
import { type ReceivedRequest, Refusal } from "../frame/received-request.ts";
import type { LocalService } from "../frame/service.ts";
import type { Installations } from "../installations/installations.ts";
import type { VoiceServer } from "../voice/voice-server.ts";
import type { FileRelay } from "./file-relay.ts";
import { InvitedGroups } from "./invited-groups.ts";
import { Lobby, type LobbyOptions } from "./lobby.ts";
import { lobbyCapabilities, lobbyClientMessage, lobbyGame } from "./lobby-messages.ts";
import type { LobbyPlace } from "./lobby-place.ts";
import { findByToken } from "./place.ts";
import { PlayerSocket } from "./player-socket.ts";
import { readMessage } from "./read-message.ts";
import type { RelaySwitches } from "./relay-switches.ts";

/**
 * Shared by creating and joining, so both demand the same protocol version.
 */
const newPlayer = {
  capabilities: lobbyCapabilities,
  displayName: v.nullish(v.string(), null),
  protocolVersion: v.literal(netplayProtocolVersion),
};
const joining = v.object(newPlayer);
/**
 * Without a word on visibility a lobby is private, and without one on voice it has none.
 */
const newLobby = v.object({
  ...newPlayer,
  initialGame: v.nullish(lobbyGame, null),
  visibility: v.optional(v.picklist(["public", "private"]), "private"),
  voice: v.nullish(
    v.object({
      enabled: v.boolean(),
      mode: v.picklist(["voiceActivation", "pushToTalk", "mutedOnJoin"]),
    }),
    null,
  ),
});

export class Lobbies implements LocalService {
  readonly #lobbies = new InvitedGroups<Lobby>();
  /** Of those who look at the public list. */
  readonly #viewers = new Set<WebSocket>();

  /**
   * Each handler identifies the installation before it does anything else.
   */
  readonly routes = {
    "GET /v1/lobbies/:code/status": (request: ReceivedRequest) => {
      this.installations.identify(request);
      return { lobby: this.#find(request).view };
    },
    "GET /v1/lobbies/public": (request: ReceivedRequest) => {
      this.installations.identify(request);
      return { lobbies: this.#publicList };
    },
    "POST /v1/lobbies": (request: ReceivedRequest) => {
      const installationId = this.installations.identify(request);
      const { initialGame, visibility, voice, ...player } = request.read(newLobby);
      // Voice that is switched off counts the same as none asked for.
      const voiceMode = voice?.enabled ? voice.mode : null;
      const lobby = this.#create({ initialGame, isPublic: visibility === "public", voiceMode });
      // The creator joins in the same step and so gets the first place, the host's. A lobby left
      // without players would be removed at the next regular check.
      return this.#join(lobby, { ...player, installationId, origin: request.origin });
    },
    "POST /v1/lobbies/:code/join": (request: ReceivedRequest) => {
      const installationId = this.installations.identify(request);
      const player = request.read(joining);
      return this.#join(this.#find(request), { ...player, installationId, origin: request.origin });
    },
  };

  readonly sockets = {
    "/v1/lobbies/public/ws": (request: ReceivedRequest) => {
      this.installations.identify(request);
      return (socket: WebSocket) => {
        this.#viewers.add(socket);
        socket.on("close", () => this.#viewers.delete(socket));
        socket.send(this.#directoryMessage);
      };
    },
    "/v1/lobbies/ws": (request: ReceivedRequest) => {
      this.installations.identify(request);
      return (socket: WebSocket) => this.#open(socket, request.query);
    },
  };

  constructor(
    private readonly installations: Installations,
    private readonly fileRelay: FileRelay,
    private readonly voice: VoiceServer,
    private readonly switches: RelaySwitches,
  ) {}

  get #publicList() {
    // A lobby whose players have all left isn't public any more, so it vanishes from here before
    // it is removed from `#lobbies`.
    return this.#lobbies.all.filter(({ isPublic }) => isPublic).map(({ summary }) => summary);
  }

  get #directoryMessage(): string {
    return JSON.stringify({ lobbies: this.#publicList, type: "snapshot" });
  }

  #find({ parameters }: ReceivedRequest): Lobby {
    const lobby = this.#lobbies.find(parameters.code ?? "");
    // An emptied lobby can still be stored until the next check; joining it would revive what its
    // players were told is closed.
    if (!lobby || lobby.isEmpty) throw new Refusal(404, "There is no lobby with this code.");
    return lobby;
  }

  #create(options: LobbyOptions): Lobby {
    // Runs after each announcement and after closing. The lobby's constructor doesn't call it, so
    // the lobby is already stored when viewers first hear of it.
    const tellViewers = () => {
      if (!options.isPublic) return;
      for (const viewer of this.#viewers) viewer.send(this.#directoryMessage);
    };
    return this.#lobbies.add(
      (code) => new Lobby(code, options, this.fileRelay, this.voice, this.switches, tellViewers),
    );
  }

  #join(lobby: Lobby, player: Parameters<Lobby["join"]>[0]) {
    const place = lobby.join(player);
    if (!place) throw new Refusal(400, "This lobby is full.");
    // The view is taken after joining and so includes the new player, who counts as reconnecting
    // until the socket is there.
    return { lobby: lobby.view, playerIndex: place.index, resumeToken: place.resumeToken };
  }

  #open(socket: WebSocket, query: URLSearchParams): void {
    const player = new PlayerSocket(socket);
    // Not `#find`, which throws: the socket is already open, so a stale ticket is answered with a
    // message instead.
    const lobby = this.#lobbies.find(query.get("inviteCode") ?? "");
    const place = lobby && findByToken(lobby.places, query.get("resumeToken"));
    if (!lobby || !place) {
      // Above the ticket's epoch, so that the player believes it.
      const lobbyEpoch = Number(query.get("lobbyEpoch")) + 1;
      const closed = {
        eventSeq: 1,
        lobby: lobby?.view ?? null,
        lobbyEpoch,
        reason: "placeGivenUp",
      };
      player.send(JSON.stringify({ ...closed, type: "lobbyClosed" }));
      return;
    }
    this.#serve(socket, player, lobby, place);
  }

  #serve(socket: WebSocket, player: PlayerSocket, lobby: Lobby, place: LobbyPlace): void {
    socket.on("message", (data) => {
      // A player who connects again replaces the older socket, and whatever still arrives on that
      // one must not count.
      if (place.socket !== player) return;
      // Even an unreadable message proves that the line works.
      place.lastSeenAt = performance.now();
      const message = readMessage(lobbyClientMessage, data);
      if (message) lobby.handle(place, message);
      else player.refuse("The relay doesn't understand this version of Retrovane.");
    });
    // The closing reason decides whether the player has left or may come back.
    socket.on("close", (_code, reason) => lobby.socketClosed(place, player, String(reason)));
    // Comes last, so that the listeners are in place before the player is told of having entered.
    lobby.enter(place, player);
  }
}
