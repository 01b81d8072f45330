import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import path from "node:path";

/**
 * What a service remembers. With a folder it lies in a file there, which may be edited at any time;
 * without one it ends with the program.
 */
export class StoredRecord<Content> {
  constructor(
    private readonly folder: string | undefined,
    private readonly name: string,
    private content: Content,
  ) {}

  get value(): Content {
    const { filePath } = this;
    if (filePath && existsSync(filePath)) this.content = JSON.parse(readFileSync(filePath, "utf8"));
    return this.content;
  }

  set value(content: Content) {
    this.content = content;
    const { filePath } = this;
    if (!filePath) return;
    mkdirSync(path.dirname(filePath), { recursive: true });
    writeFileSync(`${filePath}.new`, JSON.stringify(content, null, 2));
    renameSync(`${filePath}.new`, filePath);
  }

  private get filePath(): string | undefined {
    return this.folder && path.join(this.folder, `${this.name}.json`);
  }
}
