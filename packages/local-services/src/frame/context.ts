import path from "node:path";
import { MovableClock } from "./movable-clock.ts";
import { StoredFiles } from "./stored-files.ts";
import { StoredRecord } from "./stored-record.ts";

/** What every service may use. */
export class ServiceContext {
  readonly clock = new MovableClock();

  /** `folder` keeps what people store; without one it ends with the program. */
  constructor(private readonly folder?: string) {}

  createRecord<Content>(name: string, initial: Content): StoredRecord<Content> {
    return new StoredRecord(this.folder, name, initial);
  }

  createFiles(name: string): StoredFiles {
    return new StoredFiles(this.folder && path.join(this.folder, name));
  }
}
