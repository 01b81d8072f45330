/*
 * Holds one lobby's state: its two places, the chosen game, who is ready for it and the launch
 * under way. A player first joins a place, then enters it with a socket; from then on `handle`
 * applies the player's messages, and changes go out to all connected players as a whole new view
 * with a higher sequence number. Regular calls of `checkLines` end silent lines, give up abandoned
 * places and close an unused lobby. A lobby also closes when its host leaves.
 */
import { randomUUID } from "node:crypto";
import {
  desktopLobbyCapabilities,
  lobbyLeavingReasons,
  type NetplayLobbyServerMessage,
} from "@retrovane/netplay-sdk";
import type {
  LobbyGameCandidate,
  NetplayLobby,
  NetplayLobbyGameReadiness,
  NetplayLobbyPendingLaunch,
  NetplayLobbySelectedGame,
  NetplayPublicLobbySummary,
  NetplayVoiceGrant,
  NetplayVoiceMode,
} from "@retrovane/shared/netplay";
import type { VoiceServer } from "../voice/voice-server.ts";
import { type FileRelay, largestTransferBytes } from "./file-relay.ts";
import type { LobbyClientMessage } from "./lobby-messages.ts";
import { LobbyPlace, type LobbyPlayer } from "./lobby-place.ts";
import type { PlayerSocket } from "./player-socket.ts";
import type { RelaySwitches } from "./relay-switches.ts";

/** Three pings. */
const longestSilenceMs = 60_000;

export interface LobbyOptions {
  initialGame: LobbyGameCandidate | null;
  isPublic: boolean;
  /** How microphones open in its voice room, if it wants one. */
  voiceMode: NetplayVoiceMode | null;
}

/** Where players meet, talk and choose what to play, before, between and after their rooms. */
export class Lobby {
  readonly lobbyId = randomUUID();
  /**
   * Each place's index is its position here, and the host's comes first, so whoever joins an empty
   * lobby becomes the host.
   */
  readonly places = [new LobbyPlace(0, "host"), new LobbyPlace(1, "guest")];
  /**
   * Wall-clock time, for display. Silences are measured with `performance.now()`, which a change
   * of the computer's clock doesn't disturb.
   */
  readonly #createdAtMs = Date.now();
  /**
   * Must rise before a numbered message is built. Chat, pongs, errors and file grants carry no
   * number.
   */
  #eventSeq = 1;
  #selectedGame: NetplayLobbySelectedGame | null = null;
  #readiness: NetplayLobbyGameReadiness[] = [];
  #pendingLaunch: NetplayLobbyPendingLaunch | null = null;
  #lastActivityAt = performance.now();

  constructor(
    readonly inviteCode: string,
    private readonly options: LobbyOptions,
    private readonly fileRelay: FileRelay,
    private readonly voice: VoiceServer,
    private readonly switches: RelaySwitches,
    private readonly onChange: () => void,
  ) {
    if (options.initialGame) this.#select(options.initialGame);
  }

  get isEmpty(): boolean {
    // A player whose line is broken still has a place and still counts.
    return this.places.every(({ player }) => player === null);
  }

  get isPublic(): boolean {
    return this.options.isPublic && !this.isEmpty;
  }

  get view(): NetplayLobby {
    return {
      capabilities: desktopLobbyCapabilities(),
      eventSeq: this.#eventSeq,
      gameReadiness: this.#readiness,
      inviteCode: this.inviteCode,
      lobbyEpoch: 1,
      lobbyId: this.lobbyId,
      pendingLaunch: this.#pendingLaunch,
      players: this.places.map(({ view }) => view),
      selectedGame: this.#selectedGame,
      status: this.#status,
      voice: this.options.voiceMode && { status: "available", statusDetail: null },
    };
  }

  get summary(): NetplayPublicLobbySummary {
    const playerCount = this.places.filter(({ player }) => player !== null).length;
    const { game } = this.#selectedGame ?? {};
    return {
      createdAtMs: this.#createdAtMs,
      hostedBy: this.places[0]?.player?.displayName ?? "Player 1",
      inviteCode: this.inviteCode,
      lobbyId: this.lobbyId,
      maxPlayers: this.places.length,
      openSlots: this.places.length - playerCount,
      playerCount,
      selectedGame: game ? { systemId: game.systemId, title: game.title } : null,
      status: this.#status,
    };
  }

