/*
 * Tests how the battery memory is found inside a core's states and how saves are noticed after a
 * load. A fake core stands in for the real one: it keeps the memory it shows apart from a hidden
 * one that its states are made from. The first test varies the layout of the state, the second
 * plays through loads and saves with a core that hides and one that doesn't.
 */
import { deflateSync } from "node:zlib";
import { expect, test } from "vitest";
import type { LoadedCore } from "../core/loaded-core.ts";
import { BatteryInStates } from "./battery-in-states.ts";

/**
 * The text repeats over 64 bytes, so "old" ends in a lone "o", and its second half starts with
 * "dol" and differs from the first.
 */
const [blank, old, recent] = ["\0", "old", "new"].map((text) => Buffer.alloc(64, text)) as [
  Buffer,
  Buffer,
  Buffer,
];
const otherMemory = Buffer.alloc(1000);

class FakeCore {
  hides = false;
  shown: Buffer;
  #hidden: Buffer | null = null;
  readonly #writeState: (memory: Buffer) => Buffer;

  constructor(memory: Buffer, writeState: (memory: Buffer) => Buffer = Buffer.from) {
    this.shown = Buffer.from(memory);
    this.#writeState = writeState;
  }

  readMemory = () => Buffer.from(this.shown);
  /**
   * Reaches only the shown memory. While the core hides, a mark written here is missing from the
   * state, which is how hiding is detected.
   */
  writeMemory = (_kind: number, content: Buffer) => this.shown.set(content);
  saveState = async () => this.#writeState(this.#hidden ?? this.shown);

  load(memory: Buffer): void {
    if (this.hides) this.#hidden = Buffer.from(memory);
    else this.shown = Buffer.from(memory);
  }

  save(content: string): void {
    (this.#hidden ?? this.shown).write(content);
  }

  stopHiding(): void {
    this.shown = this.#hidden ?? this.shown;
    this.#hidden = null;
  }
}

const find = (core: FakeCore) => BatteryInStates.find(core as unknown as LoadedCore);

// Two marks, a state that ends before the memory does, and a compressed one without the mark all
// make the search give null.
test.each<{ holds: string; isFound: boolean; write: (memory: Buffer) => Buffer }>([
  {
    holds: "the memory among others",
    isFound: true,
    write: (memory) => Buffer.concat([otherMemory, memory, otherMemory]),
  },
  {
    holds: "the game's copy too",
    isFound: true,
    // For blank or old memory an equal copy comes first. Only the last place, at byte 192, changes
    // with the mark.
    write: (memory) => Buffer.concat([old, recent, blank, memory]),
  },
  { holds: "it twice", isFound: false, write: (memory) => Buffer.concat([memory, memory]) },
  { holds: "a part of it", isFound: false, write: (memory) => memory.subarray(0, 32) },
  { holds: "it compressed", isFound: false, write: (memory) => deflateSync(memory) },
])("tells which save a state has that holds $holds: $isFound", async ({ isFound, write }) => {
  for (const memory of [blank, old]) {
    const core = new FakeCore(memory, write);
    const inStates = await find(core);
    // The search writes a mark over the first 16 bytes and must put them back.
    expect(core.shown).toEqual(memory);
    // Has 1000 more bytes in front than the state searched, so the place must be counted from the
    // end.
    const longerState = Buffer.concat([otherMemory, write(old)]);
    const saves = [blank, old, recent, old.subarray(0, 32), old.subarray(32)];
    const answers = saves.map((save) => inStates?.isHeldBy(longerState, save));
    expect(answers).toEqual(
      isFound ? [false, true, false, true, false] : saves.map(() => undefined),
    );
  }
});

test.each([{ hides: true }, { hides: false }])(
  "gives what the game has saved since a load when the core hides it: $hides",
  async ({ hides }) => {
    const core = new FakeCore(recent);
    core.hides = hides;
    const inStates = await find(core);
    const read = async () => {
      const memory = await inStates?.noticeSave({ coreHangs: false });
      return memory?.toString("utf8", 0, 3) ?? null;
    };
    expect(await read()).toBe("new");
    await inStates?.watch(async () => core.load(old));
    // The hiding core's new state has "old", but the load brought that, so it is no save of the
    // game.
    expect(await read()).toBe(hides ? null : "old");
    core.save("1st");
    expect(await read()).toBe("1st");
    // Equals what the load brought, yet counts, because the game has saved "1st" since.
    core.save("old");
    expect(await read()).toBe("old");
    await inStates?.watch(async () => core.load(recent));
    // What is now shown came with the load, so it still gives null until the game saves "2nd".
    core.stopHiding();
    expect(await read()).toBe(hides ? null : "new");
    core.save("2nd");
    expect(await read()).toBe("2nd");
    const failing = async () => {
      // Makes the hiding core hide again although the load fails, so "3rd" is found only if the
      // failed load was compared too.
      core.load(core.shown); // as it was before
      throw new Error("The state is damaged.");
    };
    await expect(inStates?.watch(failing)).rejects.toThrow("damaged");
    core.save("3rd");
    expect(await read()).toBe("3rd");
    // A hanging core can't be asked for a state, so hidden memory gives null, while shown memory
    // can still be read.
    expect(await inStates?.noticeSave({ coreHangs: true })).toEqual(hides ? null : core.shown);
  },
);
