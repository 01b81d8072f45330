/*
 * Writes encoded picture and sound packets into one MP4 file through mediabunny. The start of the
 * output and then each packet are chained onto one promise, so writes happen one after another in
 * the order of the calls although add returns at once. The owner ends with either finish, which
 * completes the file and gives its length, or discard, which cancels it.
 */
import {
  EncodedAudioPacketSource,
  EncodedPacket,
  EncodedVideoPacketSource,
  Mp4OutputFormat,
  Output,
  StreamTarget,
} from "mediabunny";
import { type ClipPacket, clipSampleRate } from "./clip-encoder.ts";
import { createFileStream } from "./file-stream.ts";

/** An MP4 file in the making; packets go to the disk as they come. */
export class ClipFile {
  readonly #output: Output;
  readonly #picture = new EncodedVideoPacketSource("avc");
  readonly #sound = new EncodedAudioPacketSource("aac");
  readonly #pictureFormat: EncodedVideoChunkMetadata;
  readonly #soundFormat: EncodedAudioChunkMetadata = {
    decoderConfig: { codec: "mp4a.40.2", numberOfChannels: 2, sampleRate: clipSampleRate },
  };
  #written: Promise<void>;
  #endSeconds = 0;

  constructor(filePath: string, size: { height: number; width: number }) {
    // With no description in either config, WebCodecs rules take H.264 as a byte stream and AAC as
    // ADTS, which is what ClipEncoder's pipelines put out.
    this.#pictureFormat = {
      decoderConfig: { codec: "avc1.42c01f", codedHeight: size.height, codedWidth: size.width },
    };
    this.#output = new Output({
      format: new Mp4OutputFormat({ fastStart: false }),
      target: new StreamTarget(createFileStream(filePath), { chunked: true }),
    });
    this.#output.addVideoTrack(this.#picture);
    this.#output.addAudioTrack(this.#sound);
    this.#written = this.#output.start();
  }

  add({ data, durationSeconds, isKey, startSeconds, track }: ClipPacket): void {
    const kind = isKey ? "key" : "delta";
    const packet = new EncodedPacket(data, kind, startSeconds, durationSeconds);
    // Only pictures set the length: a last one at 9.98 s lasting 0.02 s gives 10, even if the
    // sound runs on.
    if (track === "picture") this.#endSeconds = startSeconds + durationSeconds;
    // After a failed write the callbacks of later packets are skipped, and the error stays in the
    // chain.
    this.#written = this.#written.then(() =>
      track === "picture"
        ? this.#picture.add(packet, this.#pictureFormat)
        : this.#sound.add(packet, this.#soundFormat),
    );
    this.#written.catch(() => {}); // reported by finish
  }

  /** Gives the clip's length in seconds. */
  async finish(): Promise<number> {
    try {
      await this.#written;
      if (this.#endSeconds === 0) {
        throw new Error("The game has not moved since the recording began.");
      }
      await this.#output.finalize();
      return this.#endSeconds;
    } catch (error) {
      await this.#output.cancel();
      throw error;
    }
  }

  async discard(): Promise<void> {
    // Waits for pending writes, failed or not, before cancelling.
    await this.#written.catch(() => {});
    await this.#output.cancel();
  }
}
