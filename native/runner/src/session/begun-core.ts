import { readdir, readFile, rm } from "node:fs/promises";
import path from "node:path";
import { writeFileAtomically } from "@retrovane/node-kit/atomic-file";
import type { BegunCore } from "../core/core-files.ts";

/** Lies beside what the game saves. */
export const begunCoreFileName = "core.txt";

/** States fit only the core that wrote them, so a game stays with the one that it was begun with. */
export class BegunCoreNote {
  /** Null for a game that has nothing to lose. */
  readonly begunCore: BegunCore | null;
  readonly #saveFolderPath: string;
  #coreName: string | undefined;
  #writtenName: string | undefined;
  #isWorthKeeping: boolean;

  static async read(saveFolderPath: string): Promise<BegunCoreNote> {
    const filePath = path.join(saveFolderPath, begunCoreFileName);
    // Read at another time it may name a core, whose states no other takes.
    const name = await readFile(filePath, "utf8").catch(ignoreMissing);
    const isBegun = (await readdir(saveFolderPath).catch(ignoreMissing)) !== undefined;
    return new BegunCoreNote(saveFolderPath, isBegun ? { name: name?.trim() } : null);
  }

  private constructor(saveFolderPath: string, begunCore: BegunCore | null) {
    this.#saveFolderPath = saveFolderPath;
    this.#writtenName = begunCore?.name;
    this.begunCore = begunCore;
    this.#isWorthKeeping = begunCore !== null;
  }

  /** Also starts the game when there is no room for the note. */
  async write(coreName: string): Promise<void> {
    this.#coreName = coreName;
    await this.#write();
  }

  /** There is a state now, which no other core takes. */
  async keep(): Promise<void> {
    this.#isWorthKeeping = true;
    await this.#write();
  }

  async #write(): Promise<void> {
    const name = this.#coreName;
    if (!name || name === this.#writtenName) return;
    const filePath = path.join(this.#saveFolderPath, begunCoreFileName);
    try {
      await writeFileAtomically(filePath, name, { backup: false });
      this.#writtenName = name;
    } catch {} // the next state tries again
  }

  /** A game that was only looked at gets whichever core is best the next time. */
  async forgetUnused(): Promise<void> {
    if (this.#isWorthKeeping) return;
    const names = await readdir(this.#saveFolderPath).catch(() => null);
    if (!names || names.some((name) => name !== begunCoreFileName)) return;
    await rm(this.#saveFolderPath, { force: true, recursive: true }).catch(() => {});
  }
}

function ignoreMissing(error: NodeJS.ErrnoException): undefined {
  if (!["ENOENT", "ENOTDIR"].includes(String(error.code))) throw error;
}
