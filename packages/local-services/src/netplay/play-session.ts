/*
 * Leads two players through one session: it compares their fingerprints, lets the host's state be
 * handed over, and then passes inputs between them until their state hashes differ. Control
 * messages enter through `handle`, where the status decides which step reads them, and inputs
 * enter through `handleInputs`, which drops them unless the session runs. Inputs and pauses share
 * one frame gate: a scheduled pause closes it from a later frame, and the resume opens it and
 * sends on what it hands back. A hash mismatch isn't mended here but given to the room as a
 * repair.
 */
import {
  encodeServerFrame,
  type NetplayEpochs,
  type NetplayInputBatch,
  NetplayInputBatchCodec,
  type NetplayServerMessage,
  type NetplaySnapshotManifest,
} from "@retrovane/netplay-sdk";
import type { NetplayFrameClockView, NetplayRoomPause } from "@retrovane/shared/netplay";
import type { RoomClientMessage } from "./client-messages.ts";
import { type Fingerprint, findIncompatibility } from "./compatibility.ts";
import { FrameGate } from "./frame-gate.ts";
import type { RelaySwitches } from "./relay-switches.ts";
import type { RoomPlace } from "./room-place.ts";
import { SessionPause } from "./session-pause.ts";
import type { StateTransfer } from "./state-transfer.ts";

/** From a request to the frame at which both games can still stop. */
const pauseNoticeFrames = 30;
/**
 * Reports that the other player never matches would pile up without this limit. When a ninth frame
 * is opened, the one opened first is dropped.
 */
const mostOpenHashes = 8;

type SessionStatus = "checkingCompatibility" | "syncingState" | "playing" | "paused";

/** What the room does for the session that is played in it. */
export interface SessionRoom {
  readonly places: readonly RoomPlace[];
  announce(message: Announcement): void;
  chooseInputDelay(): void;
  fail(code: string, sentence: string): void;
  /** Everything begins again, from this frame's state. */
  repair(repairFrame: number): void;
}

type RoomMembers = "room" | "eventSeq" | keyof NetplayEpochs;
type WithoutRoom<Message> = Message extends { room: unknown } ? Omit<Message, RoomMembers> : never;
/** What all players hear, beside the room as it is now. */
export type Announcement = WithoutRoom<NetplayServerMessage>;

/** One play session: the players agree, get one state, and play from it until something breaks it. */
export class PlaySession {
  #status: SessionStatus = "checkingCompatibility";
  /**
   * By place index, so a player who sends a fingerprint twice replaces the first one and doesn't
   * count as two players.
   */
  readonly #fingerprints = new Map<number, Fingerprint>();
  /**
   * Null until the host names the state it has handed over. Until then no "ready" counts.
   */
  #manifest: NetplaySnapshotManifest | null = null;
  readonly #ready = new Set<number>();
  #frames: FrameGate;
  /**
   * Set from the moment a pause is scheduled, while the status is still "playing", until the
   * session resumes.
   */
  #pause: SessionPause | null = null;
  #pauseCount = 0;
  /** By frame: the state hash that one player has reported, and the other not yet. */
  readonly #hashes = new Map<number, { playerIndex: number; sha256: string }>();

  constructor(
    readonly epochs: NetplayEpochs,
    nextReleaseFrame: number,
    private readonly room: SessionRoom,
    private readonly transfer: StateTransfer,
    private readonly switches: RelaySwitches,
  ) {
    this.#frames = new FrameGate(room.places.length, nextReleaseFrame);
  }

  get status(): SessionStatus {
    return this.#status;
  }

  get pause(): NetplayRoomPause | null {
    return this.#pause?.view ?? null;
  }

  get nextReleaseFrame(): number {
    return this.#frames.nextReleaseFrame;
  }

  /**
   * Before anything is released the released frame reads 0, not -1. With 120 as the next frame, it
   * is 119.
   */
  get frameClock(): NetplayFrameClockView {
    const { nextReleaseFrame } = this;
    const releasedFrame = Math.max(0, nextReleaseFrame - 1);
    return { canonicalFrame: releasedFrame, nextReleaseFrame, releasedFrame };
  }

