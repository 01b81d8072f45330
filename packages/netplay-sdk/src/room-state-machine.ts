/*
 * Folds the relay's messages into one state object that is replaced on a change and not edited,
 * and lets the trackers keep the details. `apply` first drops what is older than the held epochs,
 * then feeds the trackers a message concerns, and last goes through `#updateRoom` or
 * `#updateEpochs`, which copy the trackers' results into the state. That order matters, since the
 * copy shows the trackers as they are at that moment. The trackers are public and can move between
 * messages, so `effectivePauseReason` and `diagnostics` ask them directly for pause and resync.
 */
import {
  initialNetplayVoiceGrantState,
  type NetplayRoom,
  type NetplayVoiceGrantState,
} from "@retrovane/shared/netplay";
import { FrameClockTracker } from "./frame-clock-tracker.ts";
import { HeartbeatTracker } from "./heartbeat-tracker.ts";
import { PauseCoordinator } from "./pause-coordinator.ts";
import { ReconnectTokenStore } from "./reconnect-token-store.ts";
import { type NetplayResyncState, ResyncCoordinator } from "./resync-coordinator.ts";
import type {
  NetplayEpochs,
  NetplayHeartbeatAckMessage,
  NetplayRelayError,
  NetplayServerMessage,
  NetplayVoiceTokenRefreshedMessage,
} from "./room-messages.ts";
import { NetplayVoiceGrantTracker } from "./voice-grant-tracker.ts";

/**
 * The epochs here can be ahead of those inside `room`, because a heartbeat ack or a refreshed
 * voice token moves them without bringing a room.
 */
export interface NetplayRoomClientState extends NetplayEpochs {
  assignedPlayerIndex: number | null;
  /**
   * Stays until the next message that brings a room, which sets it to null.
   */
  lastError: (NetplayRelayError & { kind: "relayError" }) | null;
  latestEventSeq: number;
  /** As it was at the last room update. */
  resync: NetplayResyncState | null;
  room: NetplayRoom | null;
  /** A new play session began, and the runner still plays the old one. */
  runtimeResetRequired: boolean;
  voice: NetplayVoiceGrantState;
}

/**
 * Epochs of 0 mean that nothing has been heard yet; `#isFirst` and `#isNewSession` rest on that.
 */
export const initialClientState: NetplayRoomClientState = {
  assignedPlayerIndex: null,
  lastError: null,
  latestEventSeq: 0,
  resync: null,
  room: null,
  roomEpoch: 0,
  runtimeResetRequired: false,
  sessionEpoch: 0,
  voice: initialNetplayVoiceGrantState,
};

/** One player's picture of a room, made from the relay's messages in the order in which they came. */
export class RoomStateMachine {
  readonly frameClock: FrameClockTracker;
  readonly heartbeat: HeartbeatTracker;
  readonly pause: PauseCoordinator;
  readonly reconnectTokens: ReconnectTokenStore;
  readonly resync: ResyncCoordinator;
  readonly voice: NetplayVoiceGrantTracker;
  /**
   * Starts as the shared constant itself, so it must never be changed in place; `#change` makes a
   * copy.
   */
  #state = initialClientState;

  constructor({
    frameClock = new FrameClockTracker(),
    heartbeat = new HeartbeatTracker(),
    pause = new PauseCoordinator(),
    reconnectTokens = new ReconnectTokenStore(),
    resync = new ResyncCoordinator(),
    voice = new NetplayVoiceGrantTracker(),
  } = {}) {
    this.frameClock = frameClock;
    this.heartbeat = heartbeat;
    this.pause = pause;
    this.reconnectTokens = reconnectTokens;
    this.resync = resync;
    this.voice = voice;
  }

  get state(): NetplayRoomClientState {
    return this.#state;
  }

