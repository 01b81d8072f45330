import path from "node:path";
import { readFilePrefix } from "@retrovane/node-kit/file-content";
import { sliceForOthers } from "@retrovane/node-kit/slices";
import { app } from "electron";
import { JournalFile } from "../../persistence/journal-file.ts";
import { isRecord } from "../../settings/members.ts";
import { findFile } from "../find-file.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import type { ScanRun } from "./scan-run.ts";
import type { FindingsByFilePath, SourceFindings } from "./source-findings.ts";

interface RememberedSource {
  findings: SourceFindings;
  /** Of the files that the findings rest on, at that time. */
  stamps: string[];
}

/**
 * What was found in each file when it was last looked at, also before a restart. Without it every
 * start would read every disc image and unpack every archive again.
 */
export class DesktopLibraryScanMemory {
  private readonly journal: JournalFile<RememberedSource>;
  /** Every start has another try at what went wrong. */
  private readonly failedSources = new Map<string, RememberedSource>();

  constructor(pathResolver: DesktopManagedLibraryPathResolver) {
    const resolveFilePath = () =>
      path.join(pathResolver.getPaths().metadataDirectoryPath, "library-scan-memory.jsonl");
    this.journal = new JournalFile(
      resolveFilePath,
      (stored) => (isRecord(stored) ? (stored as unknown as RememberedSource) : undefined),
      // Another version may find something else in the same files, and a copied library has others.
      () => JSON.stringify([app.getVersion(), 2, resolveFilePath()]),
    );
  }

  /** By source, without those of which a file has changed since. */
  async recall(sourceFilePaths: readonly string[], run: ScanRun): Promise<FindingsByFilePath> {
    const sources = await this.journal.load();
    const findings: FindingsByFilePath = new Map();
    for await (const slice of sliceForOthers(sourceFilePaths)) {
      const remembered = slice.flatMap((filePath) => {
        const source = this.failedSources.get(filePath) ?? sources.get(filePath);
        return source ? [[filePath, source] as const] : [];
      });
      const restsOn = remembered.flatMap(([, source]) => source.findings.restsOnFilePaths);
      await run.stamps.load([...slice, ...restsOn]);
      for (const [filePath, source] of remembered) {
        if (isCurrent(source, run)) findings.set(filePath, source.findings);
      }
    }
    return findings;
  }

  /** What the source was when it was last looked at, whatever has changed since. */
  async recallEarlier(sourceFilePath: string): Promise<SourceFindings | undefined> {
    return (await this.journal.load()).get(sourceFilePath)?.findings;
  }

  /** What was found below a folder, without looking there. */
  async recallFolder(folderPath: string): Promise<FindingsByFilePath> {
    const start = path.join(folderPath, path.sep);
    const found = [...(await this.journal.load())].filter(([filePath]) =>
      filePath.startsWith(start),
    );
    return new Map(found.map(([filePath, { findings }]) => [filePath, findings]));
  }

  /** The run knows the source as it was before it was read: a change meanwhile shows next time. */
  async remember(
    sourceFilePath: string,
    findings: SourceFindings,
    { stamps }: ScanRun,
  ): Promise<void> {
    const { games, problems, restsOnFilePaths } = findings;
    // A full disk or a missing permission doesn't show in the files.
    const mayPass = problems.some((problem) => "code" in problem);
    if (mayPass || restsOnFilePaths.length === 0) return;
    // Nor does a lost network: what can't be read looks like a file without games.
    if (games.length === 0 && !(await isReadable(sourceFilePath))) return;
    await stamps.load(restsOnFilePaths);
    const source = { findings, stamps: restsOnFilePaths.map((filePath) => stamps.get(filePath)) };
    if (problems.length > 0) {
      this.failedSources.set(sourceFilePath, source);
    } else {
      this.failedSources.delete(sourceFilePath);
      await this.journal.set(sourceFilePath, source);
    }
  }

  /**
   * Forgets files that are no longer in the folder, or that have become parts of others. What can't
   * be told for now is added to the findings as it was.
   */
  async keepOnly(folderPath: string, findings: FindingsByFilePath): Promise<void> {
    // The drive may have been unplugged.
    if (findings.size === 0) return;
    for (const [filePath, earlier] of await this.recallFolder(folderPath)) {
      if (findings.has(filePath)) continue;
      const isKnown = await findFile(filePath).then(
        () => true,
        () => false,
      );
      if (isKnown) await this.journal.delete(filePath);
      else findings.set(filePath, earlier);
    }
  }

  /** Writes what is new. Losing it only costs looking again. */
  save(): Promise<void> {
    return this.journal.save();
  }
}

function isCurrent({ findings, stamps }: RememberedSource, run: ScanRun): boolean {
  const { deletedGameIds, games, restsOnFilePaths } = findings;
  return (
    deletedGameIds.every((gameId) => run.ids.deletedLibraryGameIds.has(gameId)) &&
    games.every(({ gameId }) => run.hasGame(gameId)) &&
    restsOnFilePaths.every((filePath, place) => stamps[place] === run.stamps.get(filePath))
  );
}

function isReadable(filePath: string): Promise<boolean> {
  return readFilePrefix(filePath, 1).then(
    () => true,
    () => false,
  );
}
