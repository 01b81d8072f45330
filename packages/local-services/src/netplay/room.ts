/*
 * Seats two players and decides when they may play together. A player gets a place through
 * findPlace and enter, then opens an input line through enterInput; once both players are there,
 * the room asks for a compatibility check or, after a break, for a resync. A departure, a return
 * or a repair puts a PlaySession with the next session epoch in place of the old one, so that
 * handle can tell late messages apart. Announcements carry a view of the whole room, so the state
 * has to be changed before they are sent.
 */
import { randomUUID } from "node:crypto";
import {
  type NetplayInputBatch,
  type NetplayServerMessage,
  roomReplacingReasons,
} from "@retrovane/netplay-sdk";
import type {
  NetplayRoom,
  NetplayRoomStatus,
  NetplaySessionDescriptor,
} from "@retrovane/shared/netplay";
import type { RoomClientMessage } from "./client-messages.ts";
import type { FileRelay } from "./file-relay.ts";
import { chooseInputDelay } from "./input-delay.ts";
import { findByToken } from "./place.ts";
import { type Announcement, PlaySession, type SessionRoom } from "./play-session.ts";
import type { PlayerSocket } from "./player-socket.ts";
import type { RelaySwitches } from "./relay-switches.ts";
import { RoomPlace, type RoomPlayer } from "./room-place.ts";
import { StateTransfer } from "./state-transfer.ts";

const roomEpoch = 1;

interface RoomJoin {
  player: RoomPlayer;
  /** Null for a first join. */
  resumeToken: string | null;
  role: string;
}

/** Who plays with whom. What they play is the session's business. */
export class Room implements SessionRoom {
  readonly roomId = randomUUID();
  readonly places = [new RoomPlace(0, "host"), new RoomPlace(1, "guest")];
  /**
   * Raised once per announcement, so the first one carries 2. Direct answers such as heartbeatAck
   * repeat the current number.
   */
  #eventSeq = 1;
  #session: PlaySession;
  /** Players wait for each other: at first, or after a line broke. */
  #waitsFor: "guest" | "return" | null = "guest";
  /** What a player who was away when the room ended hears on coming back. */
  #farewell: string | null = null;

  constructor(
    readonly inviteCode: string,
    private descriptor: NetplaySessionDescriptor,
    creator: RoomPlayer,
    private readonly fileRelay: FileRelay,
    private readonly switches: RelaySwitches,
  ) {
    this.#session = this.#createSession(1, 0);
    this.places[0]?.keepFor(creator);
  }

  get isEmpty(): boolean {
    return this.places.every(({ player }) => player === null);
  }

  get view(): NetplayRoom {
    const session = this.#session;
    return {
      eventSeq: this.#eventSeq,
      frameClock: session.frameClock,
      inviteCode: this.inviteCode,
      maxPlayers: this.places.length,
      pause: session.pause,
      players: this.places.map(({ view }) => view),
      roomId: this.roomId,
      session: this.descriptor,
      status: this.#status,
      voice: null,
      ...session.epochs,
    };
  }

  /**
   * A wait hides the session's own status. After a break the room is recovering while both places
   * are still taken; a departure sets the wait back to "guest".
   */
  get #status(): NetplayRoomStatus {
    if (!this.#waitsFor) return this.#session.status;
    return this.#waitsFor === "return" && this.#isFull ? "recovering" : "waitingForGuest";
  }

