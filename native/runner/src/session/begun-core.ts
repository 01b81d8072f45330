import { readdir, readFile, rm } from "node:fs/promises";
import path from "node:path";
import { writeFileAtomically } from "@retrovane/node-kit/atomic-file";
import { autosaveSaveStateSlotId } from "@retrovane/shared/emulation";
import type { BegunCore, CoreFile } from "../core/core-files.ts";

/** Lies beside what the game saves. */
export const begunCoreFileName = "core.txt";
/** Names the core that played last, if that only stood in. */
export const standInFileName = "stand-in.txt";

/** States fit only the core that wrote them, so a game stays with the one that it was begun with. */
export class BegunCoreNote {
  /** Null for a game that has nothing to lose. */
  readonly begunCore: BegunCore | null;
  readonly #saveFolderPath: string;
  readonly #lastStandInName: string | undefined;
  #coreName: string | undefined;
  #missingCoreName: string | undefined;
  #writtenName: string | undefined;
  /** The game's states are those of the core that plays it. */
  #isDue = false;
  #isWorthKeeping: boolean;

  static async read(saveFolderPath: string): Promise<BegunCoreNote> {
    // Read at another time it may name a core, whose states no other takes.
    const [name, standInName] = await Promise.all(
      [begunCoreFileName, standInFileName].map((fileName) =>
        readFile(path.join(saveFolderPath, fileName), "utf8").catch(ignoreMissing),
      ),
    );
    const isBegun = (await readdir(saveFolderPath).catch(ignoreMissing)) !== undefined;
    return new BegunCoreNote(saveFolderPath, isBegun ? { name: name?.trim() } : null, standInName);
  }

  private constructor(
    saveFolderPath: string,
    begunCore: BegunCore | null,
    lastStandInName: string | undefined,
  ) {
    this.#saveFolderPath = saveFolderPath;
    this.#lastStandInName = lastStandInName;
    this.#writtenName = begunCore?.name;
    this.begunCore = begunCore;
    this.#isWorthKeeping = begunCore !== null;
  }

  /** The core that the game goes on with once it is back. */
  get missingCoreName(): string | undefined {
    return this.#isDue ? undefined : this.#missingCoreName;
  }

  /** Whether another core played the game last, which may store the same save in its own way. */
  isChange({ name, standsInFor = name }: CoreFile): boolean {
    return name !== (this.#lastStandInName ?? standsInFor);
  }

  /** Also starts the game when there is no room for a note. One that stands in takes nothing over yet. */
  async begin({ name, standsInFor }: CoreFile): Promise<void> {
    this.#coreName = name;
    this.#missingCoreName = standsInFor;
    this.#isDue = !standsInFor;
    await this.#write();
    const standInPath = path.join(this.#saveFolderPath, standInFileName);
    const noting = standsInFor
      ? writeFileAtomically(standInPath, name, { backup: false })
      : rm(standInPath, { force: true });
    await noting.catch(() => {});
  }

  /**
   * To be told of each state that lies in its file. The game goes on with a core that stands in once
   * the player has saved a state with it. An autosave alone takes no other states from the player.
   */
  async keep(slotId: string, stateFilePath: string): Promise<void> {
    this.#isWorthKeeping = true;
    this.#isDue ||= slotId !== autosaveSaveStateSlotId || !(await hasOtherStates(stateFilePath));
    await this.#write();
  }

  async #write(): Promise<void> {
    const name = this.#coreName;
    if (!name || !this.#isDue || name === this.#writtenName) return;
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

/** Beside it or, from older versions, in the folder above. Those that can't be listed may be there. */
async function hasOtherStates(stateFilePath: string): Promise<boolean> {
  const { base, dir } = path.parse(stateFilePath);
  const lists = Promise.all([dir, path.dirname(dir)].map((folderPath) => readdir(folderPath)));
  const names = await lists.catch(() => null);
  return !names || names.flat().some((name) => name.endsWith(".ss") && name !== base);
}

function ignoreMissing(error: NodeJS.ErrnoException): undefined {
  if (!["ENOENT", "ENOTDIR"].includes(String(error.code))) throw error;
}
