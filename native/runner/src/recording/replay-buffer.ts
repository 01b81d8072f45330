import { setTimeout as delay } from "node:timers/promises";
import type { CorePicture } from "../core/loaded-core.ts";
import { ClipEncoder, type ClipFormat, type ClipPacket, type PlayedFrame } from "./clip-encoder.ts";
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

  add(frame: PlayedFrame): void {
    this.#encoder.add(frame);
  }

  /** Writes the newest `seconds`, or what there is, and gives their exact length. */
  async save(filePath: string, seconds: number): Promise<number> {
    const end = this.#encoder.seconds;
    await this.#waitForEncoder(end);
    const packets = this.#packets.filter((packet) => packet.startSeconds < end);
    const distance = (packet: ClipPacket) => Math.abs(end - seconds - packet.startSeconds);
    const [first] = packets
      .filter((packet) => packet.track === "picture" && packet.isKey)
      .sort((a, b) => distance(a) - distance(b));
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

  /** Until it has come as far as the game. */
  async #waitForEncoder(untilSeconds: number): Promise<void> {
    const deadline = performance.now() + longestWaitForEncoderMs;
    while (this.works && performance.now() < deadline) {
      const newest = this.#packets.findLast((packet) => packet.track === "picture");
      // The last picture is only known to be complete when another follows.
      if (newest && newest.startSeconds + 2.5 * newest.durationSeconds > untilSeconds) return;
      await delay(10);
    }
  }
}
