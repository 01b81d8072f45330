/*
 * Sends other people's voices to one client over a single peer connection on which this side makes
 * the offers. Adding a voice opens a send-only transceiver with its own track, feeds that track
 * from the voice and asks for a negotiation. Offers and ICE candidates go out through the two
 * callbacks, while answers and the client's candidates come back in. Two flags keep offers from
 * overlapping.
 */
import { SessionDescription } from "@livekit/protocol";
import {
  MediaStream,
  MediaStreamTrack,
  type RTCIceCandidate,
  type RTCIceCandidateInit,
  RTCPeerConnection,
} from "werift";
import { directConnection } from "./direct-connection.ts";
import type { Voice } from "./voice.ts";

interface HearingDependencies {
  offer(description: SessionDescription): void;
  sendCandidate(candidate: RTCIceCandidate | undefined): void;
}

/** The connection over which one person hears the others. */
export class Hearing {
  readonly #connection = new RTCPeerConnection(directConnection);
  readonly #heard = new Map<Voice, MediaStreamTrack>();
  #offerId = 0;
  #isAnswerAwaited = false;
  #isOutdated = false;

  constructor(private readonly dependencies: HearingDependencies) {
    this.#connection.onIceCandidate.subscribe(dependencies.sendCandidate);
  }

  add(voice: Voice): void {
    const listener = new MediaStreamTrack({ id: voice.trackSid, kind: "audio" });
    // LiveKit clients split the stream id at the bar to find whose track this is.
    this.#connection.addTransceiver(listener, {
      direction: "sendonly",
      streams: [new MediaStream({ id: `${voice.participantSid}|${voice.trackSid}` })],
    });
    this.#heard.set(voice, listener);
    voice.passTo(listener);
    this.#negotiate();
  }

  /** Its place in the connection stays, silent: without any, browsers close the connection. */
  remove(voice: Voice): void {
    const listener = this.#heard.get(voice);
    if (!listener) return;
    this.#heard.delete(voice);
    voice.stopPassingTo(listener);
  }

  async accept({ id, sdp }: SessionDescription): Promise<void> {
    // An answer to an offer other than the latest is dropped; id 0 passes without a comparison.
    if (id !== 0 && id !== this.#offerId) return;
    await this.#connection.setRemoteDescription({ sdp, type: "answer" });
    this.#isAnswerAwaited = false;
    if (this.#isOutdated) this.#negotiate();
  }

  addIceCandidate(candidate: RTCIceCandidateInit): Promise<void> {
    return this.#connection.addIceCandidate(candidate);
  }

  close(): void {
    for (const [voice, listener] of this.#heard) voice.stopPassingTo(listener);
    void this.#connection.close();
  }

  /** One offer at a time. */
  #negotiate(): void {
    // Voices added during a pending offer merely mark it as outdated. With A offered and B and C
    // added before the answer, that answer starts one further offer for both, and this same line
    // then clears the mark.
    this.#isOutdated = this.#isAnswerAwaited;
    if (this.#isAnswerAwaited) return;
    this.#isAnswerAwaited = true;
    this.#offer().catch((error) => console.warn("A voice couldn't be offered.", error));
  }

  async #offer(): Promise<void> {
    await this.#connection.setLocalDescription(await this.#connection.createOffer());
    const sdp = this.#connection.localDescription?.sdp ?? "";
    this.#offerId += 1;
    this.dependencies.offer(new SessionDescription({ id: this.#offerId, sdp, type: "offer" }));
  }
}
