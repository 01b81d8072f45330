import { type FSWatcher, watch } from "chokidar";
import { DesktopArchiveReaderFactory } from "../archive/archive-reader-factory.ts";
import { hasDiscCompanionTrackExtension } from "../disc-images/descriptor-references.ts";
import { hasGameExtension } from "../file-extension.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { isPathWithin, resolveLinks } from "../path-relations.ts";
import { isMusicFilePath } from "../platform-probe/music.ts";

const libraryWatcherDebounceMs = 180;
const archiveReaderFactory = new DesktopArchiveReaderFactory();

/** Tells its listeners that the library may look different now. */
export class DesktopLibraryWatchService {
  private readonly listeners = new Set<() => void>();
  private debounceTimer: NodeJS.Timeout | undefined;
  private refreshes: Promise<void> = Promise.resolve();
  private watcher: FSWatcher | undefined;
  private watchedFolderPaths: string[] = [];

  constructor(private readonly pathResolver: DesktopManagedLibraryPathResolver) {}

  subscribe(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  notifyChanged(): void {
    for (const listener of this.listeners) listener();
  }

  /** Completes when every change from now on will be noticed. The last call decides. */
  refreshWatching({ watchFolderPaths }: { watchFolderPaths: readonly string[] }): Promise<void> {
    return this.enqueue(async () => {
      const folderPaths = [...new Set(await Promise.all(watchFolderPaths.map(resolveLinks)))];
      // A new watcher would miss what happens while it starts.
      if (folderPaths.join("\n") === this.watchedFolderPaths.join("\n")) return;
      await this.closeWatcher();
      if (folderPaths.length > 0) await this.startWatcher(folderPaths);
    });
  }

  stopWatching(): Promise<void> {
    return this.enqueue(() => this.closeWatcher());
  }

  private enqueue(step: () => Promise<void>): Promise<void> {
    const result = this.refreshes.then(step);
    this.refreshes = result.catch(() => {});
    return result;
  }

  private async startWatcher(folderPaths: string[]): Promise<void> {
    const managedLibraryPath = await resolveLinks(this.pathResolver.getPaths().rootDirectoryPath);
    const watcher = watch(folderPaths, {
      awaitWriteFinish: { stabilityThreshold: 220, pollInterval: 80 },
      followSymlinks: false,
      ignoreInitial: true,
      // Every scan writes to the managed library, and other programs all the time to a home folder.
      ignored: (filePath, status) =>
        isPathWithin(filePath, managedLibraryPath) ||
        (status?.isFile() === true && !canBelongToGame(filePath)),
    });
    this.watcher = watcher;
    this.watchedFolderPaths = folderPaths;
    watcher.on("all", () => this.signalSoon());
    watcher.on("error", (error) => console.warn("[library] watching failed", { error }));
    await new Promise<void>((resolve) => watcher.once("ready", resolve));
  }

  private async closeWatcher(): Promise<void> {
    clearTimeout(this.debounceTimer);
    const watcher = this.watcher;
    this.watcher = undefined;
    this.watchedFolderPaths = [];
    await watcher?.close();
  }

  private signalSoon(): void {
    clearTimeout(this.debounceTimer);
    this.debounceTimer = setTimeout(() => this.notifyChanged(), libraryWatcherDebounceMs);
  }
}

/** Music too: a disc's sheet may have been waiting for its tracks. */
function canBelongToGame(filePath: string): boolean {
  return (
    hasGameExtension(filePath) ||
    archiveReaderFactory.isSupportedArchivePath(filePath) ||
    hasDiscCompanionTrackExtension(filePath) ||
    isMusicFilePath(filePath)
  );
}
