import type { MediaStreamTrack, RtpPacket } from "werift";

/** What one person says, as it arrives. */
export class Voice {
  readonly #listeners = new Set<MediaStreamTrack>();

  constructor(
    readonly participantSid: string,
    readonly trackSid: string,
    source: MediaStreamTrack,
  ) {
    source.onReceiveRtp.subscribe((packet) => this.#passOn(packet));
  }

  passTo(listener: MediaStreamTrack): void {
    this.#listeners.add(listener);
  }

  stopPassingTo(listener: MediaStreamTrack): void {
    this.#listeners.delete(listener);
  }

  /** Each listener's connection writes its own numbers into the packet. */
  #passOn(packet: RtpPacket): void {
    for (const listener of this.#listeners) {
      const copy = packet.clone();
      copy.header.extensions = [];
      copy.header.extension = false;
      listener.writeRtp(copy);
    }
  }
}
