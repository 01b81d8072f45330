import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import path from "node:path";

/** Contents too large for a record, by names without a slash. Without a folder they end with the program. */
export class StoredFiles {
  readonly #contents = new Map<string, Buffer>();

  constructor(private readonly folder: string | undefined) {}

  write(name: string, content: Buffer): void {
    if (!this.folder) {
      this.#contents.set(name, content);
      return;
    }
    mkdirSync(this.folder, { recursive: true });
    writeFileSync(path.join(this.folder, name), content);
  }

  read(name: string): Buffer {
    if (this.folder) return readFileSync(path.join(this.folder, name));
    return this.#contents.get(name) ?? Buffer.alloc(0);
  }

  remove(name: string): void {
    if (this.folder) rmSync(path.join(this.folder, name), { force: true });
    this.#contents.delete(name);
  }
}
