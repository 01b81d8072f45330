import { letOthersRun } from "@retrovane/node-kit/slices";
import { findSystemReason } from "@retrovane/node-kit/system-reason";
import { keepEqualItems } from "@retrovane/shared/equality";
import type { DesktopLibrarySnapshot, LibraryGame } from "@retrovane/shared/library";
import type { DesktopSettingsFile } from "../../settings/settings-file.ts";
import type { DesktopLibraryChanges } from "../library-changes.ts";
import type { DesktopLibraryScanner } from "../scan/library-scanner.ts";
import type { ScanRun } from "../scan/scan-run.ts";
import type { FindingsByFilePath, FoundGame } from "../scan/source-findings.ts";
import type { LibraryAssembler } from "./library-assembler.ts";
import type { DesktopLibraryRuntimeSettingsResolver } from "./runtime-settings.ts";

/** While much is copied, what has arrived is shown this often. */
const progressMs = 3_000;

/**
 * Gives the library as it is known, at once. The watch folders are looked through beside that: what
 * is new there may take hours to copy.
 */
export class DesktopLibrarySnapshotReader {
  private snapshot: Promise<DesktopLibrarySnapshot> | undefined;
  private lastSnapshot: DesktopLibrarySnapshot | undefined;
  private readonly findingsByFolder = new Map<string, FindingsByFilePath>();
  private lastLook: Promise<void> = Promise.resolve();
  private currentLook = new AbortController();
  private currentRun: Promise<ScanRun> | undefined;

  constructor(
    private readonly scanner: DesktopLibraryScanner,
    private readonly assembler: LibraryAssembler,
    private readonly settingsFile: DesktopSettingsFile,
    private readonly runtimeSettings: DesktopLibraryRuntimeSettingsResolver,
    private readonly changes: DesktopLibraryChanges,
  ) {
    changes.subscribe(() => {
      this.snapshot = undefined;
    });
  }

  getSnapshot(): Promise<DesktopLibrarySnapshot> {
    if (this.snapshot) return this.snapshot;
    const snapshot = this.createSnapshot().catch(failPlainly);
    this.snapshot = snapshot;
    snapshot.catch(() => {
      if (this.snapshot === snapshot) this.snapshot = undefined;
    });
    return snapshot;
  }

  /** Every game of the library, also discs that their sets hide, and duplicates. */
  async readSingleDiscs(): Promise<LibraryGame[]> {
    const { games } = await this.findGames();
    return this.assembler.assemble(games, {
      discSetResolutionEnabled: false,
      duplicateDetectionEnabled: false,
    });
  }

  /** As the files name the games, whatever is recorded about them. */
  async readFoundTitles(): Promise<ReadonlyMap<string, string>> {
    const { games } = await this.findGames();
    return new Map([...games.values()].map(({ gameId, title }) => [gameId, title]));
  }

  /**
   * Brings in what is new in the watch folders, and announces it. A look that goes on ends early: it
   * may be copying a folder that was chosen by mistake.
   */
  async lookThroughWatchFolders({ isQuietWithoutNews = false } = {}): Promise<void> {
    this.currentLook.abort();
    this.currentLook = new AbortController();
    const { signal } = this.currentLook;
    const look = this.lastLook.then(() =>
      signal.aborted ? undefined : this.look(signal, isQuietWithoutNews),
    );
    this.lastLook = look.catch(() => {});
    await look;
    if (signal.aborted) await this.lastLook;
  }

  /** Nobody looks for games meanwhile. A look that goes on ends early, and somebody has to go on. */
  async runBetweenLooks<Result>(work: () => Promise<Result>): Promise<Result> {
    this.currentLook.abort();
    const result = this.lastLook.then(work);
    this.lastLook = result.then(
      () => {},
      () => {},
    );
    return result;
  }

  /** The games that lie in the watch folders. */
  listWatchedGameIds(): Set<string> {
    return new Set(
      [...this.findingsByFolder.values()].flatMap((findings) =>
        listGames(findings).map((game) => game.gameId),
      ),
    );
  }

  /** Keeps a look that began before from bringing deleted games back. */
  async leaveOut(libraryGameIds: readonly string[]): Promise<void> {
    const run = await this.currentRun;
    for (const id of libraryGameIds) run?.ids.deletedLibraryGameIds.add(id);
  }