  get #isFull(): boolean {
    return this.places.every(({ player }) => player !== null);
  }

  /** The place that a player may take, or why there is none. */
  findPlace({ player, resumeToken, role }: RoomJoin): RoomPlace | string {
    // A token is settled here and doesn't fall through to a first join, whatever role was asked
    // for. The farewell outranks a kept place, because a room that has ended takes nobody back.
    if (resumeToken !== null) {
      const kept = findByToken(this.places, resumeToken);
      return kept ? (this.#farewell ?? kept) : "Your place in this room has been given up.";
    }
    if (this.#farewell) return this.#farewell;
    const place = this.places.find((candidate) => candidate.role === role);
    // Only the guest place is open to newcomers. A taken place admits just the installation that
    // holds it, which lets a player in again without a token. An unknown role finds no place and
    // is told that the room is full.
    const isFree = place?.player === null && place.role === "guest";
    const isOwn = place?.player?.installationId === player.installationId;
    return place && (isFree || isOwn) ? place : "This room is full.";
  }

  enter(place: RoomPlace, player: RoomPlayer, control: PlayerSocket): void {
    place.enter(player, control);
    // Entering during play stops the game as well, since the player still has to open a new input
    // line. roomJoined is built afterwards, so it shows the room already waiting.
    this.#waitForReturn(place);
    const { inputSocketToken, resumeToken } = place;
    this.#send(place, {
      inputSocketToken,
      resumeToken,
      room: this.view,
      type: "roomJoined",
      voice: null,
      yourPlayerIndex: place.index,
      ...this.#session.epochs,
    });
  }

  enterInput(place: RoomPlace, input: PlayerSocket): void {
    // Once place.input points to the new socket, a late close of the old one no longer matches in
    // inputClosed.
    place.input?.close("replaced");
    place.input = input;
    input.measure();
    // What was sent through the one before may be lost.
    if (!this.#waitsFor) this.#waitForReturn(place);
    if (!this.places.every(({ isHere }) => isHere)) return;
    // playerReconnected still carries the stopped session's epoch. The new session and the cleared
    // wait must come before recoveryResyncRequired, whose view then shows the new epoch and
    // status.
    if (this.#waitsFor === "return") {
      this.announce({ type: "playerReconnected" });
      this.#beginSession();
      this.#waitsFor = null;
      this.announce({ type: "recoveryResyncRequired" });
    } else {
      this.#waitsFor = null;
      this.announce({ type: "compatibilityRequested" });
    }
  }

  /**
   * Heartbeats and exits count at any time. Other messages need a room that isn't waiting and the
   * current epoch: after a repair moves it from 1 to 2, a snapshot piece marked 1 is dropped.
   */
  handle(place: RoomPlace, message: RoomClientMessage): void {
    if (message.type === "heartbeat") {
      place.runtimeState = message.runtimeState;
      const eventSeq = this.#eventSeq;
      this.#send(place, { eventSeq, type: "heartbeatAck", ...this.#session.epochs });
    } else if (message.type === "playerExited") {
      this.leave(place);
    } else if (!this.#waitsFor && message.sessionEpoch === this.#session.epochs.sessionEpoch) {
      this.#session.handle(place, message);
    }
  }

  handleInputs(place: RoomPlace, batch: NetplayInputBatch, bytes: Uint8Array): void {
    if (!this.#waitsFor) this.#session.handleInputs(place, batch, bytes);
  }

  /**
   * A normal close (1000) gives the place up unless its reason says that the socket is being
   * replaced. Any other code, such as 1006 for a broken line, keeps the place for a return. A
   * socket that is no longer the place's own is ignored.
   */
  controlClosed(place: RoomPlace, control: PlayerSocket, code: number, reason: string): void {
    if (place.control !== control) return;
    if (code === 1000 && !roomReplacingReasons.some((it) => it === reason)) this.leave(place);
    else this.#lose(place);
  }

  inputClosed(place: RoomPlace, input: PlayerSocket): void {
    if (place.input === input) place.input = null;
  }

  /**
   * The first departure fixes the farewell: if index 1 goes first, it stays "Player 2 left
   * netplay." when the other follows. The new session begins before the announcement, which
   * therefore carries the raised epoch.
   */
  leave(place: RoomPlace): void {
    if (!place.player) return;
    place.leave();
    this.#farewell ??= `Player ${place.index + 1} left netplay.`;
    this.#waitsFor = "guest";
    this.#beginSession();
    this.announce({ playerIndex: place.index, type: "playerExited" });
  }

  /**
   * Expects a time from performance.now(), as #lose sets lastSeenAt with it. That reset makes the
   * time a place is kept count from the loss, not from the last sign of life.
   */
  checkLines(now: number): void {
    for (const place of this.places) {
      if (!place.player) continue;
      place.input?.measure();
      const silentMs = now - place.lastSeenAt;
      if (place.control && silentMs > this.switches.longestSilenceMs) {
        place.control.cut();
        place.input?.cut();
        this.#lose(place);
      } else if (!place.control && silentMs > this.switches.placeKeptMs) {
        this.leave(place);
      }
    }
  }

  announce(message: Announcement): void {
    this.#announceTo(this.places, message);
  }

  /**
   * The descriptor is replaced by a copy, and the next view takes it to the players. A place
   * without an input line adds no round trips.
   */
  chooseInputDelay(): void {
    const lines = this.places.flatMap(({ input }) => input?.roundTrips ?? []);
    this.descriptor = { ...this.descriptor, controller: chooseInputDelay(lines) };
  }

  fail(code: string, message: string): void {
    for (const place of this.places) this.#send(place, { code, message, type: "error" });
  }

  repair(repairFrame: number): void {
    this.#beginSession();
    this.announce({ mismatch: { repairFrame }, type: "stateHashMismatch" });
  }

  /** The others stop their game if the place belongs to a session that was under way. */
  #waitForReturn(place: RoomPlace): void {
    const others = this.places.filter((other) => other !== place);
    if (this.#waitsFor) {
      this.#announceTo(others, { type: "roomStateChanged" });
      return;
    }
    this.#waitsFor = "return";
    this.#session.stop();
    this.#announceTo(others, { type: "recoveryStarted" });
  }

  #lose(place: RoomPlace): void {
    place.disconnect("lost");
    place.lastSeenAt = performance.now();
    this.#waitForReturn(place);
  }

  /**
   * Frame numbers go on across sessions: one that stops with 240 as its next release frame hands
   * 240 to its successor, while the epoch rises by one. After a broken line #waitForReturn has
   * already stopped the session, so stop must bear a second call.
   */
  #beginSession(): void {
    const { epochs, nextReleaseFrame } = this.#session;
    this.#session.stop();
    this.#session = this.#createSession(epochs.sessionEpoch + 1, nextReleaseFrame);
  }

  #createSession(sessionEpoch: number, nextReleaseFrame: number): PlaySession {
    const epochs = { roomEpoch, sessionEpoch };
    const transfer = new StateTransfer(epochs, this.places, this.fileRelay, this.switches);
    return new PlaySession(epochs, nextReleaseFrame, this, transfer, this.switches);
  }

  #announceTo(places: readonly RoomPlace[], message: Announcement): void {
    // One number per announcement, however many places get it, raised before the view is taken so
    // that both agree.
    this.#eventSeq += 1;
    const room = this.view;
    const { eventSeq, roomEpoch, sessionEpoch } = room;
    const content = { ...message, eventSeq, room, roomEpoch, sessionEpoch };
    for (const place of places) this.#send(place, content as NetplayServerMessage);
  }

  #send({ control, index }: RoomPlace, message: NetplayServerMessage): void {
    // Without a control line the message is dropped, not kept. A player who comes back gets the
    // whole view in roomJoined instead.
    control?.send(JSON.stringify(message), this.switches.holdBack(message.type, index));
  }
}
