/*
 * Plays the part of a voice server, its client library and the browser's audio classes, so that
 * voice code can run without them. A test sets public fields to script loudness, failures and
 * delays, and reads others to see what the code did. The constructor replaces the audio classes on
 * window; the library getter hands out a room class and a track factory that both refer back to
 * this one object.
 */
import type { AudioCaptureOptions, LocalAudioTrack, Room } from "livekit-client";

class ScriptedMicrophone {
  isMuted = false;
  isStopped = false;
  readonly mediaStreamTrack = { clone: () => ({ enabled: false, stop: () => {} }) };

  constructor(
    private readonly client: ScriptedVoiceClient,
    public deviceId: unknown,
  ) {}

  async mute(): Promise<void> {
    if (this.client.failsToMute) throw new Error("The server is busy.");
    this.isMuted = true;
  }

  async unmute(): Promise<void> {
    this.isMuted = false;
  }

  async restartTrack({ deviceId }: AudioCaptureOptions): Promise<void> {
    this.deviceId = deviceId;
  }

  stop(): void {
    this.isStopped = true;
  }
}

/** A voice server, its client library and a microphone, all in the hands of a test. */
export class ScriptedVoiceClient {
  readonly connections: string[] = [];
  failsToMute = false;
  hasMicrophone = true;
  isLeft = false;
  /** How loud it is around the microphone, from 0 to 1. */
  level = 0;
  microphone: ScriptedMicrophone | undefined;
  /**
   * Counts created tracks; restartTrack changes the device of an existing one and isn't counted.
   */
  openedMicrophones = 0;
  openingMs = 0;
  refuses = false;
  /** What the last room tells its listeners. */
  #listeners = new Map<string, () => void>();

  constructor() {
    const client = this;
    class ScriptedAudioContext {
      createAnalyser = () => ({
        // Fills the waveform with one value. Level 0 gives 128, which is silence; level 1 gives
        // 255, an amplitude of 127/128 that the level monitor's gain lifts past its cap of 1.
        getByteTimeDomainData: (bytes: Uint8Array) => bytes.fill(128 + 127 * client.level),
      });
      createMediaStreamSource = () => ({ connect() {}, disconnect() {} });
      async close() {}
    }
    Object.assign(window, { AudioContext: ScriptedAudioContext, MediaStream: class {} });
  }

  get library() {
    const client = this;
    class ScriptedRoom {
      readonly listeners = new Map<string, () => void>();
      state = "disconnected";
      localParticipant = { publishTrack: async () => {}, unpublishTrack: async () => {} };

      on(event: string, listener: () => void): this {
        this.listeners.set(event, listener);
        return this;
      }

      removeAllListeners(): void {
        this.listeners.clear();
      }

      async connect(_serverUrl: string, token: string): Promise<void> {
        // Recorded before the refusal, so that failed attempts count as well.
        client.connections.push(token);
        if (client.refuses) throw new Error("The server is away.");
        // Taken over once the connection succeeds, so a refused attempt leaves tell with the
        // earlier room. It is the room's own map, so removeAllListeners silences tell too.
        client.#listeners = this.listeners;
        client.isLeft = false;
        this.state = "connected";
      }

      async startAudio(): Promise<void> {}

      async disconnect(): Promise<void> {
        client.isLeft = true;
      }
    }
    return {
      createLocalAudioTrack: async ({ deviceId }: AudioCaptureOptions = {}) => {
        if (client.openingMs > 0) {
          await new Promise((resolve) => setTimeout(resolve, client.openingMs));
        }
        if (!client.hasMicrophone) throw new Error("Requested device not found");
        client.openedMicrophones += 1;
        client.microphone = new ScriptedMicrophone(client, deviceId);
        return client.microphone as unknown as LocalAudioTrack;
      },
      Room: ScriptedRoom as unknown as typeof Room,
    };
  }

  /** Of its connection. */
  tell(event: "disconnected" | "reconnected" | "reconnecting"): void {
    this.#listeners.get(event)?.();
  }
}
