import { readdir, readFile, rm, writeFile } from "node:fs/promises";
import path from "node:path";
import type { BegunCore } from "../core/core-files.ts";

/** Lies beside what the game saves. */
export const begunCoreFileName = "core.txt";

/** States fit only the core that wrote them, so a game stays with the one that it was begun with. */
export class BegunCoreNote {
  /** Null for a game that has nothing to lose. */
  readonly begunCore: BegunCore | null;
  readonly #saveFolderPath: string;
  #isWorthKeeping: boolean;

  static async read(saveFolderPath: string): Promise<BegunCoreNote> {
    const filePath = path.join(saveFolderPath, begunCoreFileName);
    const name = await readFile(filePath, "utf8").catch(() => undefined);
    const isBegun = (await readdir(saveFolderPath).catch(() => null)) !== null;
    return new BegunCoreNote(saveFolderPath, isBegun ? { name: name?.trim() } : null);
  }

  private constructor(saveFolderPath: string, begunCore: BegunCore | null) {
    this.#saveFolderPath = saveFolderPath;
    this.begunCore = begunCore;
    this.#isWorthKeeping = begunCore !== null;
  }

  /** Also starts the game when there is no room for the note. */
  async write(coreName: string): Promise<void> {
    if (coreName === this.begunCore?.name) return;
    await writeFile(path.join(this.#saveFolderPath, begunCoreFileName), coreName).catch(() => {});
  }

  /** There is a state now. */
  keep(): void {
    this.#isWorthKeeping = true;
  }

  /** A game that was only looked at gets whichever core is best the next time. */
  async forgetUnused(): Promise<void> {
    if (this.#isWorthKeeping) return;
    const names = await readdir(this.#saveFolderPath).catch(() => []);
    if (names.some((name) => name !== begunCoreFileName)) return;
    await rm(this.#saveFolderPath, { force: true, recursive: true }).catch(() => {});
  }
}
