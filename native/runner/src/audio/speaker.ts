import type { ChildProcessWithoutNullStreams } from "node:child_process";
import type { GStreamerRuntimeDescriptor, RunnerLoadRomPayload } from "@retrovane/shared/emulation";
import { startPipeline } from "../gstreamer/pipeline.ts";

const longestBacklogSeconds = 0.1;
const bytesPerSample = 4;

/** Plays the game's sound, or stays silent when there is no device; the game never waits for it. */
export class Speaker {
  volume: number;
  muted: boolean;
  readonly #runtime: GStreamerRuntimeDescriptor;
  readonly #sink: string;
  #pipeline: ChildProcessWithoutNullStreams | null = null;
  #sampleRate = 0;

  constructor(
    runtime: GStreamerRuntimeDescriptor,
    sink: string,
    settings: RunnerLoadRomPayload["audioSettings"],
  ) {
    this.#runtime = runtime;
    this.#sink = sink;
    this.volume = settings.emulatorVolume / 100;
    this.muted = settings.startMuted;
  }

  /** At other speeds than the game's own, the sound is that much higher or lower. */
  start(sampleRate: number): void {
    this.stop();
    this.#sampleRate = Math.round(sampleRate);
    const pipeline = startPipeline(
      this.#runtime,
      `fdsrc fd=0 ! rawaudioparse format=pcm pcm-format=s16le num-channels=2
       sample-rate=${this.#sampleRate} ! audioconvert ! audioresample ! ${this.#sink} sync=false`,
    );
    pipeline.on("error", () => {});
    pipeline.once("close", () => {
      if (this.#pipeline === pipeline) this.#pipeline = null;
    });
    this.#pipeline = pipeline;
  }

  /** `samples`: 16 bits for the left, 16 bits for the right. */
  play(samples: Buffer): void {
    const input = this.#pipeline?.stdin;
    if (!input || this.muted || samples.length === 0) return;
    if (input.writableLength > this.#sampleRate * bytesPerSample * longestBacklogSeconds) return;
    input.write(this.#atVolume(samples));
  }

  stop(): void {
    this.#pipeline?.kill();
    this.#pipeline = null;
  }

  #atVolume(samples: Buffer): Buffer {
    const scaled = Buffer.allocUnsafe(samples.length);
    for (let at = 0; at < samples.length; at += 2) {
      scaled.writeInt16LE(Math.round(samples.readInt16LE(at) * this.volume), at);
    }
    return scaled;
  }
}