  get #status(): string {
    return this.#selectedGame ? "gameSelected" : "waitingForGame";
  }

  /** The player's own place, or a free one. */
  join(player: LobbyPlayer): LobbyPlace | undefined {
    // The own place is looked for first, so a player can return even to a full lobby and never
    // takes up two places.
    const place =
      this.places.find((it) => it.player?.installationId === player.installationId) ??
      this.places.find((it) => it.player === null);
    place?.keepFor(player);
    if (place) this.#announce();
    return place;
  }

  enter(place: LobbyPlace, socket: PlayerSocket): void {
    // When the old socket reports its end, the place already holds the new one, so `socketClosed`
    // ignores it.
    place.socket?.close("replaced");
    place.socket = socket;
    place.lastSeenAt = performance.now();
    // The one who enters is left out, as `lobbyJoined` below brings the same state under the same
    // number: if the others get 3, so does it.
    this.#announce(place);
    const { index, resumeToken } = place;
    this.#send(place, {
      ...this.#event,
      resumeToken,
      type: "lobbyJoined",
      voice: this.#grantVoice(place),
      yourPlayerIndex: index,
    });
  }

  socketClosed(place: LobbyPlace, socket: PlayerSocket, reason: string): void {
    if (place.socket !== socket) return;
    place.socket = null;
    // The time for which the place is kept starts at the break, not at the last message.
    place.lastSeenAt = performance.now();
    if (lobbyLeavingReasons.some((it) => it === reason)) this.#leave(place);
    else this.#announce();
  }

  checkLines(now: number): void {
    for (const place of this.places) {
      const silentMs = now - place.lastSeenAt;
      // Last heard at 10,000 ms, a player is cut off at the first check after 70,000 ms. That
      // closing then reaches `socketClosed`, which decides about the place.
      if (place.socket && silentMs > longestSilenceMs) place.socket.cut();
      else if (place.player && !place.socket && silentMs > this.switches.placeKeptMs) {
        this.#leave(place);
      }
    }
    // A working line doesn't keep a lobby open: pings prove the line but don't count as activity.
    if (now - this.#lastActivityAt > this.switches.lobbyUnusedMs) this.#close("inactive");
  }

  /** What comes late, twice or out of turn is dropped. */
  handle(place: LobbyPlace, message: LobbyClientMessage): void {
    if (message.type === "ping") {
      this.#send(place, { type: "pong" });
      return;
    }
    // Counts for messages that are dropped below, too. `reportActivity` has no effect but this
    // one.
    this.#lastActivityAt = performance.now();
    if (message.type === "leave") this.#leave(place);
    else if (message.type === "chat") this.#passOn(place, message.body);
    else if (message.type === "refreshVoiceToken") this.#refreshVoice(place);
    else if (message.type === "selectGame") {
      // A game chosen during a launch would get a new proposal id, and messages about the launch
      // under way would no longer match it.
      if (place.role !== "host" || this.#pendingLaunch) return;
      this.#select(message.game);
      this.#announce();
    } else if ("proposalId" in message && message.proposalId === this.#selectedGame?.proposalId) {
      // Reached only with the id of the current choice, so what was said about an earlier game
      // can't affect this one.
      this.#handleProposal(place, message, this.#selectedGame);
    }
  }

  #handleProposal(
    { index, role }: LobbyPlace,
    message: Extract<LobbyClientMessage, { proposalId: string }>,
    { game, proposalId }: NetplayLobbySelectedGame,
  ): void {
    const isHost = role === "host";
    const launch = this.#pendingLaunch;
    switch (message.type) {
      case "setGameReadiness": {
        const { detail, status } = message;
        const own = { detail, playerIndex: index, proposalId, status, updatedAtMs: Date.now() };
        // Replaces the player's earlier answer, so there is at most one per player.
        this.#readiness = [...this.#readiness.filter((it) => it.playerIndex !== index), own];
        break;
      }
      case "launchGame":
        // A second launch would discard the first along with its room code.
        if (!isHost || launch) return;
        this.#pendingLaunch = {
          proposalId,
          requestedAtMs: Date.now(),
          roomInviteCode: null,
          status: "preparing",
        };
        break;
      case "publishGameRoom":
        // A room can be published once per launch: afterwards the status is `ready`, and a
        // repeated message is dropped.
        if (!isHost || launch?.status !== "preparing") return;
        this.#pendingLaunch = {
          ...launch,
          roomInviteCode: message.roomInviteCode,
          status: "ready",
        };
        break;
      case "returnToLobby":
        // While the room is being prepared only the host may call it off; once it is ready, either
        // player may end it.
        if (!launch || (launch.status === "preparing" && !isHost)) return;
        this.#pendingLaunch = null;
        break;
      case "requestRomTransfer":
        if (isHost) this.#lend(game, proposalId, message.receiverPlayerIndex);
        // Lending changes nothing in the view, so nothing is announced.
        return;
    }
    this.#announce();
  }

  #select(game: LobbyGameCandidate): void {
    // Choosing the same game again also gives a new id, and players have to say anew whether they
    // are ready.
    this.#selectedGame = { game, proposalId: randomUUID() };
    this.#readiness = [];
  }

  #passOn({ index }: LobbyPlace, body: string): void {
    const message = { body, messageId: randomUUID(), playerIndex: index, sentAtMs: Date.now() };
    // Goes to the sender as well. Nothing is kept, so who enters later doesn't see it.
    for (const place of this.places) this.#send(place, { message, type: "chatMessage" });
  }

  #lend(game: LobbyGameCandidate, proposalId: string, receiverPlayerIndex: number): void {
    const [host] = this.places;
    const receiver = this.places[receiverPlayerIndex];
    const { contentSha256: sha256, romSizeBytes: sizeBytes } = game;
    // Only the host lends. An index without a place yields `undefined` and ends here, as does
    // lending to oneself.
    if (!host?.player || !receiver?.player || receiver === host) return;
    if (!sha256 || !sizeBytes) {
      const message = "This game can't be lent.";
      this.#send(host, { code: "lobbyRomRelayUnavailable", message, type: "error" });
      return;
    }
    // A game of exactly the limit still passes.
    if (sizeBytes > largestTransferBytes) {
      const message = "This game is too large to be lent.";
      this.#send(host, { code: "lobbyRomRelayTooLarge", message, type: "error" });
      return;
    }
    const hostOrigin = host.player.origin;
    // Read now, because the receiver may have left by the time the upload is complete.
    const receiverOrigin = receiver.player.origin;
    const transfer = this.fileRelay.create({
      // Uses `transfer`, which is assigned only when `create` returns, so this must not be called
      // before then.
      onReady: () => {
        const grant = { ...transfer.grant("download", receiverOrigin), proposalId };
        this.#send(receiver, { grant, type: "romTransferDownloadReady" });
      },
      sha256: sha256.toLowerCase(),
      sizeBytes,
    });
    const grant = { ...transfer.grant("upload", hostOrigin), proposalId };
    this.#send(host, { grant, type: "romTransferUploadGranted" });
  }

  #grantVoice({ index, player }: LobbyPlace): NetplayVoiceGrant | null {
    const { voiceMode: mode } = this.options;
    if (!mode || !player) return null;
    // Counts from one: the host is `p1`, the guest `p2`. Both share one room name.
    const identity = `lobby-${this.lobbyId}-p${index + 1}`;
    const { origin } = player;
    return this.voice.grant({ identity, mode, origin, roomName: `lobby-${this.lobbyId}` });
  }

  #refreshVoice(place: LobbyPlace): void {
    const voice = this.#grantVoice(place);
    if (!voice) return;
    // The number rises although only one player gets this message, so the other sees a gap before
    // the next one.
    this.#eventSeq += 1;
    const { eventSeq, lobbyEpoch } = this.#event;
    this.#send(place, { eventSeq, lobbyEpoch, type: "voiceTokenRefreshed", voice });
  }

  #leave(place: LobbyPlace): void {
    // Comes first, so that the one who leaves isn't sent the messages that follow.
    place.leave();
    this.#readiness = this.#readiness.filter(({ playerIndex }) => playerIndex !== place.index);
    if (place.role === "host") this.#close("hostLeft");
    else this.#announce();
  }

  #close(reason: string): void {
    this.#eventSeq += 1;
    // Taken while the players still have their places, so the last view shows them. `#status`
    // knows only of the game, hence the override.
    const lobby = { ...this.view, status: "closed" };
    const message = { ...this.#event, lobby, reason, type: "lobbyClosed" } as const;
    for (const place of this.places) {
      // Must precede `leave`, which forgets the socket.
      this.#send(place, message);
      place.leave();
    }
    // By now the lobby is empty and thus no longer public, so viewers get a list without it.
    this.onChange();
  }

  #announce(except?: LobbyPlace): void {
    this.#eventSeq += 1;
    const message = { ...this.#event, type: "lobbyStateChanged" } as const;
    for (const place of this.places) if (place !== except) this.#send(place, message);
    this.onChange();
  }

  get #event() {
    const lobby = this.view;
    return { eventSeq: lobby.eventSeq, lobby, lobbyEpoch: lobby.lobbyEpoch };
  }

  #send({ index, socket }: LobbyPlace, message: NetplayLobbyServerMessage): void {
    // Without a socket the message is lost, which does no harm to the state: a returning player
    // gets all of it with `lobbyJoined`.
    socket?.send(JSON.stringify(message), this.switches.holdBack(message.type, index));
  }
}
