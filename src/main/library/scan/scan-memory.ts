import { readFile } from "node:fs/promises";
import path from "node:path";
import { app } from "electron";
import { writeFileAtomically } from "../../persistence/atomic-file.ts";
import { readFilePrefix } from "../file-content.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { isPathWithin } from "../path-relations.ts";
import { FileStamps } from "./file-stamps.ts";
import type { ScanRun } from "./scan-run.ts";
import { sliceForOthers } from "./slices.ts";
import type { SourceFindings } from "./source-findings.ts";

interface RememberedSource {
  findings: SourceFindings;
  /** Of the files that the findings rest on, at that time. */
  stamps: string[];
}

/**
 * What earlier scans found in each file, also before a restart. Without it every start would read
 * every disc image and unpack every archive again.
 */
export class DesktopLibraryScanMemory {
  private sources?: Promise<Map<string, RememberedSource>>;
  private hasChanged = false;

  constructor(private readonly pathResolver: DesktopManagedLibraryPathResolver) {}

  /** By source, without those of which a file has changed since. */
  async recall(
    sourceFilePaths: readonly string[],
    { deletedLibraryGameIds, stamps }: ScanRun,
  ): Promise<Map<string, SourceFindings>> {
    const sources = await this.load();
    const findings = new Map<string, SourceFindings>();
    for await (const slice of sliceForOthers(sourceFilePaths)) {
      const remembered = slice.map((filePath) => sources.get(filePath));
      await stamps.load([
        ...slice,
        ...remembered.flatMap((source) => source?.findings.restsOnFilePaths ?? []),
      ]);
      for (const [index, source] of remembered.entries()) {
        if (!source?.findings.deletedGameIds.every((id) => deletedLibraryGameIds.has(id))) continue;
        const changed = source.findings.restsOnFilePaths.filter(
          (filePath, place) => source.stamps[place] !== stamps.get(filePath),
        );
        const holds = changed.every((filePath) =>
          isCopyOfDeletedGame(filePath, source.findings, deletedLibraryGameIds),
        );
        if (holds) findings.set(slice[index] as string, source.findings);
      }
    }
    return findings;
  }

  /** What the source was when it was last looked at, whatever has changed since. */
  async recallEarlier(sourceFilePath: string): Promise<SourceFindings | undefined> {
    return (await this.load()).get(sourceFilePath)?.findings;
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
    (await this.load()).set(sourceFilePath, {
      findings,
      stamps: restsOnFilePaths.map((filePath) => stamps.get(filePath)),
    });
    this.hasChanged = true;
  }

  /** Writes what is new. Losing it only costs looking again. */
  async save(): Promise<void> {
    if (!this.hasChanged) return;
    this.hasChanged = false;
    const sources = await this.load();
    const stamps = new FileStamps();
    // One line for each source: as one JSON text, reading and writing would hold up everything else.
    const lines = [this.createHeader()];
    for await (const slice of sliceForOthers(sources)) {
      await stamps.load(slice.map(([filePath]) => filePath));
      // Every start has another try at what went wrong.
      const lasting = slice.filter(
        ([filePath, { findings }]) => stamps.get(filePath) && findings.problems.length === 0,
      );
      lines.push(...lasting.map((entry) => JSON.stringify(entry)));
    }
    await writeFileAtomically(this.filePath, lines.join("\n"), { backup: false }).catch(() => {
      this.hasChanged = true;
    });
  }

  private get filePath(): string {
    return path.join(
      this.pathResolver.getPaths().metadataDirectoryPath,
      "library-scan-memory.jsonl",
    );
  }

  /** Another version may find something else in the same files, and a copied library has others. */
  private createHeader(): string {
    return JSON.stringify([app.getVersion(), this.filePath]);
  }

  private load(): Promise<Map<string, RememberedSource>> {
    this.sources ??= this.readFile().catch(() => new Map());
    return this.sources;
  }

  private async readFile(): Promise<Map<string, RememberedSource>> {
    const [header, ...lines] = (await readFile(this.filePath, "utf8")).split("\n");
    const sources = new Map<string, RememberedSource>();
    if (header !== this.createHeader()) return sources;
    for await (const slice of sliceForOthers(lines)) {
      for (const line of slice) {
        const [filePath, source] = JSON.parse(line);
        sources.set(filePath, source);
      }
    }
    return sources;
  }
}

function isReadable(filePath: string): Promise<boolean> {
  return readFilePrefix(filePath, 1).then(
    () => true,
    () => false,
  );
}

/** Such a copy is gone for good: its archive needn't be unpacked to find that out. */
function isCopyOfDeletedGame(
  filePath: string,
  { games }: SourceFindings,
  deletedLibraryGameIds: ReadonlySet<string>,
): boolean {
  return games.some(
    ({ gameId, managedFilePath }) =>
      deletedLibraryGameIds.has(gameId) && isPathWithin(filePath, path.dirname(managedFilePath)),
  );
}
