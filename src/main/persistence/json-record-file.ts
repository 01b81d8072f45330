import { setImmediate } from "node:timers/promises";
import { isRecord } from "../settings/members.ts";
import { createBackupFilePath, readJsonFile, writeJsonFileAtomically } from "./atomic-file.ts";

const unfinishedUpdates = new Set<Promise<unknown>>();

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

  constructor(
    private readonly resolveFilePath: () => string,
    private readonly normalize: (stored: unknown) => Content,
    /** A stored value without any of them is no such record: the backup counts then. */
    private readonly memberNames: readonly (keyof Content & string)[],
  ) {}

  get filePath(): string {
    return this.resolveFilePath();
  }

  /** Never fails: what can't be read gives the default content. */
  async read(): Promise<Content> {
    return this.normalize(await this.readStored(() => true));
  }

  /** As the updates asked for until now leave it. Fails when the file can't be read for now. */
  readInTurn(): Promise<Content> {
    return this.update((current) => current);
  }

  async write(content: Content): Promise<void> {
    await writeJsonFileAtomically(this.filePath, content, this.isRecord);
  }

  /** Runs after every earlier update; returning the content it was given writes nothing. */
  update(change: (current: Content) => Content | Promise<Content>): Promise<Content> {
    const update = this.updates.then(async () => {
      const current = this.normalize(await this.readStored());
      const changed = await change(current);
      if (changed !== current) await this.write(changed);
      return changed;
    });
    const end: Promise<unknown> = update.catch(() => {}).then(() => unfinishedUpdates.delete(end));
    unfinishedUpdates.add(end);
    this.updates = end;
    return update;
  }

  private readonly isRecord = (stored: unknown): boolean =>
    isRecord(stored) && this.memberNames.some((name) => name in stored);

  /**
   * The stored value, its backup, or `undefined` when neither exists or is sound. Any other failure
   * (a locked file, too many open files) is thrown: an update must not write defaults over good data.
   */
  private async readStored(isPassable = isMissingOrBroken): Promise<unknown> {
    for (const candidate of [this.filePath, createBackupFilePath(this.filePath)]) {
      try {
        const stored = await readJsonFile(candidate);
        if (this.isRecord(stored)) return stored;
      } catch (error) {
        if (!isPassable(error)) throw error;
      }
    }
    return undefined;
  }
}

function isMissingOrBroken(error: unknown): boolean {
  return error instanceof SyntaxError || (error as NodeJS.ErrnoException).code === "ENOENT";
}
