import { createHash } from "node:crypto";
import { FileStamps } from "./file-stamps.ts";

/** What holds for one scan from its start to its end. */
export class ScanRun {
  readonly stamps = new FileStamps();
  /** Changes with the list of deleted games. */
  readonly deletedGamesKey: string;

  constructor(readonly deletedLibraryGameIds: ReadonlySet<string>) {
    const ids = [...deletedLibraryGameIds].sort().join();
    this.deletedGamesKey = createHash("sha1").update(ids).digest("hex");
  }
}
