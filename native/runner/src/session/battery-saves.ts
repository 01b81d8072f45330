import { mkdir, readFile, utimes } from "node:fs/promises";
import path from "node:path";
import { writeFileAtomically } from "@retrovane/node-kit/atomic-file";
import { findSystemReason } from "@retrovane/node-kit/system-reason";
import { MemoryKind } from "../core/core-interface.ts";
import type { LoadedCore } from "../core/loaded-core.ts";
import { keepSaveCopy } from "./save-copies.ts";

const files = [
  { kind: MemoryKind.battery, name: "battery.srm" },
  { kind: MemoryKind.clock, name: "clock.rtc" },
];

/** Told of a failure once, however often writing is tried again, and null once that works. */
export type SaveReport = (failure: Error | null) => void;

/** What a cartridge's battery keeps: put back when a game starts, and written whenever it changes. */
export class BatterySaves {
  readonly #core: LoadedCore;
  readonly #folderPath: string;
  readonly #report: SaveReport;
  readonly #written = new Map<string, Buffer>();
  readonly #fileLengths = new Map<string, number>();
  #writing: Promise<void> | null = null;
  #hasFailed = false;

  constructor(core: LoadedCore, folderPath: string, report: SaveReport) {
    this.#core = core;
    this.#folderPath = folderPath;
    this.#report = report;
  }

  async restore(): Promise<void> {
    await mkdir(this.#folderPath, { recursive: true });
    for (const { kind, name } of files) {
      const content = await readFile(path.join(this.#folderPath, name)).catch(ignoreMissingFile);
      if (content) this.#core.writeMemory(kind, content);
      // Some clocks only remember when the game was first started: that is worth keeping at once.
      if (content || kind === MemoryKind.battery) {
        const memory = this.#core.readMemory(kind);
        this.#written.set(name, content && content.length > memory.length ? content : memory);
        this.#fileLengths.set(name, content?.length ?? 0);
      }
    }
  }

  /** Cheap when nothing changed; never waits for the disk. */
  writeChanges(): void {
    this.#writing ??= this.#writeChangedFiles()
      .catch(() => {})
      .finally(() => {
        this.#writing = null;
      });
  }

  /** Resolves once everything is on the disk. What a state brought back is as old as that state. */
  async finish(stateDate?: Date): Promise<void> {
    await this.#writing;
    await this.#writeChangedFiles(stateDate);
  }

  /** Nothing may take back what the game saved before this is done. */
  async keepCopy(): Promise<void> {
    await keepSaveCopy(this.#folderPath).catch((cause) => {
      throw new Error(`The game's own save could not be kept: ${explain(cause)}.`, { cause });
    });
  }

  async #writeChangedFiles(date?: Date): Promise<void> {
    // All are read before the first wait, so that they belong to one moment.
    const contents = files.map(({ kind, name }) => ({
      content: this.#core.readMemory(kind),
      name,
    }));
    try {
      for (const { content, name } of contents) {
        const written = this.#written.get(name);
        if (content.length === 0 || written?.subarray(0, content.length).equals(content)) continue;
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
