import { FileStamps } from "./file-stamps.ts";
import type { FoundGame } from "./source-findings.ts";

/** What holds for one scan from its start to its end. */
export class ScanRun {
  readonly stamps = new FileStamps();
  readonly outgrownGames: FoundGame[] = [];

  constructor(
    readonly deletedLibraryGameIds: ReadonlySet<string>,
    readonly signal?: AbortSignal,
  ) {}
}