  /**
   * A dropped message gives back the very same object, and so do server and input frames, even
   * where they moved the frame clock.
   */
  apply(message: NetplayServerMessage): NetplayRoomClientState {
    if (!this.isMessageCurrent(message)) return this.#state;
    switch (message.type) {
      case "roomJoined":
        // The voice tracker gets the room and the private grant here, and `#updateRoom` then
        // applies the room's view once more. So the grant is kept only if that view says
        // "available".
        this.reconnectTokens.applyRoomJoined(message);
        this.voice.applyMessage(message);
        return this.#updateRoom(message.room, message.yourPlayerIndex);
      case "roomStateChanged":
      case "compatibilityRequested":
      case "recoveryStarted":
      case "playerReconnected":
      case "playerExited":
      case "inputDelayChanged":
        return this.#updateRoom(message.room);
      case "recoveryResyncRequired":
      case "stateHashMismatch": {
        const { assignedPlayerIndex } = this.#state;
        // The running pause ends and the old frame numbers go before the room is applied. A reset
        // of the clock after `#updateRoom` would wipe what the new room had just told it.
        this.pause.reset();
        this.resync.apply(message, { assignedPlayerIndex });
        this.frameClock.reset();
        return this.#updateRoom(message.room);
      }
      case "startSession":
        this.pause.reset();
        this.resync.clear();
        return this.#updateRoom(message.room);
      case "sessionPauseScheduled":
      case "sessionPauseUpdated":
        this.pause.apply(message.pause);
        return this.#updateRoom(message.room);
      case "sessionResumeScheduled":
        // The sequence number names the pause that ends, so a late resume doesn't lift a newer
        // pause.
        this.pause.clear(message.sequence);
        return this.#updateRoom(message.room);
      case "heartbeatAck":
        return this.#updateEpochs(message);
      case "voiceTokenRefreshed":
        // Must come before `#updateEpochs`, which copies the tracker's state; the other way round
        // the new token would show only after a later message.
        this.voice.applyMessage(message);
        return this.#updateEpochs(message);
      case "serverFrame":
        // The check at the top lets newer epochs in. This one is stricter: a frame of a session
        // that isn't held yet would mix its numbers with those of the current one.
        if (this.isRuntimeMessageCurrent(message)) this.frameClock.applyServerFrame(message.frame);
        return this.#state;
      case "inputFrame":
        if (this.isRuntimeMessageCurrent(message)) {
          this.frameClock.markPeerInputFrame(message.input);
        }
        return this.#state;
      case "error": {
        const { code, message: text } = message;
        return this.#change({ lastError: { code, kind: "relayError", message: text } });
      }
      default:
        return this.#state;
    }
  }

