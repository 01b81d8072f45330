import { mkdir, readFile, stat, utimes } from "node:fs/promises";
import path from "node:path";
import { writeFileAtomically } from "@retrovane/node-kit/atomic-file";
import { findSystemReason } from "@retrovane/node-kit/system-reason";
import { MemoryKind } from "../core/core-interface.ts";
import type { LoadedCore } from "../core/loaded-core.ts";
import { BatteryInStates } from "./battery-in-states.ts";
import { isClock, keepSaveCopy, listSaves } from "./save-copies.ts";

const batteryFileName = "battery.srm";

interface FinishOptions {
  coreHangs?: boolean;
  stateDate?: Date;
}

interface FileContent {
  /** Null for what the game has left as it is. */
  content: Buffer | null;
  name: string;
}

/** Told of a failure once, however often writing is tried again, and null once that works. */
export type SaveReport = (failure: Error | null) => void;

/** What a cartridge's battery keeps: put back when a game starts, and written whenever it changes. */
export class BatterySaves {
  readonly #core: LoadedCore;
  readonly #folderPath: string;
  readonly #report: SaveReport;
  readonly #written = new Map<string, Buffer>();
  readonly #fileLengths = new Map<string, number>();
  #clockFileName = "clock.rtc";
  /** Null once somebody has played: what a game writes before that is no save of the player's. */
  #saveAtStart: Buffer | null = null;
  /** Looked for before the session's first load. */
  #inStates: BatteryInStates | null | undefined;
  #writing: Promise<void> | null = null;
  #hasFailed = false;

  constructor(core: LoadedCore, folderPath: string, report: SaveReport) {
    this.#core = core;
    this.#folderPath = folderPath;
    this.#report = report;
  }

  async restore(): Promise<void> {
    await mkdir(this.#folderPath, { recursive: true });
    await this.#chooseClockFile();
    for (const { kind, name } of this.#files) {
      const content = await readFile(path.join(this.#folderPath, name)).catch(ignoreMissingFile);
      if (content) this.#core.writeMemory(kind, content);
      // Some clocks only remember when the game was first started: that is worth keeping at once.
      if (content || kind === MemoryKind.battery) {
        const memory = this.#core.readMemory(kind);
        this.#written.set(name, content && content.length > memory.length ? content : memory);
        this.#fileLengths.set(name, content?.length ?? 0);
      }
      if (kind === MemoryKind.battery) this.#saveAtStart = content;
    }
  }

  /** To be told once a player does something. */
  notePlay(): void {
    this.#saveAtStart = null;
  }

  /** Cheap when nothing changed. The next frame may run once this resolves; the disk takes longer. */
  async writeChanges(): Promise<void> {
    if (this.#writing) return;
    const contents = this.#readContents();
    this.#writing = this.#writeChangedFiles(contents)
      .catch(() => {})
      .finally(() => {
        this.#writing = null;
      });
    await contents.catch(() => {}); // has been reported
  }

  /** Resolves once everything is on the disk. What a state brought back is as old as that state. */
  async finish({ coreHangs = false, stateDate }: FinishOptions = {}): Promise<void> {
    await this.#writing;
    await this.#writeChangedFiles(this.#readContents(coreHangs), stateDate);
  }

  /** Nothing may take back what the game saved before this is done. */
  async keepCopy(): Promise<void> {
    await keepSaveCopy(this.#folderPath).catch((cause) => {
      throw new Error(`The game's own save could not be kept: ${explain(cause)}.`, { cause });
    });
  }

  /** Loads a state, after a copy if it replaces what the game has saved. */
  async loadState(state: Buffer, load: () => Promise<void>): Promise<void> {
    if (this.#inStates === undefined) this.#inStates = await BatteryInStates.find(this.#core);
    if (!(await this.#isHeldBy(state).catch(() => false))) await this.keepCopy();
    this.notePlay();
    await (this.#inStates?.watch(load) ?? load());
  }

  /** Can't be told of what cores save by themselves, such as memory cards. */
  async #isHeldBy(state: Buffer): Promise<boolean> {
    const written = this.#written.get(batteryFileName);
    const newestSave = written?.subarray(0, this.#fileLengths.get(batteryFileName));
    const save = this.#saveAtStart ?? newestSave;
    if (!save || !this.#inStates?.isHeldBy(state, save)) return false;
    const names = await listSaves(this.#folderPath);
    return names.every((name) => name === batteryFileName || isClock(name));
  }

  get #files() {
    return [
      { kind: MemoryKind.battery, name: batteryFileName },
      { kind: MemoryKind.clock, name: this.#clockFileName },
    ];
  }

  /** A core stands still for long with the clock of another, whose size tells it. Each keeps its own. */
  async #chooseClockFile(): Promise<void> {
    const filePath = path.join(this.#folderPath, this.#clockFileName);
    const file = await stat(filePath).catch(ignoreMissingFile);
    const { length } = this.#core.readMemory(MemoryKind.clock);
    if (file && length > 0 && file.size !== length) this.#clockFileName = `clock-${length}.rtc`;
  }

  /** All belong to one moment, as no frame runs meanwhile. */
  #readContents(coreHangs = false): Promise<FileContent[]> {
    const readings = this.#files.map(async ({ kind, name }) => {
      const inStates = kind === MemoryKind.battery ? this.#inStates : null;
      const content = inStates ? inStates.noticeSave({ coreHangs }) : this.#core.readMemory(kind);
      return { content: await content, name };
    });
    return Promise.all(readings);
  }

  async #writeChangedFiles(reading: Promise<FileContent[]>, date?: Date): Promise<void> {
    try {
      for (const { content, name } of await reading) {
        const written = this.#written.get(name);
        if (!content?.length || written?.subarray(0, content.length).equals(content)) continue;
        // A core learns from the game's first accesses how much memory there is, and may show less
        // at first than an earlier start has filled.
        const rest = written?.subarray(content.length, this.#fileLengths.get(name)) ?? [];
        const whole = Buffer.concat([content, Buffer.from(rest)]);
        const filePath = path.join(this.#folderPath, name);
        await writeFileAtomically(filePath, whole, { backup: false });
        if (date) await utimes(filePath, date, date);
        this.#written.set(name, whole);
        this.#fileLengths.set(name, whole.length);
      }
      if (this.#hasFailed) this.#report(null);
      this.#hasFailed = false;
    } catch (cause) {
      const reason = explain(cause as Error);
      const error = new Error(`The game's save data could not be written: ${reason}.`, { cause });
      if (!this.#hasFailed) this.#report(error);
      this.#hasFailed = true;
      throw error;
    }
  }
}

function ignoreMissingFile(error: NodeJS.ErrnoException): null {
  if (error.code === "ENOENT") return null;
  throw error;
}

function explain(cause: Error): string {
  return findSystemReason(cause) ?? cause.message;
}
