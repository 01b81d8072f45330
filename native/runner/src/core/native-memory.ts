import koffi from "koffi";

const libc = koffi.load(process.platform === "win32" ? "msvcrt.dll" : null);
const copy = libc.func("memcpy", "void *", [
  koffi.out(koffi.pointer("void")),
  "const void *",
  "size_t",
]);

/** An address in the core's memory. */
export type Pointer = bigint;

export function readMemory(from: Pointer, target: Uint8Array, length = target.length): void {
  copy(target, from, length);
}

export function writeMemory(to: Pointer, data: Uint8Array): void {
  copy(to, data, data.length);
}

/** Texts whose addresses a core may keep as long as it runs. */
export class NativeTexts {
  #addresses = new Map<string, Pointer>();

  address(text: string): Pointer {
    let address = this.#addresses.get(text);
    if (address === undefined) {
      const bytes = Buffer.from(`${text}\0`);
      address = koffi.alloc("char", bytes.length) as Pointer;
      writeMemory(address, bytes);
      this.#addresses.set(text, address);
    }
    return address;
  }

  free(): void {
    for (const address of this.#addresses.values()) koffi.free(address);
    this.#addresses.clear();
  }
}
