import { randomBytes } from "node:crypto";
import { MemoryKind } from "../core/core-interface.ts";
import type { LoadedCore } from "../core/loaded-core.ts";

const markLength = 16;
/** Taking a larger one holds up the game's frames. */
const largestStateDuringPlay = 2 * 1024 * 1024;

/**
 * The battery memory as a core's states hold it. After a load, some cores go on showing the memory
 * from before until the game pauses its writing: until then, only a new state has what it saved.
 */
export class BatteryInStates {
  readonly #core: LoadedCore;
  /** States may differ in length before the memory, but not behind it. */
  readonly #bytesBehind: number;
  #mayHide: boolean;
  /** What the core showed after the load, and what that brought, until the game saves. */
  #hidingLoad: { brought: Buffer | null; shown: Buffer } | null = null;

  /**
   * Null unless exactly one place holds it: a compressed state has none. A mark tells the place from
   * blank memory and from the game's own copy. A load must follow, as some cores play on to save.
   */
  static async find(core: LoadedCore): Promise<BatteryInStates | null> {
    const memory = core.readMemory(MemoryKind.battery);
    if (memory.length < markLength) return null;
    const mark = randomBytes(markLength);
    const state = await saveMarkedState(core, mark);
    const start = state.indexOf(mark);
    const end = start + memory.length;
    const isOnlyPlace = start >= 0 && state.indexOf(mark, start + 1) < 0;
    const isWhole = state.subarray(start + markLength, end).equals(memory.subarray(markLength));
    if (!isOnlyPlace || !isWhole) return null;
    return new BatteryInStates(core, state.length - end, state.length <= largestStateDuringPlay);
  }

  private constructor(core: LoadedCore, bytesBehind: number, mayHide: boolean) {
    this.#core = core;
    this.#bytesBehind = bytesBehind;
    this.#mayHide = mayHide;
  }

  /** A save may be shorter than the memory, or longer than the core shows it before the first frame. */
  isHeldBy(state: Buffer, save: Buffer): boolean {
    const { length } = this.#core.readMemory(MemoryKind.battery);
    const memory = this.#read(state, Math.max(length, save.length));
    return memory.subarray(0, save.length).equals(save);
  }

  /** Finds out whether the core hides the memory from this load on, also if it fails. */
  async watch(load: () => Promise<void>): Promise<void> {
    if (!this.#mayHide) return load();
    await load().finally(() => this.#compare());
    await load(); // the core may have played on meanwhile
  }

  /** Gives what the game has saved, or null until it first does since a load, which is remembered. */
  async noticeSave({ coreHangs }: { coreHangs: boolean }): Promise<Buffer | null> {
    const shown = this.#core.readMemory(MemoryKind.battery);
    const load = this.#hidingLoad;
    if (!load) return shown;
    const isHidden = startAlike(shown, load.shown);
    if (isHidden && coreHangs) return null;
    const content = isHidden ? this.#read(await this.#core.saveState(), shown.length) : shown;
    // The core may show this without a save of the game, which then takes no newer one's place.
    if (load.brought && startAlike(content, load.brought)) return null;
    if (isHidden) load.brought = null;
    else this.#hidingLoad = null;
    return content;
  }

  async #compare(): Promise<void> {
    const shown = this.#core.readMemory(MemoryKind.battery);
    const mark = randomBytes(markLength);
    const brought = this.#read(await saveMarkedState(this.#core, mark), shown.length);
    this.#mayHide = !startAlike(brought, mark);
    this.#hidingLoad = this.#mayHide ? { brought, shown } : null;
  }

  #read(state: Buffer, length: number): Buffer {
    const end = state.length - this.#bytesBehind;
    return state.subarray(Math.max(0, end - length), end);
  }
}

async function saveMarkedState(core: LoadedCore, mark: Buffer): Promise<Buffer> {
  const covered = core.readMemory(MemoryKind.battery).subarray(0, mark.length);
  core.writeMemory(MemoryKind.battery, mark);
  try {
    return await core.saveState();
  } finally {
    core.writeMemory(MemoryKind.battery, covered);
  }
}

/** Cores learn from the game's first accesses how much memory there is. */
function startAlike(a: Buffer, b: Buffer): boolean {
  const length = Math.min(a.length, b.length);
  return a.subarray(0, length).equals(b.subarray(0, length));
}
