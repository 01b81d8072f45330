import path from "node:path";
import { app } from "electron";
import { JsonRecordFile } from "../../persistence/json-record-file.ts";
import { isRecord } from "../../settings/members.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { FileStamps } from "./file-stamps.ts";
import type { ScanRun } from "./scan-run.ts";
import type { SourceFindings } from "./source-findings.ts";

interface RememberedSource {
  /** Set when a deleted game was passed over, which holds until that list changes. */
  deletedGamesKey?: string;
  findings: SourceFindings;
  /** How the files that the findings rest on were at that time. */
  stampByFilePath: Record<string, string>;
}

interface ScanMemoryRecord {
  /** Another version may find something else in the same file. */
  appVersion: string;
  sources: Record<string, RememberedSource>;
}

/**
 * What earlier scans found in each file, also before a restart. Without it every start would read
 * every disc image and unpack every archive again.
 */
export class DesktopLibraryScanMemory {
  private readonly file: JsonRecordFile<ScanMemoryRecord>;
  private loaded?: Promise<Map<string, RememberedSource>>;
  private hasChanged = false;

  constructor(pathResolver: DesktopManagedLibraryPathResolver) {
    this.file = new JsonRecordFile(
      () => path.join(pathResolver.getPaths().metadataDirectoryPath, "library-scan-memory.json"),
      normalizeRecord,
    );
  }

  /** Absent when one of the files has changed since. */
  async recall(sourceFilePath: string, run: ScanRun): Promise<SourceFindings | undefined> {
    const remembered = (await this.load()).get(sourceFilePath);
    if (!remembered) return undefined;
    const { deletedGamesKey, findings, stampByFilePath } = remembered;
    if (deletedGamesKey && deletedGamesKey !== run.deletedGamesKey) return undefined;
    const unchanged = await Promise.all(
      Object.entries(stampByFilePath).map(
        async ([filePath, stamp]) => stamp === (await run.stamps.read(filePath)),
      ),
    );
    return unchanged.includes(false) ? undefined : findings;
  }

  /** The run knows the files as they were before they were read: a change meanwhile shows next time. */
  async remember(sourceFilePath: string, findings: SourceFindings, run: ScanRun): Promise<void> {
    if (findings.problems.length > 0 || findings.restsOnFilePaths.length === 0) return;
    const stamps = findings.restsOnFilePaths.map(
      async (filePath) => [filePath, await run.stamps.read(filePath)] as const,
    );
    (await this.load()).set(sourceFilePath, {
      ...(findings.leavesDeletedGameOut && { deletedGamesKey: run.deletedGamesKey }),
      findings,
      stampByFilePath: Object.fromEntries(await Promise.all(stamps)),
    });
    this.hasChanged = true;
  }

  /** Writes what is new. Losing it only costs looking again. */
  async save(): Promise<void> {
    if (!this.hasChanged) return;
    this.hasChanged = false;
    const stamps = new FileStamps();
    const sources = await this.load();
    await Promise.all(
      [...sources.keys()].map(async (filePath) => {
        if ((await stamps.read(filePath)) === "") sources.delete(filePath);
      }),
    );
    await this.file.write({
      appVersion: app.getVersion(),
      sources: Object.fromEntries(sources),
    });
  }

  private load(): Promise<Map<string, RememberedSource>> {
    this.loaded ??= this.file.read().then(({ sources }) => new Map(Object.entries(sources)));
    return this.loaded;
  }
}

function normalizeRecord(stored: unknown): ScanMemoryRecord {
  const appVersion = app.getVersion();
  const isOurs = isRecord(stored) && stored.appVersion === appVersion && isRecord(stored.sources);
  const entries = isOurs ? Object.entries(stored.sources as ScanMemoryRecord["sources"]) : [];
  return {
    appVersion,
    sources: Object.fromEntries(
      entries.filter(
        ([, source]) => isRecord(source?.stampByFilePath) && Array.isArray(source.findings?.games),
      ),
    ),
  };
}
