/*
 * Handles the LiveKit signalling of one client and ties its two peer connections to the room. The
 * client makes the offers for its own speech; for hearing, this side makes them. Speech becomes
 * audible in two steps: the client announces a track and gets an id for it, then the track
 * arriving on the speech connection turns into a voice that the room passes to the others. The end
 * of the socket makes the participant leave.
 */
import { randomUUID } from "node:crypto";
import {
  type AddTrackRequest,
  ClientConfigSetting,
  ClientConfiguration,
  JoinResponse,
  ParticipantInfo,
  ParticipantInfo_State,
  ParticipantPermission,
  Pong,
  SessionDescription,
  SignalRequest,
  SignalResponse,
  SignalTarget,
  TrackInfo,
  TrackPublishedResponse,
  TrickleRequest,
} from "@livekit/protocol";
import { type RTCIceCandidate, type RTCIceCandidateInit, RTCPeerConnection } from "werift";
import type { WebSocket } from "ws";
import { directConnection } from "./direct-connection.ts";
import { Hearing } from "./hearing.ts";
import { Voice } from "./voice.ts";
import type { VoiceRoom } from "./voice-room.ts";

/** Somebody in a voice room: a socket for what is agreed on, a connection to speak, and one to hear. */
export class VoiceParticipant {
  readonly info: ParticipantInfo;
  voice: Voice | undefined;
  readonly #speech = new RTCPeerConnection(directConnection);
  readonly #hearing = new Hearing({
    offer: (description) => this.send({ case: "offer", value: description }),
    sendCandidate: (candidate) => this.#sendCandidate(candidate, SignalTarget.SUBSCRIBER),
  });
  /**
   * Tail of a promise chain in which each request waits for the one before. An ICE candidate thus
   * can't overtake the offer it follows, whose handling awaits several steps.
   */
  #requests = Promise.resolve();

  constructor(
    readonly identity: string,
    private readonly room: VoiceRoom,
    private readonly socket: WebSocket,
  ) {
    this.info = new ParticipantInfo({
      identity,
      joinedAt: BigInt(Math.floor(Date.now() / 1000)),
      permission: new ParticipantPermission({ canPublish: true, canSubscribe: true }),
      sid: createSid("PA"),
      state: ParticipantInfo_State.ACTIVE,
    });
    this.#speech.onIceCandidate.subscribe((candidate) =>
      this.#sendCandidate(candidate, SignalTarget.PUBLISHER),
    );
    this.#speech.onTrack.subscribe((track) => {
      // The track must have been announced by then, as the voice takes its id from that
      // announcement. Once there is a voice, later tracks are ignored.
      const [published] = this.info.tracks;
      if (!published || this.voice) return;
      this.voice = new Voice(this.info.sid, published.sid, track);
      this.room.publish(this, this.voice);
    });
    socket.on("message", (data) => {
      // The catch is part of the chain, so a request that fails is logged and the next one still
      // runs.
      this.#requests = this.#requests
        .then(() => this.#handle(SignalRequest.fromBinary(data as Buffer)))
        .catch((error) => console.warn("A voice request failed.", error));
    });
    socket.on("close", () => this.leave());
  }

  welcome(): void {
    const value = new JoinResponse({
      // A connection that is lost is made anew as a whole.
      clientConfiguration: new ClientConfiguration({
        resumeConnection: ClientConfigSetting.DISABLED,
      }),
      otherParticipants: this.room.listOthers(this).map(({ info }) => info),
      participant: this.info,
      pingInterval: 5,
      pingTimeout: 15,
      room: this.room.info,
      serverVersion: "1.0.0",
      subscriberPrimary: false,
    });
    this.send({ case: "join", value });
  }

  hear(voice: Voice): void {
    this.#hearing.add(voice);
  }

  stopHearing(voice: Voice): void {
    this.#hearing.remove(voice);
  }

  send(message: SignalResponse["message"]): void {
    this.socket.send(new SignalResponse({ message }).toBinary());
  }

  leave(): void {
    // The room comes first, so that the others are told and stop hearing this voice. Closing the
    // socket raises its close event and brings a second call, which the room ignores because the
    // participant is no longer listed.
    this.room.leave(this);
    this.socket.close();
    void this.#speech.close();
    this.#hearing.close();
  }

  cut(): void {
    // Drops the socket without a closing handshake; its close event then leads to `leave`.
    this.socket.terminate();
  }

  async #handle({ message }: SignalRequest): Promise<void> {
    switch (message.case) {
      case "offer":
        return this.#answer(message.value);
      case "answer":
        return this.#hearing.accept(message.value);
      case "trickle": {
        const { candidateInit, target } = message.value;
        // Targets are named from the client's side: its publisher connection ends at `#speech`,
        // its subscriber connection at `#hearing`.
        const connection = target === SignalTarget.PUBLISHER ? this.#speech : this.#hearing;
        return connection.addIceCandidate(JSON.parse(candidateInit) as RTCIceCandidateInit);
      }
      case "addTrack":
        return this.#announceTrack(message.value);
      case "mute": {
        const track = this.info.tracks.find(({ sid }) => sid === message.value.sid);
        if (track) track.muted = message.value.muted;
        return this.room.announce(this);
      }
      case "ping":
        return this.send({ case: "pong", value: BigInt(Date.now()) });
      case "pingReq": {
        // The client's own timestamp goes back with the reply, which lets it work out the round
        // trip.
        const { timestamp: lastPingTimestamp } = message.value;
        const value = new Pong({ lastPingTimestamp, timestamp: BigInt(Date.now()) });
        return this.send({ case: "pongResp", value });
      }
      case "leave":
        return this.leave();
    }
  }

  async #answer({ id, sdp }: SessionDescription): Promise<void> {
    await this.#speech.setRemoteDescription({ sdp, type: "offer" });
    const answer = await this.#speech.createAnswer();
    await this.#speech.setLocalDescription(answer);
    const value = new SessionDescription({
      id,
      sdp: this.#speech.localDescription?.sdp ?? "",
      type: "answer",
    });
    this.send({ case: "answer", value });
  }

  /** The client's offer follows once it has heard of this. */
  #announceTrack({ cid, muted, name, source, type }: AddTrackRequest): void {
    const track = new TrackInfo({ muted, name, sid: createSid("TR"), source, type });
    // Replaces an earlier track, so a participant has at most one. The room isn't told at this
    // point; `publish` announces it once the track arrives. The `cid` goes back unchanged, so that
    // the client knows which request was answered.
    this.info.tracks = [track];
    const value = new TrackPublishedResponse({ cid, track });
    this.send({ case: "trackPublished", value });
  }

  #sendCandidate(candidate: RTCIceCandidate | undefined, target: SignalTarget): void {
    if (!candidate) return;
    const value = new TrickleRequest({ candidateInit: JSON.stringify(candidate.toJSON()), target });
    this.send({ case: "trickle", value });
  }
}

function createSid(prefix: string): string {
  // The twelve hex digits kept are those before the UUID's version digit, so they are all random:
  // "PA" gives an id such as PA_3f9c0a7be214.
  return `${prefix}_${randomUUID().replaceAll("-", "").slice(0, 12)}`;
}
