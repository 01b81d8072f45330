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

/** Plays the game's sound, or stays silent when there is no device; the game never waits for it. */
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
    // The queue throws away what a device that lags behind would only play late.
    this.#pipeline = startPipeline(
      this.#runtime,
      `fdsrc fd=0
       ! rawaudioparse format=pcm pcm-format=s16le num-channels=2 sample-rate=${sampleRate}
       ! queue leaky=downstream max-size-time=${longestBacklogMs}000000 max-size-bytes=0 max-size-buffers=0
       ! audioconvert ! audioresample ! ${this.#describeSink()} sync=false`,
    );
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
    this.#pipeline?.kill();
    this.#pipeline = null;
    this.#sampleRate = 0;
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
