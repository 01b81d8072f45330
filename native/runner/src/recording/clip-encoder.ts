import type { ChildProcessWithoutNullStreams } from "node:child_process";
import { once } from "node:events";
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
const longestBacklogFrames = 60;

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
  #frames = 0;
  /** The start of each frame that is still being encoded. */
  readonly #startsInWork: number[] = [];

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
  }

  /** False once encoding has failed. */
  get works(): boolean {
    return this.#sound.exitCode === null && this.#picture.exitCode === null;
  }

  /** How much of the game has been added. */
  get seconds(): number {
    return this.#frames / this.#format.framesPerSecond;
  }

  add(picture: CorePicture, sound: Buffer): void {
    const startSeconds = this.seconds;
    this.#frames++;
    const bytes = this.#pack(picture);
    const { stdin } = this.#picture;
    // An encoder that cannot keep up gets fewer frames, each shown longer.
    if (stdin.writableLength < bytes.length * longestBacklogFrames) {
      this.#startsInWork.push(startSeconds);
      stdin.write(bytes);
    }
    this.#sound.stdin.write(Buffer.from(sound));
  }

  /** Resolves when every frame added so far has been given out as packets. */
  async finish(): Promise<void> {
    await Promise.all(
      [this.#sound, this.#picture].map(async (process) => {
        const closed = process.exitCode === null ? once(process, "close") : null;
        process.stdin.end();
        await closed;
      }),
    );
  }

  stop(): void {
    this.#sound.kill();
    this.#picture.kill();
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
    const durationSeconds = 1 / framesPerSecond;
    const splitter = new H264Splitter((data, isKey) => {
      const startSeconds = this.#startsInWork.shift() ?? 0;
      this.#onPacket({ data, durationSeconds, isKey, startSeconds, track: "picture" });
    });
    pipeline.stdout.on("data", (chunk) => splitter.push(chunk));
    pipeline.stdout.on("end", () => splitter.end());
    return pipeline;
  }

  /** The picture's rows without gaps. */
  #pack(picture: CorePicture): Buffer {
    const { height, width } = this.#size;
    const pixelBytes = bytesPerPixel(picture.format);
    const packed = Buffer.allocUnsafe(width * height * pixelBytes);
    const sameSize = picture.width === width && picture.height === height;
    for (let y = 0; y < height; y++) {
      const row = Math.floor((y * picture.height) / height) * picture.pitch;
      if (sameSize) {
        packed.set(picture.pixels.subarray(row, row + width * pixelBytes), y * width * pixelBytes);
        continue;
      }
      for (let x = 0; x < width; x++) {
        const from = row + Math.floor((x * picture.width) / width) * pixelBytes;
        const to = (y * width + x) * pixelBytes;
        for (let byte = 0; byte < pixelBytes; byte++) {
          packed[to + byte] = picture.pixels[from + byte] as number;
        }
      }
    }
    return packed;
  }
}

function bytesPerPixel(format: number): number {
  return format === PixelFormat.xrgb8888 ? 4 : 2;
}

function roundToEven(length: number): number {
  return length - (length % 2);
}
