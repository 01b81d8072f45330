/*
 * Plays the audio tracks of other participants through hidden media elements in the page. Mute,
 * volume and output device are kept as fields and applied both to the voices present and to those
 * added later, so they may be set before or after a voice arrives. An added voice keeps its
 * element in the page until remove or clear takes it out.
 */
import { systemDefaultDeviceId } from "@retrovane/shared/settings";
import type { RemoteAudioTrack } from "livekit-client";

interface RemoteVoice {
  element: HTMLMediaElement;
  participantIdentity: string;
  track: RemoteAudioTrack;
}

/** Plays the others' voices. */
export class RemoteVoiceAudioElements {
  readonly #voices = new Map<string, RemoteVoice>();
  #muted = false;
  #mutedParticipantIdentities: readonly string[] = [];
  #outputDeviceId = systemDefaultDeviceId;
  #volume = 1;

  add(track: RemoteAudioTrack, participantIdentity: string): void {
    const key = createTrackKey(track);
    // A track that is announced twice keeps its first element; a second one would play the voice
    // double.
    if (this.#voices.has(key)) return;
    const element = track.attach();
    element.hidden = true;
    document.body.append(element);
    const voice = { element, participantIdentity, track };
    this.#voices.set(key, voice);
    this.#applyMute(voice);
    track.setVolume(this.#volume);
    this.#applyOutput(track);
    // Browsers may refuse playback before the user has touched the page; the rejection is
    // swallowed so that it doesn't surface as unhandled.
    element.play().catch(() => {});
  }

  remove(track: RemoteAudioTrack): void {
    const key = createTrackKey(track);
    const voice = this.#voices.get(key);
    if (!voice) return;
    track.detach(voice.element);
    voice.element.remove();
    this.#voices.delete(key);
  }

  clear(): void {
    // The copy keeps the loop apart from the map that remove deletes from.
    for (const { track } of [...this.#voices.values()]) this.remove(track);
  }

  setOutputDeviceId(deviceId: string): void {
    if (deviceId === this.#outputDeviceId) return;
    this.#outputDeviceId = deviceId;
    for (const { track } of this.#voices.values()) this.#applyOutput(track);
  }

  setMuted(muted: boolean): void {
    this.#muted = muted;
    for (const voice of this.#voices.values()) this.#applyMute(voice);
  }

  setMutedParticipantIdentities(identities: readonly string[]): void {
    this.#mutedParticipantIdentities = identities;
    for (const voice of this.#voices.values()) this.#applyMute(voice);
  }

  setVolume(volume: number): void {
    if (volume === this.#volume) return;
    this.#volume = volume;
    for (const { track } of this.#voices.values()) track.setVolume(volume);
  }

  #applyMute({ element, participantIdentity }: RemoteVoice): void {
    // Either reason is enough, so lifting the general mute leaves a listed participant silent.
    element.muted = this.#muted || this.#mutedParticipantIdentities.includes(participantIdentity);
  }

  #applyOutput(track: RemoteAudioTrack): void {
    const isDefault = this.#outputDeviceId === systemDefaultDeviceId;
    track.setSinkId(isDefault ? "default" : this.#outputDeviceId).catch(() => {});
  }
}

function createTrackKey({ mediaStreamID, sid }: RemoteAudioTrack): string {
  return sid ?? mediaStreamID;
}
