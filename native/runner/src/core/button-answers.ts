import type { LibraryHandle } from "koffi";
import { allButtons, Device } from "./core-interface.ts";
import type { FrameInput } from "./loaded-core.ts";
import { type Pointer, writeMemory } from "./native-memory.ts";
import { loadNativePart } from "./native-parts.ts";

/** The sizes of `answers` in button-answers.c, over which the whole table is written. */
const ports = 4;
const devices = 8;
const indexes = 3;
const ids = [...Array(16).keys(), allButtons];

/** Answers cores on their own thread; what is asked and told are the same as of `FrameInput`. */
export class ButtonAnswers {
  /** To be handed to cores, which call them. */
  readonly answer: Pointer;
  readonly ignore: Pointer;
  readonly #table: Pointer;
  readonly #library: LibraryHandle;
  readonly #answers = new Int16Array(ports * devices * indexes * ids.length);

  static open(folderPath?: string): ButtonAnswers | null {
    const library = loadNativePart("button-answers", folderPath);
    return library && new ButtonAnswers(library);
  }

  private constructor(library: LibraryHandle) {
    this.#library = library;
    this.answer = this.#library.symbol("answer");
    this.ignore = this.#library.symbol("ignore");
    this.#table = this.#library.symbol("answers");
  }

  write(input: FrameInput): void {
    for (const device of [Device.joypad, Device.analog, Device.pointer]) {
      for (let port = 0; port < ports; port++) {
        for (let index = 0; index < indexes; index++) {
          const start = ((port * devices + device) * indexes + index) * ids.length;
          for (const [place, id] of ids.entries()) {
            this.#answers[start + place] = input.read(port, device, index, id);
          }
        }
      }
    }
    writeMemory(this.#table, new Uint8Array(this.#answers.buffer));
  }
}
