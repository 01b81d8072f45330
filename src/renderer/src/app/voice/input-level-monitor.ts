const sampleIntervalMs = 100;
const samplesPerLevel = 1024;
/** So that a raised voice reaches the end of the scale. */
const levelGain = 2.8;

/** Measures how loud a microphone is, whether or not it is being sent. */
export class VoiceInputLevelMonitor {
  readonly #context: AudioContext;
  readonly #analyser: AnalyserNode;
  readonly #source: MediaStreamAudioSourceNode;
  readonly #track: MediaStreamTrack;
  readonly #waveform = new Uint8Array(samplesPerLevel);
  readonly #timer: ReturnType<typeof setInterval>;

  constructor(track: MediaStreamTrack, onLevel: (level: number) => void) {
    if (!window.AudioContext) throw new Error("Audio input monitoring is not supported.");
    this.#track = track.clone();
    this.#track.enabled = true; // the copy of a muted track is muted
    this.#context = new AudioContext();
    this.#analyser = this.#context.createAnalyser();
    this.#analyser.fftSize = samplesPerLevel;
    this.#source = this.#context.createMediaStreamSource(new MediaStream([this.#track]));
    this.#source.connect(this.#analyser);
    this.#timer = setInterval(() => onLevel(this.#measure()), sampleIntervalMs);
    onLevel(this.#measure());
  }

  dispose(): void {
    clearInterval(this.#timer);
    this.#source.disconnect();
    this.#track.stop();
    this.#context.close().catch(() => {});
  }

  #measure(): number {
    this.#analyser.getByteTimeDomainData(this.#waveform);
    let sum = 0;
    for (const byte of this.#waveform) sum += ((byte - 128) / 128) ** 2;
    return Math.min(1, Math.sqrt(sum / samplesPerLevel) * levelGain);
  }
}
