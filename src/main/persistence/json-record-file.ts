import { stat } from "node:fs/promises";
import { setImmediate } from "node:timers/promises";
import {
  createBackupFilePath,
  isMissingOrBroken,
  readJsonFile,
  writeJsonFileAtomically,
} from "@retrovane/node-kit/atomic-file";
import { renamePatiently } from "@retrovane/node-kit/held-files";
import { letOthersRun } from "@retrovane/node-kit/slices";
import { isRecord } from "../settings/members.ts";

const unfinishedUpdates = new Set<Promise<unknown>>();

/** The application ends only once this has. It gives a promise that never fails. */
export function finishBeforeEnd(update: Promise<unknown>): Promise<unknown> {
  const end: Promise<unknown> = update.catch(() => {}).then(() => unfinishedUpdates.delete(end));
  unfinishedUpdates.add(end);
  return end;
}

/** For the end of the application, which would drop what isn't written yet. */
export async function finishRecordUpdates(): Promise<void> {
  do {
    await Promise.all(unfinishedUpdates);
    // One update may lead to the next.
    await setImmediate();
  } while (unfinishedUpdates.size > 0);
}

/**
 * One record file: read through one guard, changed by one update at a time.
 * `normalize` makes sound content of any stored value, and the default content of `undefined`.
 */
export class JsonRecordFile<Content extends object> {
  private updates: Promise<unknown> = Promise.resolve();
  /** Thousands of entries aren't worth parsing again as long as the file stays the same. */
  private known?: { content: Content; stamp: string };

  constructor(
    private readonly resolveFilePath: () => string,
    private readonly normalize: (stored: unknown) => Content,
    /** A stored value without any of them, or that fails, is no such record: the backup counts then. */
    private readonly members: readonly (keyof Content & string)[] | ((stored: unknown) => boolean),
  ) {}

  get filePath(): string {
    return this.resolveFilePath();
  }

  /** Never fails: what can't be read gives the default content. */
  read(): Promise<Content> {
    return this.load(() => true);
  }

  /** As the updates asked for until now leave it. Fails when the file can't be read for now. */
  readInTurn(): Promise<Content> {
    return this.update((current) => current);
  }

  async write(content: Content): Promise<void> {
    await writeJsonFileAtomically(this.filePath, content, async () => {
      if (this.known && this.known.stamp === (await this.readStamp())) return true;
      if (await this.isSound(this.filePath)) return true;
      await keepDamagedFile(this.filePath);
      const backupPath = createBackupFilePath(this.filePath);
      if (!(await this.isSound(backupPath))) await keepDamagedFile(backupPath);
      return false;
    });
    const stamp = await this.readStamp();
    this.known = stamp ? { content: this.normalize(content), stamp } : undefined;
  }

  /** Runs after every earlier update; returning the content it was given writes nothing. */
  update(change: (current: Content) => Content | Promise<Content>): Promise<Content> {
    const update = this.updates.then(async () => {
      const current = await this.load(isMissingOrBroken);
      const changed = await change(current);
      if (changed !== current) await this.write(changed);
      return changed;
    });
    this.updates = finishBeforeEnd(update);
    return update;
  }

  private readonly isRecord = (stored: unknown): boolean =>
    typeof this.members === "function"
      ? this.members(stored)
      : isRecord(stored) && this.members.some((name) => name in stored);

  private async isSound(filePath: string): Promise<boolean> {
    return this.isRecord(await readJsonFile(filePath).catch(() => undefined));
  }

  /**
   * The stored value, else its backup, else the default content when neither exists or is sound. Any
   * failure that isn't passable (a locked file, too many open files) is thrown: an update must not
   * write defaults over good data.
   */
  private async load(isPassable: (error: unknown) => boolean): Promise<Content> {
    const stamp = await this.readStamp();
    if (stamp && stamp === this.known?.stamp) return this.known.content;
    for (const candidate of [this.filePath, createBackupFilePath(this.filePath)]) {
      try {
        const stored = await readJsonFile(candidate);
        if (!this.isRecord(stored)) continue;
        // Parsing a large record has taken long enough.
        await letOthersRun();
        const content = this.normalize(stored);
        if (stamp && candidate === this.filePath) this.known = { content, stamp };
        return content;
      } catch (error) {
        if (!isPassable(error)) throw error;
      }
    }
    return this.normalize(undefined);
  }

  private async readStamp(): Promise<string | undefined> {
    const status = await stat(this.filePath).catch(() => undefined);
    return status && [status.ino, status.size, status.mtimeMs, status.ctimeMs].join();
  }
}

/**
 * Much of it may still be rescued. Of several only the largest stays: a disk that fails may damage a
 * record again and again.
 */
async function keepDamagedFile(filePath: string): Promise<void> {
  const keptPath = `${filePath}.damaged`;
  const size = await readSize(filePath);
  if (size === undefined) return;
  if (size >= ((await readSize(keptPath)) ?? 0)) await renamePatiently(filePath, keptPath);
  console.warn(`${filePath} is damaged. What can be rescued of it is in ${keptPath}.`);
}

/** Absent when there is no such file. */
function readSize(filePath: string): Promise<number | undefined> {
  return stat(filePath).then(
    (status) => status.size,
    (error) => {
      if (!isMissingOrBroken(error)) throw error;
      return undefined;
    },
  );
}
