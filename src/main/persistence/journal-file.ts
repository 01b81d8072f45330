import { appendFile } from "node:fs/promises";
import { readText, writeFileAtomically } from "@retrovane/node-kit/atomic-file";
import { sliceForOthers } from "@retrovane/node-kit/slices";

/** So many lines that hold nothing any more don't matter. */
const toleratedStaleLines = 1_000;

/**
 * Thousands of values by key, of which a few change at a time: those are appended to the file. For
 * what can be found out anew, since the last changes are lost with a power cut.
 */
export class JournalFile<Value> {
  private values?: Promise<Map<string, Value>>;
  private changedKeys = new Set<string>();
  private lineCount = 0;
  private isCurrent = false;
  private lastWrite: Promise<void> = Promise.resolve();

  constructor(
    private readonly resolveFilePath: () => string,
    /** Absent for a stored value that isn't sound. */
    private readonly normalize: (stored: unknown) => Value | undefined,
    /** A file that begins with another text counts as empty. */
    private readonly createHeader: () => string = () => "",
  ) {}

  /** Changed by `set` and `delete` alone. */
  load(): Promise<ReadonlyMap<string, Value>> {
    return this.loadValues();
  }

  async set(key: string, value: Value): Promise<void> {
    (await this.loadValues()).set(key, value);
    this.changedKeys.add(key);
  }

  async delete(key: string): Promise<void> {
    if ((await this.loadValues()).delete(key)) this.changedKeys.add(key);
  }

  /** Never fails: what can't be written now is written next time. */
  save(): Promise<void> {
    this.lastWrite = this.lastWrite.then(async () => {
      if (this.changedKeys.size === 0) return;
      const keys = this.changedKeys;
      this.changedKeys = new Set();
      await this.write(keys).catch(() => {
        this.changedKeys = new Set([...keys, ...this.changedKeys]);
      });
    });
    return this.lastWrite;
  }

  private async write(keys: ReadonlySet<string>): Promise<void> {
    const values = await this.loadValues();
    const staleLines = this.lineCount - values.size;
    const isAppended = this.isCurrent && staleLines <= values.size + toleratedStaleLines;
    const lines = isAppended ? [] : [this.createHeader()];
    for await (const slice of sliceForOthers(isAppended ? keys : values.keys())) {
      for (const key of slice) {
        const value = values.get(key);
        lines.push(JSON.stringify(value === undefined ? [key] : [key, value]));
      }
    }
    const text = lines.join("\n");
    if (isAppended) {
      // A line that a crash cut short spoils no other.
      await appendFile(this.resolveFilePath(), `\n${text}`);
      this.lineCount += lines.length;
    } else {
      await writeFileAtomically(this.resolveFilePath(), text, { backup: false });
      this.lineCount = values.size;
      this.isCurrent = true;
    }
  }

  private loadValues(): Promise<Map<string, Value>> {
    this.values ??= this.read();
    return this.values;
  }

  private async read(): Promise<Map<string, Value>> {
    const values = new Map<string, Value>();
    const text = await readText(this.resolveFilePath()).catch(() => "");
    const [header, ...lines] = text.split("\n");
    if (text === "" || header !== this.createHeader()) return values;
    for await (const slice of sliceForOthers(lines)) {
      for (const line of slice) this.readLine(line, values);
    }
    this.lineCount = lines.length;
    this.isCurrent = true;
    return values;
  }

  private readLine(line: string, values: Map<string, Value>): void {
    try {
      const [key, stored] = JSON.parse(line);
      const value = this.normalize(stored);
      if (value === undefined) values.delete(key);
      else values.set(key, value);
    } catch {}
  }
}
