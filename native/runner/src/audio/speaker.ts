import type { ChildProcessWithoutNullStreams } from "node:child_process";
import type { GStreamerRuntimeDescriptor, RunnerLoadRomPayload } from "@retrovane/shared/emulation";
import { startPipeline } from "../gstreamer/pipeline.ts";
import { findOutputDevice } from "./output-devices.ts";
import type { SoundReport } from "./sound-report.ts";

export const automaticSink = "autoaudiosink";
/** By default these hold back a fifth of a second. */
const shortDelay = "buffer-time=60000";
const automaticSinkChoices = ["pulse", "alsa"];
const longestBacklogMs = 50;
const bytesPerSample = 4;

/** Where nothing can play the sound, this element warns, and throws it away. */
const noDeviceWarning = "GstAutoAudioSink:speaker: ";
const oftenTriedMs = 10_000;
const shortPauseMs = 1000;
const longPauseMs = 10_000;

/**
 * Plays the game's sound, or stays silent as long as there is no device; the game never waits for
 * it.
 */
export class Speaker {
  muted = false;
  readonly #runtime: GStreamerRuntimeDescriptor;
  readonly #sink: string;
  readonly #report: SoundReport | null;
  #volume = 1;
  #deviceLabel: string | null = null;
  #device: string | null = null;
  #pipeline: ChildProcessWithoutNullStreams | null = null;
  #sampleRate = 0;
  #silentSince = 0;
  #nextTry: NodeJS.Timeout | undefined;

  constructor(runtime: GStreamerRuntimeDescriptor, sink: string, report: SoundReport | null) {
    this.#runtime = runtime;
    this.#sink = sink;
    this.#report = report;
  }

  async applySettings(settings: RunnerLoadRomPayload["audioSettings"]): Promise<void> {
    const { emulatorVolume, outputDeviceLabel, startMuted } = settings;
    this.muted = startMuted; // what a game starts with is also what the player changes meanwhile
    this.#volume = emulatorVolume / 100;
    if (outputDeviceLabel === this.#deviceLabel) return;
    this.#deviceLabel = outputDeviceLabel;
    this.#device = outputDeviceLabel && (await findOutputDevice(outputDeviceLabel));
    const sampleRate = this.#sampleRate;
    this.stop();
    if (sampleRate > 0) this.setSampleRate(sampleRate);
  }

  /** A game at another speed than its own sounds that much higher or lower. */
  setSampleRate(samplesPerSecond: number): void {
    const sampleRate = Math.round(samplesPerSecond);
    if (sampleRate === this.#sampleRate) return;
    this.stop();
    this.#sampleRate = sampleRate;
    this.#silentSince = performance.now();
    this.#start();
  }

  /** `samples`: 16 bits for the left, 16 bits for the right. */
  play(samples: Buffer): void {
    const input = this.#pipeline?.stdin;
    if (!input?.writable || this.muted || samples.length === 0) return;
    const longestBacklog = (this.#sampleRate * bytesPerSample * longestBacklogMs) / 1000;
    const isDropped = input.writableLength >= longestBacklog;
    if (!isDropped) input.write(this.#atVolume(samples));
    const backlog = {
      bufferedFrames: input.writableLength / bytesPerSample,
      capacityFrames: longestBacklog / bytesPerSample,
    };
    this.#report?.add(samples.length / bytesPerSample, isDropped, backlog, this.#sampleRate);
  }

  stop(): void {
    clearTimeout(this.#nextTry);
    this.#pipeline?.kill();
    this.#pipeline = null;
    this.#sampleRate = 0;
  }

  #start(): void {
    const startedAt = performance.now();
    // The queue throws away what a device that lags behind would only play late.
    const pipeline = startPipeline(
      this.#runtime,
      `fdsrc fd=0
       ! rawaudioparse format=pcm pcm-format=s16le num-channels=2 sample-rate=${this.#sampleRate}
       ! queue leaky=downstream max-size-time=${longestBacklogMs}000000 max-size-bytes=0 max-size-buffers=0
       ! audioconvert ! audioresample ! ${this.#describeSink()} sync=false`,
      { isTalkative: true },
    );
    this.#pipeline = pipeline;
    const noteSilence = () => {
      if (pipeline !== this.#pipeline) return;
      if (performance.now() - startedAt > oftenTriedMs) this.#silentSince = performance.now();
      this.#tryAgainLater();
    };
    pipeline.once("exit", noteSilence);
    pipeline.stdout.on("data", (words) => words.includes(noDeviceWarning) && noteSilence());
  }

  /** The sound system may restart, and a device be plugged in again. */
  #tryAgainLater(): void {
    const isNewSilence = performance.now() - this.#silentSince < oftenTriedMs;
    clearTimeout(this.#nextTry);
    this.#nextTry = setTimeout(
      () => {
        this.#pipeline?.kill();
        this.#start();
      },
      isNewSilence ? shortPauseMs : longPauseMs,
    );
  }

  #describeSink(): string {
    if (this.#sink !== automaticSink) return this.#sink;
    if (this.#device) return `pulsesink device=${this.#device} ${shortDelay}`;
    const settings = automaticSinkChoices.map(
      (choice) => `speaker-actual-sink-${choice}::${shortDelay}`,
    );
    return [automaticSink, "name=speaker", ...settings].join(" ");
  }

  #atVolume(samples: Buffer): Buffer {
    const scaled = Buffer.allocUnsafe(samples.length);
    for (let at = 0; at < samples.length; at += 2) {
      scaled.writeInt16LE(Math.round(samples.readInt16LE(at) * this.#volume), at);
    }
    return scaled;
  }
}
