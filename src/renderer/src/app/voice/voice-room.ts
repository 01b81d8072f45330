/*
 * Joins one LiveKit room at a time, plays the audio received there and sends the microphone of the
 * settings, open or muted as the intent asks. What belongs to a visit sits in one Stay object;
 * code that has waited compares it with the current one and drops out if it was replaced. connect
 * joins the room, applyDeviceSettings then opens the microphone, and applyAudioIntent switches it.
 * Levels go out through onInputLevel, whose receiver can answer with a new intent.
 */
import { systemDefaultDeviceId } from "@retrovane/shared/settings";
import {
  createVoiceGrantSignature,
  type VoiceConnectionStatus,
  type VoiceJoinGrant,
  type VoiceSettings,
} from "@retrovane/voice-sdk";
import type { AudioCaptureOptions, LocalAudioTrack, RemoteAudioTrack, Room } from "livekit-client";
import { VoiceInputLevelMonitor } from "./input-level-monitor.ts";
import { RemoteVoiceAudioElements } from "./remote-voices.ts";

/** What is to be heard, here and there. */
export interface VoiceAudioIntent {
  outputVolume: number;
  publishMicrophone: boolean;
  subscribeRemoteAudio: boolean;
}

interface LiveKitVoiceRoomDependencies {
  loadClient(): Promise<Pick<typeof import("livekit-client"), "Room" | "createLocalAudioTrack">>;
  onInputLevel(level: number): void;
  /** The others can still be heard. */
  onMicrophoneFailed(error: unknown): void;
  onStatusChange(status: VoiceConnectionStatus, error?: unknown): void;
}

interface Microphone {
  /** Whether it is being sent. */
  isOpen: boolean;
  monitor: VoiceInputLevelMonitor;
  track: LocalAudioTrack;
}

/** One stay in one room. What belongs to another one than the current comes too late. */
interface Stay {
  /** With which the microphone was last opened, or should have been. */
  captureSignature?: string;
  isOpeningMicrophone: boolean;
  isSwitching: boolean;
  microphone?: Microphone;
  room?: Room;
  /** The latest: what is being opened may be older. */
  settings: VoiceSettings;
  signature: string;
}

