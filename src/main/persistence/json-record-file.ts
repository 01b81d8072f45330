import { setImmediate } from "node:timers/promises";
import {
  createBackupFilePath,
  readJsonFile,
  readJsonFileWithBackup,
  writeJsonFileAtomically,
} from "./atomic-file.ts";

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
export class JsonRecordFile<Content> {
  private updates: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly resolveFilePath: () => string,
    private readonly normalize: (stored: unknown) => Content,
  ) {}

  get filePath(): string {
    return this.resolveFilePath();
  }

  /** Never fails: what can't be read gives the default content. */
  async read(): Promise<Content> {
    return this.normalize(await readJsonFileWithBackup(this.filePath).catch(() => undefined));
  }

  async write(content: Content): Promise<void> {
    await writeJsonFileAtomically(this.filePath, content);
  }

  /** Runs after every earlier update; returning the content it was given writes nothing. */
  update(change: (current: Content) => Content | Promise<Content>): Promise<Content> {
    const update = this.updates.then(async () => {
      const current = this.normalize(await readStoredValue(this.filePath));
      const changed = await change(current);
      if (changed !== current) await this.write(changed);
      return changed;
    });
    const end: Promise<unknown> = update.catch(() => {}).then(() => unfinishedUpdates.delete(end));
    unfinishedUpdates.add(end);
    this.updates = end;
    return update;
  }
}

/**
 * The stored value, its backup, or `undefined` when neither exists or parses. Any other failure
 * (a locked file, too many open files) is thrown: an update must not write defaults over good data.
 */
async function readStoredValue(filePath: string): Promise<unknown> {
  for (const candidate of [filePath, createBackupFilePath(filePath)]) {
    try {
      return await readJsonFile(candidate);
    } catch (error) {
      if (!isMissingOrBroken(error)) throw error;
    }
  }
  return undefined;
}

function isMissingOrBroken(error: unknown): boolean {
  return error instanceof SyntaxError || (error as NodeJS.ErrnoException).code === "ENOENT";
}