  /** Whether nothing newer than the message is known. */
  isMessageCurrent(message: NetplayServerMessage): boolean {
    if (!("roomEpoch" in message && "sessionEpoch" in message)) return true;
    const held = this.#state;
    // Before the first epochs are known there is nothing to compare with.
    if (this.#isFirst()) return true;
    // One older epoch is enough to drop a message, even if the other is newer.
    if (message.roomEpoch < held.roomEpoch || message.sessionEpoch < held.sessionEpoch) {
      return false;
    }
    // Event numbers are compared only within the same epochs. With room epoch 2, session epoch 3
    // and event 10 held, event 9 of the same epochs is dropped, event 10 passes again, and event 1
    // of session epoch 4 passes too.
    if (!("eventSeq" in message) || !this.#isOfHeldEpochs(message)) return true;
    return message.eventSeq >= held.latestEventSeq;
  }

  /** What a running game gets must belong to exactly the session that is played. */
  isRuntimeMessageCurrent(message: NetplayServerMessage): boolean {
    switch (message.type) {
      case "serverFrame":
        // A server frame carries its epochs inside `frame`, the messages below carry them at the
        // top.
        return this.#isFirst() || this.#isOfHeldEpochs(message.frame);
      case "inputFrame":
      case "snapshotChunk":
      case "snapshotComplete":
      case "snapshotFileRelayUploadGranted":
      case "snapshotFileRelayDownloadReady":
        return this.#isFirst() || this.#isOfHeldEpochs(message);
      default:
        return this.isMessageCurrent(message);
    }
  }

  /** The runner plays the new session. */
  acknowledgeRuntimeReset(): void {
    this.#change({ runtimeResetRequired: false });
  }

  /**
   * A resync hides a pause that is in force at the same time. While no player index is assigned, a
   * pause requested by any numbered player counts as "peer".
   */
  effectivePauseReason(): "connectionRecovery" | "stateResync" | "user" | "peer" | null {
    const resync = this.resync.current();
    if (resync) return resync.reason === "recovery" ? "connectionRecovery" : "stateResync";
    const pause = this.pause.current();
    if (!pause) return null;
    return pause.requestedByPlayerIndex === this.#state.assignedPlayerIndex ? "user" : "peer";
  }

  diagnostics(nowMs: number) {
    const { assignedPlayerIndex, lastError, latestEventSeq, roomEpoch, sessionEpoch } = this.#state;
    return {
      assignedPlayerIndex,
      effectivePauseReason: this.effectivePauseReason(),
      frameClock: this.frameClock.snapshot(),
      heartbeat: this.heartbeat.health(nowMs),
      heartbeatAck: this.heartbeat.lastAck(),
      lastError,
      latestEventSeq,
      reconnectTicketAvailable: this.reconnectTokens.current() !== null,
      resync: this.resync.current(),
      roomEpoch,
      sessionEpoch,
      voice: this.voice.diagnostics(),
    };
  }

  /** All but the heartbeat, which belongs to the connection. */
  reset(): void {
    this.pause.reset();
    this.frameClock.reset();
    this.reconnectTokens.clear();
    this.voice.reset();
    this.resync.reset();
    // Brings the epochs back to 0, so the next message is taken whatever its epochs are.
    this.#state = initialClientState;
  }

  #isFirst(): boolean {
    return this.#state.roomEpoch === 0 && this.#state.sessionEpoch === 0;
  }

  #isOfHeldEpochs({ roomEpoch, sessionEpoch }: NetplayEpochs): boolean {
    return roomEpoch === this.#state.roomEpoch && sessionEpoch === this.#state.sessionEpoch;
  }

  /**
   * The first session heard of is not a new one: from 0 to 5 gives false, from 5 to 6 true. Must
   * be asked before `#change` stores the message's epochs, or the two would be equal.
   */
  #isNewSession({ sessionEpoch }: NetplayEpochs): boolean {
    return this.#state.sessionEpoch !== 0 && sessionEpoch > this.#state.sessionEpoch;
  }

  /**
   * Only `roomJoined` passes a player index; every other caller keeps the one that is held.
   */
  #updateRoom(
    room: NetplayRoom,
    assignedPlayerIndex = this.#state.assignedPlayerIndex,
  ): NetplayRoomClientState {
    const isNewSession = this.#isNewSession(room);
    // Before `applyRoom`, so that the clock starts from the new room's frames and not from those
    // of the old session.
    if (isNewSession) this.frameClock.reset();
    this.reconnectTokens.updateAcceptedEpoch(room.roomEpoch);
    this.frameClock.applyRoom(room);
    return this.#change({
      assignedPlayerIndex,
      lastError: null,
      latestEventSeq: room.eventSeq,
      resync: this.resync.current(),
      room,
      roomEpoch: room.roomEpoch,
      runtimeResetRequired: this.#state.runtimeResetRequired || isNewSession,
      sessionEpoch: room.sessionEpoch,
      voice: this.voice.applyRoom(room),
    });
  }

  /**
   * For messages that bring epochs but no room: `room`, `resync` and `lastError` stay as they are.
   */
  #updateEpochs(
    message: NetplayHeartbeatAckMessage | NetplayVoiceTokenRefreshedMessage,
  ): NetplayRoomClientState {
    const { eventSeq, roomEpoch, sessionEpoch } = message;
    this.reconnectTokens.updateAcceptedEpoch(roomEpoch);
    return this.#change({
      latestEventSeq: eventSeq,
      roomEpoch,
      runtimeResetRequired: this.#state.runtimeResetRequired || this.#isNewSession(message),
      sessionEpoch,
      voice: this.voice.state,
    });
  }

  /**
   * Makes a new object each time, so a state handed out earlier keeps its values.
   */
  #change(changes: Partial<NetplayRoomClientState>): NetplayRoomClientState {
    this.#state = { ...this.#state, ...changes };
    return this.#state;
  }
}