  private async look(signal: AbortSignal, isQuietWithoutNews: boolean): Promise<void> {
    const settings = await this.settingsFile.read();
    const { zipArchivesEnabled } = settings.appSettings.library;
    const unfinishedRun = await this.currentRun;
    this.currentRun = this.scanner.startRun({ signal, zipArchivesEnabled });
    this.currentRun.catch(() => {
      this.currentRun = undefined;
    });
    const run = await this.currentRun;
    for (const id of unfinishedRun?.outgrownGameIds ?? []) run.outgrownGameIds.add(id);
    let announcedFiles = 0;
    const progress = setInterval(() => {
      if (run.importedFiles === announcedFiles) return;
      announcedFiles = run.importedFiles;
      this.changes.notifyChanged();
      this.scanner.save();
    }, progressMs);
    let hasNews = true;
    try {
      let isAllKnown = true;
      for (const folderPath of await this.listWatchFolderPaths()) {
        const known = await this.recallFolder(folderPath);
        const findings = await this.scanner.lookThroughFolder(folderPath, run).catch((error) => {
          console.warn("[library] watch folder not read", { error, folderPath });
          return known;
        });
        if (signal.aborted) return;
        this.findingsByFolder.set(folderPath, findings);
        isAllKnown &&= holdsTheSame(known, findings);
      }
      const isAnyOutgrown = run.outgrownGameIds.size > 0;
      await this.scanner.finishRun(run, this.listWatchedGameIds());
      this.currentRun = undefined;
      hasNews = !isAllKnown || isAnyOutgrown;
    } finally {
      clearInterval(progress);
      if (hasNews || !isQuietWithoutNews) this.changes.notifyChanged();
    }
  }

  private async createSnapshot(): Promise<DesktopLibrarySnapshot> {
    const { appSettings, importedSourcePaths } = await this.settingsFile.read();
    const { games, watchFolders } = await this.findGames();
    const libraryGames = await this.assembler.assemble(games, {
      discSetResolutionEnabled: true,
      duplicateDetectionEnabled: appSettings.library.duplicateDetectionEnabled,
    });
    await letOthersRun();
    const importedSources = importedSourcePaths
      .map((path) => ({ gameCount: 0, path }))
      .sort(compareByPath);
    await letOthersRun();
    // What hasn't changed stays the same object: the page isn't sent it again.
    const last = this.lastSnapshot;
    this.lastSnapshot = {
      featuredGameId: libraryGames[0]?.id ?? null,
      importedSources: keepEqualItems(last?.importedSources, importedSources, "path"),
      libraryGames: keepEqualItems(last?.libraryGames, libraryGames, "id"),
      watchFolders: watchFolders.sort(compareByPath),
    };
    return this.lastSnapshot;
  }

  /**
   * A game that lies in a watch folder is described by its place there, and stays in the library when
   * its file goes.
   */
  private async findGames() {
    const games = await this.scanner.listManagedGames();
    const watchFolders = [];
    for (const path of await this.listWatchFolderPaths()) {
      const findings = await this.recallFolder(path);
      await letOthersRun();
      const watchedGames = listGames(findings).filter((game) => games.has(game.gameId));
      for (const { description, fileName, gameId, title } of watchedGames) {
        games.set(gameId, { ...(games.get(gameId) as FoundGame), description, fileName, title });
      }
      watchFolders.push({ gameCount: watchedGames.length, path });
    }
    return { games, watchFolders };
  }

  private async recallFolder(folderPath: string): Promise<FindingsByFilePath> {
    return this.findingsByFolder.get(folderPath) ?? this.scanner.recallFolder(folderPath);
  }

  private async listWatchFolderPaths(): Promise<string[]> {
    const settings = await this.settingsFile.read();
    return (await this.runtimeSettings.createRuntimeSettingsRecord(settings)).watchFolderPaths;
  }
}

/** What is found again in an unchanged file is the same object. */
function holdsTheSame(known: FindingsByFilePath, findings: FindingsByFilePath): boolean {
  return (
    known.size === findings.size &&
    [...findings].every(([filePath, source]) => known.get(filePath) === source)
  );
}

function listGames(findings: FindingsByFilePath): FoundGame[] {
  return [...findings.values()].flatMap(({ games }) => games);
}

function failPlainly(cause: Error): never {
  const reason = findSystemReason(cause);
  throw reason ? new Error(`Your library can't be read: ${reason}.`, { cause }) : cause;
}

function compareByPath(a: { path: string }, b: { path: string }): number {
  return a.path.localeCompare(b.path);
}
