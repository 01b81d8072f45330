import { stat } from "node:fs/promises";
import { isDeepStrictEqual } from "node:util";
import { DesktopArchiveReaderFactory } from "@retrovane/node-kit/archive/archive-reader-factory";
import { type FSWatcher, watch } from "chokidar";
import { hasDiscCompanionTrackExtension } from "../disc-images/descriptor-references.ts";
import { hasGameExtension } from "../game-extensions.ts";
import type { DesktopManagedLibraryPathResolver } from "../managed/managed-library-paths.ts";
import { isPathWithin, resolveLinks } from "../path-relations.ts";
import { isMusicFilePath } from "../platform-probe/music.ts";

const libraryWatcherDebounceMs = 180;
const presenceCheckMs = 2_000;
const archiveReaderFactory = new DesktopArchiveReaderFactory();

interface WatchedFolder {
  path: string;
  /** Absent when there is no such folder. */
  identity: string | undefined;
}

/** Sees when files in the watch folders change. */
export class DesktopLibraryWatchService {
  private debounceTimer: NodeJS.Timeout | undefined;
  private presenceTimer: NodeJS.Timeout | undefined;
  private refreshes: Promise<void> = Promise.resolve();
  private watcher: FSWatcher | undefined;
  private watchFolderPaths: readonly string[] = [];
  private watchedFolders: WatchedFolder[] = [];

  constructor(
    private readonly pathResolver: DesktopManagedLibraryPathResolver,
    private readonly onFilesChanged: () => void,
  ) {}

  /** Completes when every change from now on will be noticed. The last call decides. */
  refreshWatching({ watchFolderPaths }: { watchFolderPaths: readonly string[] }): Promise<void> {
    return this.enqueue(async () => {
      this.watchFolderPaths = watchFolderPaths;
      await this.watchFolders();
    });
  }

  stopWatching(): Promise<void> {
    return this.refreshWatching({ watchFolderPaths: [] });
  }

  private enqueue(step: () => Promise<void>): Promise<void> {
    const result = this.refreshes.then(step);
    this.refreshes = result.catch(() => {});
    return result;
  }

  private async areFoldersWatched(): Promise<boolean> {
    return isDeepStrictEqual(await findFolders(this.watchFolderPaths), this.watchedFolders);
  }

  /** A new watcher would miss what happens while it starts: only when it has to. */
  private async watchFolders(): Promise<void> {
    if (await this.areFoldersWatched()) return;
    await this.closeWatcher();
    if (this.watchFolderPaths.length > 0) await this.startWatcher();
  }

  private async startWatcher(): Promise<void> {
    const managedLibraryPath = await resolveLinks(this.pathResolver.getPaths().rootDirectoryPath);
    this.watchedFolders = await findFolders(this.watchFolderPaths);
    const watcher = watch(
      this.watchedFolders.map((folder) => folder.path),
      {
        awaitWriteFinish: { stabilityThreshold: 220, pollInterval: 80 },
        followSymlinks: false,
        ignoreInitial: true,
        // Every scan writes to the managed library, and other programs all the time to a home folder.
        ignored: (filePath, status) =>
          isPathWithin(filePath, managedLibraryPath) ||
          (status?.isFile() === true && !canBelongToGame(filePath)),
      },
    );
    this.watcher = watcher;
    watcher.on("all", (event, filePath) => {
      const lostFolder = this.watchedFolders.find((folder) => folder.path === filePath);
      if (event === "unlinkDir" && lostFolder) lostFolder.identity = undefined;
      this.signalSoon();
    });
    watcher.on("error", (error) => console.warn("[library] watching failed", { error }));
    await new Promise<void>((resolve) => watcher.once("ready", resolve));
    this.followFolders(watcher);
  }

  /** The watcher loses a folder for good when its drive is unplugged, and never sees it return. */
  private followFolders(watcher: FSWatcher): void {
    this.presenceTimer = setTimeout(async () => {
      const isWatched = await this.areFoldersWatched();
      if (watcher !== this.watcher) return;
      if (isWatched) return this.followFolders(watcher);
      await this.enqueue(() => this.watchFolders());
      if (this.watcher) this.signalSoon();
    }, presenceCheckMs);
  }

  private async closeWatcher(): Promise<void> {
    clearTimeout(this.debounceTimer);
    clearTimeout(this.presenceTimer);
    const watcher = this.watcher;
    this.watcher = undefined;
    this.watchedFolders = [];
    await watcher?.close();
  }

  private signalSoon(): void {
    clearTimeout(this.debounceTimer);
    this.debounceTimer = setTimeout(this.onFilesChanged, libraryWatcherDebounceMs);
  }
}

/** Different for another folder, or another disk, at the same path. */
async function findFolders(folderPaths: readonly string[]): Promise<WatchedFolder[]> {
  const paths = new Set(await Promise.all(folderPaths.map(resolveLinks)));
  return Promise.all(
    [...paths].map(async (path) => {
      const status = await stat(path).catch(() => undefined);
      return { path, identity: status && [status.dev, status.ino, status.birthtimeMs].join() };
    }),
  );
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
