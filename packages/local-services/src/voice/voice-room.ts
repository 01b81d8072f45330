/*
 * Keeps the list of people in one room and tells them about each other. Somebody who enters is
 * listed, welcomed, announced and then given the voices that already exist; later voices arrive
 * through publishing. Leaving undoes this and reports an emptied room to whoever made it.
 */
import { ParticipantInfo_State, ParticipantUpdate, Room } from "@livekit/protocol";
import type { Voice } from "./voice.ts";
import type { VoiceParticipant } from "./voice-participant.ts";

export class VoiceRoom {
  readonly info: Room;
  #participants: VoiceParticipant[] = [];

  constructor(
    readonly name: string,
    private readonly onEmpty: () => void,
  ) {
    this.info = new Room({ name, sid: `RM_${name}` });
  }

  listOthers(participant: VoiceParticipant): VoiceParticipant[] {
    return this.#participants.filter((it) => it !== participant);
  }

  enter(participant: VoiceParticipant): void {
    // Who comes back has lost the earlier connection, whatever this side still thinks of it.
    this.#participants.find(({ identity }) => identity === participant.identity)?.leave();
    this.#participants.push(participant);
    // The join message has to be sent before others, among them the offers that `hear` sets off.
    participant.welcome();
    this.announce(participant);
    for (const { voice } of this.listOthers(participant)) if (voice) participant.hear(voice);
  }

  /** Tells the others what has become of somebody. */
  announce(participant: VoiceParticipant): void {
    const update = new ParticipantUpdate({ participants: [participant.info] });
    for (const other of this.listOthers(participant)) {
      other.send({ case: "update", value: update });
    }
  }

  /** The others know of a voice before they hear it. */
  publish(participant: VoiceParticipant, voice: Voice): void {
    this.announce(participant);
    for (const other of this.listOthers(participant)) other.hear(voice);
  }

  leave(participant: VoiceParticipant): void {
    // A departure can be reported more than once; later calls end here, so the others are told
    // once.
    if (!this.#participants.includes(participant)) return;
    this.#participants = this.listOthers(participant);
    participant.info.state = ParticipantInfo_State.DISCONNECTED;
    this.announce(participant);
    const { voice } = participant;
    if (voice) for (const other of this.#participants) other.stopHearing(voice);
    // When somebody alone comes back, this runs in the middle of `enter`, before the new
    // connection is listed.
    if (this.#participants.length === 0) this.onEmpty();
  }

  drop(): void {
    for (const participant of [...this.#participants]) participant.cut();
  }
}
