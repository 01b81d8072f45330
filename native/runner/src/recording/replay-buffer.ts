import { setTimeout as delay } from "node:timers/promises";
import type { CorePicture } from "../core/loaded-core.ts";
import { ClipEncoder, type ClipFormat, type ClipPacket } from "./clip-encoder.ts";
import { ClipFile } from "./clip-file.ts";

const longestWaitForEncoderMs = 2000;

/** The last seconds of the game, encoded, in memory. */
export class ReplayBuffer {
  readonly #encoder: ClipEncoder;
  readonly #lengthSeconds: number;
  #packets: ClipPacket[] = [];

  constructor(format: ClipFormat, firstPicture: CorePicture, lengthSeconds: number) {
    this.#lengthSeconds = lengthSeconds;
    this.#encoder = new ClipEncoder(format, firstPicture, (packet) => this.#keep(packet));
  }

  get works(): boolean {
    return this.#encoder.works;
  }

  add(picture: CorePicture, sound: Buffer): void {
    this.#encoder.add(picture, sound);
  }

  /** Writes the newest `seconds`, or what there is, and gives their exact length. */
  async save(filePath: string, seconds: number): Promise<number> {
    const packets = await this.#takePackets(this.#encoder.seconds);
    const keyPictures = packets.filter((packet) => packet.track === "picture" && packet.isKey);
    const end = packets.at(-1)?.startSeconds ?? 0;
    const distance = (packet: ClipPacket) => Math.abs(end - seconds - packet.startSeconds);
    const first = keyPictures.reduce<ClipPacket | null>(
      (best, packet) => (best && distance(best) <= distance(packet) ? best : packet),
      null,
    );
    if (!first) throw new Error("There is nothing to replay yet.");

    const file = new ClipFile(filePath, this.#encoder);
    for (const packet of packets) {
      const startSeconds = packet.startSeconds - first.startSeconds;
      if (startSeconds >= 0) file.add({ ...packet, startSeconds });
    }
    return await file.finish();
  }

  stop(): void {
    this.#encoder.stop();
    this.#packets = [];
  }

  #keep(packet: ClipPacket): void {
    this.#packets.push(packet);
    // One second more, since a clip can only begin at a picture that stands by itself.
    const oldest = packet.startSeconds - this.#lengthSeconds - 1;
    while ((this.#packets[0]?.startSeconds ?? oldest) < oldest) this.#packets.shift();
  }

  /** Waits for the encoder to come as far as the game was when this was called. */
  async #takePackets(untilSeconds: number): Promise<ClipPacket[]> {
    const deadline = performance.now() + longestWaitForEncoderMs;
    while (this.works && performance.now() < deadline) {
      const newest = this.#packets.findLast((packet) => packet.track === "picture");
      // The last picture is only known to be complete when another follows.
      if (newest && newest.startSeconds + 2.5 * newest.durationSeconds > untilSeconds) break;
      await delay(10);
    }
    return this.#packets.filter((packet) => packet.startSeconds < untilSeconds);
  }
}