/** Speaks and listens in the voice room that a grant names. */
export class LiveKitVoiceRoomAdapter {
  readonly #dependencies: LiveKitVoiceRoomDependencies;
  readonly #remoteVoices = new RemoteVoiceAudioElements();
  #intent: VoiceAudioIntent = {
    outputVolume: 1,
    publishMicrophone: false,
    subscribeRemoteAudio: true,
  };
  #stay: Stay | undefined;

  constructor(dependencies: LiveKitVoiceRoomDependencies) {
    this.#dependencies = dependencies;
  }

  /** Does nothing if that place is taken already; a new token doesn't change it. */
  async connect(grant: VoiceJoinGrant, settings: VoiceSettings): Promise<void> {
    const signature = createVoiceGrantSignature(grant);
    if (this.#stay?.signature === signature) return;
    this.disconnect();
    const stay: Stay = { isOpeningMicrophone: false, isSwitching: false, settings, signature };
    // Stored before the first await, so that a call made meanwhile finds this attempt and can
    // replace it.
    this.#stay = stay;
    const { loadClient, onStatusChange } = this.#dependencies;
    onStatusChange("connecting");
    try {
      const { Room } = await loadClient();
      if (stay !== this.#stay) return;
      const room = new Room();
      stay.room = room;
      this.#listen(stay, room);
      await room.connect(grant.serverUrl, grant.token, { autoSubscribe: true });
      if (stay !== this.#stay) return;
      room.startAudio().catch(() => {});
      onStatusChange("connected");
      // Takes the settings from the stay, not from the argument, since applyDeviceSettings may
      // have replaced them during the connecting.
      await this.applyDeviceSettings(stay.settings);
    } catch (error) {
      if (stay !== this.#stay) return;
      // Clears the stay before the failure is told, so that a connect made in answer isn't turned
      // away as the same place.
      this.disconnect();
      onStatusChange("failed", error);
    }
  }

  /** Opens the microphone that the settings name, unless it is open or failed before. */
  async applyDeviceSettings(settings: VoiceSettings): Promise<void> {
    const stay = this.#stay;
    if (!stay) return;
    stay.settings = settings;
    // Settings that come too early or during an opening are just kept: connect applies them once
    // it is through, and the loop below looks at them after each opening.
    if (stay.room?.state !== "connected" || stay.isOpeningMicrophone) return;
    if (!isAnotherChosen(stay)) return;
    stay.isOpeningMicrophone = true;
    // If B and then C are chosen while A is being opened, the signatures differ after A, so C is
    // opened next and B is skipped.
    while (stay === this.#stay && isAnotherChosen(stay)) await this.#openChosen(stay, stay.room);
    stay.isOpeningMicrophone = false;
    // A new track starts muted, and #switchMicrophone turns calls away while one is being opened,
    // so the last intent is applied again here.
    if (stay === this.#stay) this.applyAudioIntent(this.#intent, stay.settings.outputDeviceId);
  }

  applyAudioIntent(intent: VoiceAudioIntent, outputDeviceId: string): void {
    this.#intent = intent;
    this.#remoteVoices.setOutputDeviceId(outputDeviceId);
    this.#remoteVoices.setVolume(intent.outputVolume);
    this.#remoteVoices.setMuted(!intent.subscribeRemoteAudio);
    if (this.#stay) void this.#switchMicrophone(this.#stay);
  }

  setMutedParticipantIdentities(identities: readonly string[]): void {
    this.#remoteVoices.setMutedParticipantIdentities(identities);
  }

  /** Nothing is reported of it. */
  disconnect(): void {
    const stay = this.#stay;
    if (!stay) return;
    // Cleared first, so that attempts still waiting see their stay as over.
    this.#stay = undefined;
    this.#remoteVoices.clear();
    this.#releaseMicrophone(stay);
    // The listeners go before the connection does, so they don't hear of a departure that was
    // asked for.
    stay.room?.removeAllListeners();
    stay.room?.disconnect().catch(() => {});
  }

  #listen(stay: Stay, room: Room): void {
    const { onStatusChange } = this.#dependencies;
    room
      .on("reconnecting", () => onStatusChange("reconnecting"))
      .on("signalReconnecting", () => onStatusChange("reconnecting"))
      .on("reconnected", () => onStatusChange("connected"))
      .on("disconnected", () => {
        // An attempt to connect tells by itself how it ends.
        if (stay !== this.#stay || !stay.captureSignature) return;
        // captureSignature is first set when a microphone is tried, right after connecting, so at
        // this point the room had really been joined.
        this.disconnect();
        onStatusChange("disconnected");
      })
      .on("trackSubscribed", (track, _publication, { identity }) => {
        if (track.kind === "audio") this.#remoteVoices.add(track as RemoteAudioTrack, identity);
      })
      .on("trackUnsubscribed", (track) => {
        if (track.kind === "audio") this.#remoteVoices.remove(track as RemoteAudioTrack);
      });
  }

  async #openChosen(stay: Stay, room: Room): Promise<void> {
    const { microphone, settings } = stay;
    // Noted before the try and kept if it fails; otherwise the loop in applyDeviceSettings would
    // try the same broken microphone without end.
    stay.captureSignature = createCaptureSignature(settings);
    try {
      if (microphone) await this.#changeMicrophone(stay, microphone, settings);
      else await this.#openMicrophone(stay, room, settings);
    } catch (error) {
      if (stay !== this.#stay) return;
      // With the microphone forgotten, the next try creates a new track instead of restarting the
      // failed one.
      this.#releaseMicrophone(stay);
      // If other settings were chosen meanwhile, the loop tries those next and this failure no
      // longer matters.
      if (!isAnotherChosen(stay)) this.#dependencies.onMicrophoneFailed(error);
    }
  }

  async #openMicrophone(stay: Stay, room: Room, settings: VoiceSettings): Promise<void> {
    const { createLocalAudioTrack } = await this.#dependencies.loadClient();
    const track = await createLocalAudioTrack(createCaptureOptions(settings));
    try {
      // Muted before it is published, so that nothing is sent until an intent opens it; isOpen
      // starts as false to match.
      await track.mute();
      // The throw leads to the catch below, which stops the track. #openChosen then drops the
      // error, because the stay is no longer current.
      if (stay !== this.#stay) throw new Error("The voice room was left.");
      const monitor = this.#monitor(track);
      // Stored before publishing, so that disconnect can release the microphone while publishTrack
      // is still pending.
      stay.microphone = { isOpen: false, monitor, track };
      await room.localParticipant.publishTrack(track);
    } catch (error) {
      track.stop();
      throw error;
    }
  }

  async #changeMicrophone(stay: Stay, microphone: Microphone, settings: VoiceSettings) {
    const options = createCaptureOptions(settings);
    // Without a device's name the client would forget the other options.
    await microphone.track.restartTrack({ deviceId: "default", ...options });
    // disconnect has already stopped this track, but the restart may have started a new capture
    // since, which has to end too.
    if (stay !== this.#stay) {
      microphone.track.stop();
      return;
    }
    // The monitor measures a clone of the media track it was given, so it would not follow the
    // restarted one.
    microphone.monitor.dispose();
    microphone.monitor = this.#monitor(microphone.track);
  }

  #monitor({ mediaStreamTrack }: LocalAudioTrack): VoiceInputLevelMonitor {
    return new VoiceInputLevelMonitor(mediaStreamTrack, this.#dependencies.onInputLevel);
  }

  #releaseMicrophone(stay: Stay): void {
    const { microphone, room } = stay;
    if (!microphone) return;
    // Forgetting the microphone also ends a loop in #switchMicrophone that is waiting on it.
    stay.microphone = undefined;
    microphone.monitor.dispose();
    room?.localParticipant.unpublishTrack(microphone.track, true).catch(() => {});
    microphone.track.stop();
  }

  /** Each level asks for this: what fails is tried again with the next. */
  async #switchMicrophone(stay: Stay): Promise<void> {
    const { microphone } = stay;
    // A second call needn't wait: the running loop reads the newest intent by itself, and
    // applyDeviceSettings applies it after an opening.
    if (!microphone || stay.isSwitching || stay.isOpeningMicrophone) return;
    stay.isSwitching = true;
    try {
      // The intent is read again after each switch. If it turns to closed while unmute is pending,
      // the next round mutes.
      while (stay.microphone === microphone) {
        const { publishMicrophone } = this.#intent;
        if (microphone.isOpen === publishMicrophone) break;
        await (publishMicrophone ? microphone.track.unmute() : microphone.track.mute());
        microphone.isOpen = publishMicrophone;
      }
    } catch (error) {
      console.warn("The microphone could not be switched.", error);
    } finally {
      stay.isSwitching = false;
    }
  }
}

function isAnotherChosen({ captureSignature, settings }: Stay): boolean {
  return createCaptureSignature(settings) !== captureSignature;
}

function createCaptureOptions(settings: VoiceSettings): AudioCaptureOptions {
  const { echoCancellationEnabled, inputDeviceId, noiseSuppressionEnabled } = settings;
  return {
    ...(inputDeviceId !== systemDefaultDeviceId && { deviceId: inputDeviceId }),
    echoCancellation: echoCancellationEnabled,
    noiseSuppression: noiseSuppressionEnabled,
  };
}

function createCaptureSignature(settings: VoiceSettings): string {
  const { echoCancellationEnabled, inputDeviceId, noiseSuppressionEnabled } = settings;
  // Covers what calls for a new capture, for example "mic1:true:false". The output device is left
  // out, so changing it doesn't touch the microphone.
  return [inputDeviceId, echoCancellationEnabled, noiseSuppressionEnabled].join(":");
}
