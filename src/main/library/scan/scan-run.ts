import { FileStamps } from "./file-stamps.ts";

/** What holds for one scan from its start to its end. */
export class ScanRun {
  readonly stamps = new FileStamps();

  constructor(
    readonly deletedLibraryGameIds: ReadonlySet<string>,
    readonly signal?: AbortSignal,
  ) {}
}
