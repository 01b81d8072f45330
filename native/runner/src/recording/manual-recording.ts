import { mkdirSync } from "node:fs";
import { rm } from "node:fs/promises";
import path from "node:path";
import { renamePatiently } from "@retrovane/node-kit/held-files";
import { createTemporaryPath } from "@retrovane/node-kit/temporary-names";
import type { CorePicture } from "../core/loaded-core.ts";
import { ClipEncoder, type ClipFormat, type PlayedFrame } from "./clip-encoder.ts";
import { ClipFile } from "./clip-file.ts";

/** A recording from the moment it is made until it is finished, growing on the disk. */
export class ManualRecording {
  readonly #encoder: ClipEncoder;
  readonly #file: ClipFile;
  readonly #cachePath: string;

  constructor(format: ClipFormat, firstPicture: CorePicture, cacheFolderPath: string) {
    mkdirSync(cacheFolderPath, { recursive: true });
    // The recording before may still be finishing; what a crash leaves, the host removes.
    this.#cachePath = createTemporaryPath(path.join(cacheFolderPath, "recording.mp4"));
    this.#encoder = new ClipEncoder(format, firstPicture, (packet) => this.#file.add(packet));
    this.#file = new ClipFile(this.#cachePath, this.#encoder);
  }

  get works(): boolean {
    return this.#encoder.works;
  }

  add(frame: PlayedFrame): void {
    this.#encoder.add(frame);
  }

  /** Gives the recording's length in seconds. */
  async finish(filePath: string): Promise<number> {
    await this.#encoder.finish();
    try {
      const seconds = await this.#file.finish();
      await renamePatiently(this.#cachePath, filePath);
      return seconds;
    } catch (error) {
      await rm(this.#cachePath, { force: true });
      throw error;
    }
  }

  async discard(): Promise<void> {
    this.#encoder.stop();
    await this.#file.discard();
    await rm(this.#cachePath, { force: true });
  }
}