  get #isRunning(): boolean {
    return this.#status === "playing" || this.#status === "paused";
  }

  /** What comes late, twice or out of turn is dropped. */
  handle(place: RoomPlace, message: RoomClientMessage): void {
    if (this.#status === "checkingCompatibility") this.#check(place, message);
    else if (this.#status === "syncingState") this.#synchronise(place, message);
    else this.#play(place, message);
  }

  /** `bytes` is the batch as it came. */
  handleInputs(place: RoomPlace, batch: NetplayInputBatch, bytes: Uint8Array): void {
    // A batch sent before a repair carries the old epoch, and its frames would be mistaken for
    // those of the new session.
    const isCurrent = batch.sessionEpoch === this.epochs.sessionEpoch;
    if (!isCurrent || !this.#isRunning || batch.playerIndex !== place.index) return;
    this.#forward(place, batch, bytes);
  }

  stop(): void {
    this.transfer.stop();
  }

  #check({ index }: RoomPlace, message: RoomClientMessage): void {
    if (message.type !== "setCompatibilityFingerprint") return;
    this.#fingerprints.set(index, message.fingerprint);
    // With one fingerprint `other` is undefined, and the session waits on.
    const [one, other] = [...this.#fingerprints.values()];
    if (!one || !other) return;
    const sentence = findIncompatibility(one, other);
    if (sentence) {
      this.room.fail("incompatiblePlayers", sentence);
      return;
    }
    // The status changes before the announcement, which goes out with the room as it is at that
    // moment.
    this.#status = "syncingState";
    this.room.announce({ type: "roomStateChanged" });
  }

  #synchronise(place: RoomPlace, message: RoomClientMessage): void {
    if (message.type === "ready") {
      // A set, so that a player who says it twice can't start the session alone.
      if (this.#manifest) this.#ready.add(place.index);
      if (this.#ready.size === this.room.places.length) this.#start();
      return;
    }
    if (place.role !== "host") return;
    if (message.type === "snapshotComplete" || message.type === "snapshotFileRelayRequested") {
      this.#manifest = message.manifest;
    }
    this.transfer.handle(message);
  }

  #start(): void {
    const startFrame = this.#manifest?.repairFrame ?? 0;
    // The state may stem from a frame other than the one the constructor was given, so the gate
    // starts anew at the manifest's frame.
    this.#frames = new FrameGate(this.room.places.length, startFrame);
    this.#status = "playing";
    this.room.chooseInputDelay();
    this.room.announce({ startFrame, type: "startSession" });
  }

  #play({ index }: RoomPlace, message: RoomClientMessage): void {
    const pause = this.#pause;
    switch (message.type) {
      case "requestSessionPause":
        // A second request joins the pause that is there. The frame at which the games stop stays
        // the same.
        if (pause) {
          pause.hold(index, message.reason);
          this.#announcePause("sessionPauseUpdated", pause);
        } else {
          this.#schedulePause(index, message.reason);
        }
        return;
      case "sessionPauseReached":
        // Without a pause the sequence is undefined and matches no message, so this drops late
        // reports too.
        if (pause?.sequence !== message.sequence || pause.isReached) return;
        pause.reach(index, message.pausedAtFrame);
        if (!pause.isReached) return;
        this.#status = "paused";
        this.#announcePause("sessionPauseUpdated", pause);
        // Everyone may have let go before the games stopped. Then nobody would ask again, and the
        // session has to go on from here.
        this.#resumeWhenFree(pause);
        return;
      case "requestSessionResume":
        if (pause?.sequence !== message.sequence || !pause.letGo(index)) return;
        if (pause.isHeld) this.#announcePause("sessionPauseUpdated", pause);
        else this.#resumeWhenFree(pause);
        return;
      case "stateHash":
        this.#compareHash(index, message.report);
    }
  }

  #schedulePause(playerIndex: number, reason: string): void {
    // If frame 100 is the next to be released, the pause is set for frame 130.
    const pauseAtFrame = this.nextReleaseFrame + pauseNoticeFrames;
    this.#pauseCount += 1;
    this.#pause = new SessionPause(
      this.#pauseCount,
      pauseAtFrame,
      this.room.places.length,
      playerIndex,
      reason,
    );
    this.#frames.closeFrom(pauseAtFrame);
    this.#announcePause("sessionPauseScheduled", this.#pause);
  }

  #announcePause(
    type: "sessionPauseScheduled" | "sessionPauseUpdated",
    { view }: SessionPause,
  ): void {
    this.room.announce({ pause: view, type });
  }

  /** A game that hasn't stopped yet couldn't go on. */
  #resumeWhenFree(pause: SessionPause): void {
    if (pause.isHeld || !pause.isReached) return;
    this.#pause = null;
    this.#status = "playing";
    const resumeAtFrame = pause.pausedAtFrame + 1;
    this.room.announce({
      resumeAtFrame,
      sequence: pause.sequence,
      type: "sessionResumeScheduled",
    });
    // Each input handed back becomes a batch of its own, without original bytes, so `#forward`
    // encodes it. The pause is already cleared and the resume announced by then.
    for (const input of this.#frames.open()) {
      const place = this.room.places[input.playerIndex];
      const batch = { frames: [input], playerIndex: input.playerIndex, ...this.epochs };
      if (place) this.#forward(place, batch);
    }
  }

  #compareHash(playerIndex: number, { frame, sha256 }: { frame: number; sha256: string }): void {
    const other = this.#hashes.get(frame);
    if (!other) {
      this.#hashes.set(frame, { playerIndex, sha256 });
      // A map keeps the order of insertion, so the first key is the frame that has waited longest.
      const [oldest] = this.#hashes.keys();
      if (this.#hashes.size > mostOpenHashes && oldest !== undefined) this.#hashes.delete(oldest);
      return;
    }
    // The same player again: its first report stands and goes on waiting for the other's.
    if (other.playerIndex === playerIndex) return;
    this.#hashes.delete(frame);
    if (other.sha256 !== sha256) this.room.repair(frame);
  }

  #forward(from: RoomPlace, batch: NetplayInputBatch, bytes?: Uint8Array): void {
    // Read before `take`, which can move the next frame on. The comparison below needs the old
    // value.
    const released = this.nextReleaseFrame;
    const frames = this.#frames.take(batch.frames);
    if (frames.length === 0) return;
    // The original bytes are passed on only if the gate took the whole batch. If it took 2 of 3
    // frames, those 2 are encoded anew.
    const isWhole = bytes !== undefined && frames.length === batch.frames.length;
    const content = isWhole ? bytes : NetplayInputBatchCodec.encode({ ...batch, frames });
    for (const place of this.room.places) {
      if (place !== from) this.#sendInput(place, "inputFrame", content);
    }
    if (this.nextReleaseFrame === released) return;
    // One server frame stands for all that was just released: when the next frame goes from 100 to
    // 103, only 102 is announced.
    const frame = this.nextReleaseFrame - 1;
    const serverFrame = encodeServerFrame({ ...this.epochs, canonicalFrame: frame, frame });
    for (const place of this.room.places) this.#sendInput(place, "serverFrame", serverFrame);
  }

  /**
   * A place without an input socket is passed over, and nothing is stored for it here.
   */
  #sendInput({ index, input }: RoomPlace, type: string, content: Uint8Array): void {
    input?.send(content, this.switches.holdBack(type, index));
  }
}
