/*
 * Reads a game's discs from a core and changes them, through function addresses that the core
 * hands over in a record. The constructor decodes the record once, and later steps call those
 * addresses by the names and signatures in `discCalls`. The core holds the state of the drive;
 * only the addresses are kept here.
 */
import type { DiscControlSnapshot } from "@retrovane/shared/emulation";
import koffi from "koffi";
import { DiscControl, discCalls, LabelledDiscControl } from "./core-interface.ts";
import type { Pointer } from "./native-memory.ts";

export const noDiscDrive: DiscControlSnapshot = {
  currentImageIndex: 0,
  ejected: false,
  images: [],
  supported: false,
};

/** The drive of a core whose games come on several discs. */
export class DiscDrive {
  readonly #addresses: Partial<Record<keyof typeof discCalls, Pointer | null>>;

  /**
   * `labelled` must tell which record the core gave: the shorter one ends before the last three
   * calls, which then stay undefined.
   */
  constructor(interfaceAddress: Pointer, labelled: boolean) {
    this.#addresses = koffi.decode(interfaceAddress, labelled ? LabelledDiscControl : DiscControl);
  }

  getSnapshot(): DiscControlSnapshot {
    const count: number = this.#call("countImages");
    return {
      currentImageIndex: this.#call("getIndex"),
      ejected: this.#call("isEjected"),
      images: Array.from({ length: count }, (_, imageIndex) => ({
        imageIndex,
        label: this.#readText("getLabel", imageIndex) || `Disc ${imageIndex + 1}`,
        path: this.#readText("getPath", imageIndex),
      })),
      supported: true,
    };
  }

  insert(imageIndex: number): void {
    // Written as a negation so that NaN is turned away as well.
    if (!(imageIndex >= 0 && imageIndex < this.#call("countImages"))) {
      throw new Error(`This game has no disc ${imageIndex + 1}.`);
    }
    this.#call("setEjected", true);
    const changed = this.#call("setIndex", imageIndex);
    // Closes the drive before a refusal is reported, so that the error doesn't skip this step.
    this.#call("setEjected", false);
    if (!changed) throw new Error(`Disc ${imageIndex + 1} could not be inserted.`);
  }

  #readText(call: "getLabel" | "getPath", imageIndex: number): string {
    if (!this.#addresses[call]) return "";
    const text = Buffer.alloc(4096);
    const found = this.#call(call, imageIndex, text, text.length);
    return found ? text.toString("utf8", 0, text.indexOf(0)) : "";
  }

  #call(name: keyof typeof discCalls, ...values: unknown[]) {
    return koffi.call(this.#addresses[name], discCalls[name], ...values);
  }
}
