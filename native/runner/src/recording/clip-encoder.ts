import type { ChildProcessWithoutNullStreams } from "node:child_process";
import type { GStreamerRuntimeDescriptor } from "@retrovane/shared/emulation";
import { PixelFormat } from "../core/core-interface.ts";
import type { CorePicture } from "../core/loaded-core.ts";
import { startPipeline } from "../gstreamer/pipeline.ts";
import { AdtsSplitter, H264Splitter } from "./encoded-streams.ts";
import type { Encoders } from "./encoders.ts";

/** A piece of encoded video or sound; times are seconds of the game since the encoder's start. */
export interface ClipPacket {
  data: Buffer;
  durationSeconds: number;
  isKey: boolean;
  startSeconds: number;
  track: "picture" | "sound";
}

/** What one frame of the game adds to a clip. */
export interface PlayedFrame {
  picture: CorePicture;
  seconds: number;
  /** Valid until the next frame runs, as the picture is. */
  sound: Buffer;
}

export interface ClipFormat {
  encoders: Encoders;
  framesPerSecond: number;
  /** Small pictures are enlarged by a whole factor to about this height. */
  lines: number;
  runtime: GStreamerRuntimeDescriptor;
  sampleRate: number;
}

const pixelFormatNames: Record<number, string> = {
  [PixelFormat.rgb1555]: "rgb15",
  [PixelFormat.rgb565]: "rgb16",
  [PixelFormat.xrgb8888]: "bgrx",
};
export const clipSampleRate = 48_000;
const samplesPerSoundPacket = 1024;
const longestBacklogFrames = 30;
const longestSilenceMs = 3000;

/** Encodes frames in two processes of their own, so that the game's loop stays even. */
export class ClipEncoder {
  /** Of the finished video. */
  readonly height: number;
  readonly width: number;
  readonly #format: ClipFormat;
  readonly #size: { height: number; width: number };
  readonly #picture: ChildProcessWithoutNullStreams;
  readonly #sound: ChildProcessWithoutNullStreams;
  readonly #onPacket: (packet: ClipPacket) => void;
  /** How much of the game has been added. */
  seconds = 0;
  /** False once a process has ended. */
  works = true;
  readonly #closed: Promise<unknown>;
  readonly #framesInWork: Pick<ClipPacket, "durationSeconds" | "startSeconds">[] = [];

  /** Later pictures of another size are stretched to that of the first. */
  constructor(
    format: ClipFormat,
    firstPicture: CorePicture,
    onPacket: (packet: ClipPacket) => void,
  ) {
    this.#format = format;
    this.#onPacket = onPacket;
    const { height, width } = firstPicture;
    const factor = Math.max(Math.round(format.lines / height), 1);
    this.#size = { height, width };
    this.height = roundToEven(height * factor);
    this.width = roundToEven(width * factor);
    this.#picture = this.#encodePicture(firstPicture.format);
    this.#sound = this.#encodeSound();
    const closings = [this.#picture, this.#sound].map(
      (process) => new Promise((resolve) => process.once("close", resolve)),
    );
    this.#closed = Promise.all(closings);
    void Promise.race(closings).then(() => {
      this.works = false;
    });
  }

  add({ picture, seconds, sound }: PlayedFrame): void {
    if (!this.works) return;
    const bytes = this.#pack(picture);
    const { stdin } = this.#picture;
    // An encoder that cannot keep up gets fewer frames, each shown longer.
    if (stdin.writableLength < bytes.length * longestBacklogFrames) {
      this.#framesInWork.push({ durationSeconds: seconds, startSeconds: this.seconds });
      stdin.write(bytes);
    }
    this.#sound.stdin.write(Buffer.from(sound));
    this.seconds += seconds;
  }

  /** Resolves when every frame added so far has been given out as packets, or the encoder hangs. */
  async finish(): Promise<void> {
    const silence = setTimeout(() => this.stop(), longestSilenceMs);
    for (const { stdin, stdout } of [this.#picture, this.#sound]) {
      stdout.on("data", () => silence.refresh());
      stdin.end();
    }
    await this.#closed;
    clearTimeout(silence);
  }

  stop(): void {
    this.#sound.kill("SIGKILL");
    this.#picture.kill("SIGKILL");
  }

  #encodeSound(): ChildProcessWithoutNullStreams {
    const { encoders, runtime, sampleRate } = this.#format;
    const pipeline = startPipeline(
      runtime,
      `fdsrc fd=0 ! rawaudioparse format=pcm pcm-format=s16le num-channels=2
       sample-rate=${Math.round(sampleRate)} ! audioconvert ! audioresample
       ! audio/x-raw,rate=${clipSampleRate},channels=2 ! ${encoders.sound}
       ! aacparse ! audio/mpeg,stream-format=adts ! fdsink fd=1 sync=false`,
    );
    const durationSeconds = samplesPerSoundPacket / clipSampleRate;
    let packets = -1; // encoders put an empty one in front
    const splitter = new AdtsSplitter((data) => {
      const startSeconds = packets++ * durationSeconds;
      if (startSeconds < 0) return;
      this.#onPacket({ data, durationSeconds, isKey: true, startSeconds, track: "sound" });
    });
    pipeline.stdout.on("data", (chunk) => splitter.push(chunk));
    return pipeline;
  }

  #encodePicture(pixelFormat: number): ChildProcessWithoutNullStreams {
    const { encoders, framesPerSecond, runtime } = this.#format;
    const { height, width } = this.#size;
    const pipeline = startPipeline(
      runtime,
      `fdsrc fd=0 blocksize=${width * height * bytesPerPixel(pixelFormat)}
       ! rawvideoparse format=${pixelFormatNames[pixelFormat]} width=${width} height=${height}
       framerate=${Math.round(framesPerSecond * 1000)}/1000
       ! videoscale method=nearest-neighbour ! video/x-raw,width=${this.width},height=${this.height}
       ! videoconvert ! ${encoders.picture} ! h264parse config-interval=-1
       ! video/x-h264,stream-format=byte-stream,alignment=au ! fdsink fd=1 sync=false`,
    );
    const splitter = new H264Splitter((data, isKey) => {
      const frame = this.#framesInWork.shift();
      if (frame) this.#onPacket({ ...frame, data, isKey, track: "picture" });
    });
    pipeline.stdout.on("data", (chunk) => splitter.push(chunk));
    pipeline.stdout.on("end", () => splitter.end());
    return pipeline;
  }

  /** The picture's rows without gaps. */
  #pack(picture: CorePicture): Uint8Array {
    const { height, width } = this.#size;
    const bytes = bytesPerPixel(picture.format);
    const Pixels = bytes === 4 ? Uint32Array : Uint16Array;
    const source = new Pixels(picture.pixels.buffer);
    const packed = new Pixels(width * height);
    for (let y = 0; y < height; y++) {
      const row = Math.floor((y * picture.height) / height) * (picture.pitch / bytes);
      if (picture.width === width) {
        packed.set(source.subarray(row, row + width), y * width);
        continue;
      }
      for (let x = 0; x < width; x++) {
        const from = row + Math.floor((x * picture.width) / width);
        packed[y * width + x] = source[from] as number;
      }
    }
    return new Uint8Array(packed.buffer);
  }
}

function bytesPerPixel(format: number): number {
  return format === PixelFormat.xrgb8888 ? 4 : 2;
}

function roundToEven(length: number): number {
  return length - (length % 2);
}
