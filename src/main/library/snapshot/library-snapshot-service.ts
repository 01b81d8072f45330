/*
 * Answers for the library as a whole: hands out snapshots and carries out imports, deletions,
 * metadata edits and watch folder changes. Reading is left to one reader, while writes go to the
 * metadata, settings, preference and disc set files passed in as services. Imports and outside
 * work share a promise queue, lastImport; getSnapshot waits for its tail, so code running inside
 * the queue has to read through the reader instead. Edits typically store first, then notify
 * listeners, then return a fresh snapshot, so a caller gets the state after its own change.
 */
import { stat } from "node:fs/promises";
import type { DesktopArchiveReaderFactory } from "@retrovane/node-kit/archive/archive-reader-factory";
import { restoreDiskPath } from "@retrovane/node-kit/disk-names";
import {
  type DesktopLibraryImport,
  type DesktopLibrarySnapshot,
  type LibraryDiscSetUpdatePayload,
  type LibraryGame,
  type LibraryGameLaunchPreferencesUpdatePayload,
  type LibraryGameMetadataPayload,
  type LibraryGameSystemUpdatePayload,
  resolveRomSourceHostFilePath,
} from "@retrovane/shared/library";
import { defaultPlatformDescriptors } from "@retrovane/shared/platform";
import type { DesktopSettingsRecord } from "@retrovane/shared/settings";
import { shell } from "electron";
import type { DesktopSettingsFile } from "../../settings/settings-file.ts";
import type { DesktopLibraryGameAssetDeletionService } from "../cleanup/game-asset-deletion-service.ts";
import type { DesktopLibraryGameDiscSetFile } from "../disc-sets/disc-set-file.ts";
import type { DesktopLibraryChanges } from "../library-changes.ts";
import type { DesktopManagedRomRepository } from "../managed/managed-rom-repository.ts";
import type { DesktopLibraryGameMetadataFile } from "../metadata/game-metadata-file.ts";
import type { DesktopLibraryGamePlayMetricsFile } from "../play-metrics/play-metrics-file.ts";
import type { DesktopLibraryGameLaunchPreferencesFile } from "../preferences/launch-preferences-file.ts";
import type { DesktopLibraryScanner } from "../scan/library-scanner.ts";
import type { FindingsByFilePath } from "../scan/source-findings.ts";
import type { DesktopLibraryWatchService } from "../watching/library-watch-service.ts";
import type { DesktopProjectWatchFolderService } from "../watching/project-watch-folder-service.ts";
import type {
  ImportedSourceSelectionDialog,
  WatchFolderSelectionDialog,
} from "../watching/selection-dialogs.ts";
import { deleteGames, resolveDeleteLibraryGameTargets } from "./game-deletion.ts";
import { throwProblems } from "./import-problems.ts";
import { LibraryAssembler } from "./library-assembler.ts";
import { DesktopLibrarySnapshotReader } from "./library-snapshot-reader.ts";
import { deleteOriginalFiles } from "./original-files.ts";
import { DesktopLibraryRuntimeSettingsResolver } from "./runtime-settings.ts";
import { dedupePaths, withoutPaths } from "./stored-paths.ts";

/**
 * The whole object is also handed on to the library assembler and to the helpers that delete games
 * and original files. A member without a use in the class below can therefore still be needed by
 * one of them.
 */
export interface DesktopLibrarySnapshotServices {
  archiveReaderFactory: DesktopArchiveReaderFactory;
  assetDeletionService: DesktopLibraryGameAssetDeletionService;
  changes: DesktopLibraryChanges;
  discSetFile: DesktopLibraryGameDiscSetFile;
  getPlayedGameId(): string | undefined;
  importedSourceSelectionDialog: ImportedSourceSelectionDialog;
  launchPreferencesFile: DesktopLibraryGameLaunchPreferencesFile;
  metadataFile: DesktopLibraryGameMetadataFile;
  playMetricsFile: DesktopLibraryGamePlayMetricsFile;
  projectWatchFolderService: DesktopProjectWatchFolderService;
  repository: DesktopManagedRomRepository;
  scanner: DesktopLibraryScanner;
  settingsFile: DesktopSettingsFile;
  watchFolderSelectionDialog: WatchFolderSelectionDialog;
  watchService: DesktopLibraryWatchService;
}

/** The library's front door: its snapshot, and everything that changes it as a whole. */
export class DesktopLibrarySnapshotService {
  private readonly reader: DesktopLibrarySnapshotReader;
  private readonly runtimeSettings: DesktopLibraryRuntimeSettingsResolver;
  /**
   * Tail of the import queue. What gets stored here after the start has its rejection caught, so
   * waiting for it tells only that earlier work has ended, not that it succeeded.
   */
  private lastImport: Promise<unknown> = Promise.resolve();
  /** To be called once the page shows the library. */
  noteShown = (): void => {};
  /**
   * Has to stay below noteShown: the executor runs at once during field initialisation and
   * replaces the empty function with the resolver. In the other order the empty function would
   * overwrite the resolver and this promise would never settle. Calling noteShown again later has
   * no effect.
   */
  readonly firstShown = new Promise<void>((resolve) => {
    this.noteShown = resolve;
  });

  constructor(private readonly services: DesktopLibrarySnapshotServices) {
    const { changes, projectWatchFolderService, repository, scanner, settingsFile } = services;
    this.runtimeSettings = new DesktopLibraryRuntimeSettingsResolver(projectWatchFolderService);
    this.reader = new DesktopLibrarySnapshotReader(
      scanner,
      new LibraryAssembler(services, repository.getPathResolver()),
      settingsFile,
      this.runtimeSettings,
      changes,
    );
  }

  /**
   * Until all of it is there, the library shows what it had before. Mostly that is all, and whoever
   * shows thousands of games needn't read them again right after the start.
   */
  async initializeWatching(): Promise<void> {
    // Both looks ask for quiet when nothing is new, so an unchanged library causes no needless
    // reading by its listeners.
    const look = () => this.reader.lookThroughWatchFolders({ isQuietWithoutNews: true });
    await Promise.all([
      look(),
      this.services.settingsFile.read().then((settings) => this.refreshWatching(settings)),
    ]);
    await look(); // nobody watched while the first look went on
  }

  /** To be called when files in the watch folders have changed, or which of them count. */
  lookThroughWatchFolders(): Promise<void> {
    return this.reader.lookThroughWatchFolders();
  }

  /** The same where nobody waits for it. */
  lookThroughWatchFoldersLater(): void {
    // The catch is needed because the promise is dropped here; without it a failed look would
    // become an unhandled rejection.
    this.lookThroughWatchFolders().catch((error) =>
      console.warn("[library] watch folders not read", { error }),
    );
  }

  subscribeToChanges(listener: () => void): () => void {
    return this.services.changes.subscribe(listener);
  }

  /** Waits for the imports that were asked for before. */
  async getSnapshot(): Promise<DesktopLibrarySnapshot> {
    await this.lastImport;
    return this.reader.getSnapshot();
  }

  /** The same without waiting: who wants to play takes a game that is there. */
  async listKnownGames(): Promise<LibraryGame[]> {
    return (await this.reader.getSnapshot()).libraryGames;
  }

  /** Every game of the library, also discs that their sets hide, and duplicates. */
  async readSingleDiscs(): Promise<LibraryGame[]> {
    await this.lastImport;
    return this.reader.readSingleDiscs();
  }

  /**
   * Goes straight to the reader and, unlike readSingleDiscs, doesn't wait for queued imports.
   */
  readFoundTitles(): Promise<ReadonlyMap<string, string>> {
    return this.reader.readFoundTitles();
  }

  /**
   * Choosing nothing still yields a full snapshot, with isCancelled set, so the caller can tell a
   * closed dialog from an import without new games.
   */
  async addImportedSources(): Promise<DesktopLibraryImport> {
    const sourcePaths = await this.services.importedSourceSelectionDialog.chooseMany();
    const snapshot = await this.addImportedSourcePaths(sourcePaths);
    return { ...snapshot, isCancelled: sourcePaths.length === 0 };
  }

  /** Imports run one after another. */
  addImportedSourcePaths(sourcePaths: readonly string[]): Promise<DesktopLibrarySnapshot> {
    const filePaths = dedupePaths(sourcePaths.filter((sourcePath) => sourcePath !== ""));
    // With nothing to import the call takes no place in the queue and doesn't wait for running
    // imports either.
    if (filePaths.length === 0) return this.reader.getSnapshot();
    // The caller gets result with its error, while the queue keeps a version that can't reject. If
    // import A fails, A's caller sees the failure and B, queued behind it, still runs. Both
    // assignments happen before anything is awaited, so two calls in a row can't take the same
    // place.
    const result = this.lastImport.then(() => this.importFiles(filePaths));
    this.lastImport = result.catch(() => {});
    return result;
  }

  async addWatchFolder(): Promise<DesktopLibrarySnapshot> {
    const folderPath = await this.services.watchFolderSelectionDialog.choose();
    if (!folderPath) return this.getSnapshot();
    // The new list is built from the record that the update hands in, not from one read before the
    // dialog opened, so changes made while it was open aren't lost. Adding a folder that is
    // already listed leaves it there once.
    return this.changeSettings((settings) => ({
      ...settings,
      watchFolderPaths: dedupePaths([...settings.watchFolderPaths, folderPath]),
    }));
  }

  removeWatchFolder(folderPath: string): Promise<DesktopLibrarySnapshot> {
    return this.changeSettings((settings) => ({
      ...settings,
      watchFolderPaths: withoutPaths(settings.watchFolderPaths, [folderPath]),
    }));
  }

  removeImportedSource(sourcePath: string): Promise<DesktopLibrarySnapshot> {
    return this.changeSettings((settings) => ({
      ...settings,
      importedSourcePaths: withoutPaths(settings.importedSourcePaths, [sourcePath]),
    }));
  }

  /**
   * A change of system needs more than a metadata write, so it takes the path through
   * moveToSystem. A payload without a system, with the game's present one, or for a game the
   * snapshot doesn't list is stored as it is.
   */
  async updateLibraryGameMetadata(
    payload: LibraryGameMetadataPayload,
  ): Promise<DesktopLibrarySnapshot> {
    const { libraryGameId, systemId } = payload;
    // Checked before the first write, so an unknown system leaves the stored data untouched.
    if (systemId !== undefined) requireSupportedSystem(systemId);
    const game = await this.findGame(libraryGameId);
    if (!game || !systemId || game.systemId === systemId) {
      await this.services.metadataFile.updateManyUnlessDeleted([payload]);
      return this.announceChange();
    }
    return this.moveToSystem(game, payload);
  }

  /**
   * Differs from the metadata update in that an unknown game is an error and only the system is
   * given. The present title, cover, description and genre tags are copied into the payload so
   * that they survive the move.
   */
  async updateLibraryGameSystem({
    libraryGameId,
    systemId,
  }: LibraryGameSystemUpdatePayload): Promise<DesktopLibrarySnapshot> {
    requireSupportedSystem(systemId);
    const game = await this.findGame(libraryGameId);
    if (!game) throw createGameNotFoundError(libraryGameId);
    // Choosing the present system writes nothing, which also keeps the launch preferences that a
    // move would delete.
    if (game.systemId === systemId) return this.getSnapshot();
    const { coverAssetUrl, description, genreTags, title } = game;
    return this.moveToSystem(game, {
      coverAssetUrl,
      description,
      genreTags,
      libraryGameId,
      remoteMetadata: null,
      remoteMetadataCache: null,
      systemId,
      title,
    });
  }

  async updateLibraryGameLaunchPreferences(
    payload: LibraryGameLaunchPreferencesUpdatePayload,
  ): Promise<DesktopLibrarySnapshot> {
    await this.services.launchPreferencesFile.update(payload);
    return this.announceChange();
  }

  async updateLibraryGameDiscSet(
    payload: LibraryDiscSetUpdatePayload,
  ): Promise<DesktopLibrarySnapshot> {
    // The single discs are passed because the snapshot's game list leaves out discs hidden by
    // their set, and those may be the ones being regrouped.
    await this.services.discSetFile.updateDiscSet(payload, await this.reader.readSingleDiscs());
    return this.announceChange();
  }

  async revealLibraryGameSource({ libraryGameId }: { libraryGameId: string }): Promise<void> {
    const { libraryGames } = await this.getSnapshot();
    // Discs inside a set aren't games of their own in the list. If game g1 carries discs d1 and
    // d2, asking for d2 finds no game and falls through to this list.
    const discs = libraryGames.flatMap((game) => game.discSet?.discs ?? []);
    const found =
      libraryGames.find((game) => game.id === libraryGameId) ??
      discs.find((disc) => disc.libraryGameId === libraryGameId);
    if (!found) throw createGameNotFoundError(libraryGameId);
    const filePath = resolveRomSourceHostFilePath(found.source);
    // A missing or unreadable path becomes undefined and ends in the same error as a folder, so
    // the file manager is opened only for an existing file.
    const status = await stat(filePath).catch(() => undefined);
    if (!status?.isFile()) throw new Error("ROM source file was not found.");
    shell.showItemInFolder(filePath);
  }

  /** Deletes a game, or every disc of it, from the library. Files outside the library stay. */
  async deleteLibraryGame({
    libraryGameId,
  }: {
    libraryGameId: string;
  }): Promise<DesktopLibrarySnapshot> {
    const targets = resolveDeleteLibraryGameTargets(
      await this.findGame(libraryGameId),
      libraryGameId,
    );
    // Deleting can fail after some of the discs are gone, so listeners are told in either case.
    // The error still reaches the caller, and the snapshot is read only after success.
    try {
      await deleteGames(targets, this.services, (ids) => this.reader.leaveOut(ids));
    } finally {
      this.services.changes.notifyChanged();
    }
    return this.getSnapshot();
  }

  async restoreImportedBackupGames(libraryGameIds: readonly string[]): Promise<void> {
    await this.services.metadataFile.restoreDeletedLibraryGameIds(libraryGameIds);
  }

  /** For others who bring in games: nothing else does meanwhile, and then the library knows them. */
  async runBetweenScans<Result>(work: () => Promise<Result>): Promise<Result> {
    const { changes, repository } = this.services;
    // Holds a place in the import queue and, within it, a gap between the reader's looks. The
    // repository is refreshed inside that gap, even when work fails, since it may have changed
    // files before failing. The work must not await getSnapshot or another import of this service:
    // both wait for the queue, which is waiting for the work.
    const result = this.lastImport.then(() =>
      this.reader.runBetweenLooks(() => work().finally(() => repository.refresh())),
    );
    this.lastImport = result.catch(() => {});
    try {
      return await result;
    } finally {
      changes.notifyChanged();
      // Started without waiting, so the caller gets its result or error without the time of
      // another look.
      this.lookThroughWatchFoldersLater();
    }
  }

  /** To be called when others have changed the library's files. */
  refreshAfterExternalLibraryMutation(): Promise<DesktopLibrarySnapshot> {
    this.services.repository.refresh();
    return this.announceChange();
  }

  /** Reads through the reader: a snapshot of the service would wait for this very import. */
  private async importFiles(chosenPaths: readonly string[]): Promise<DesktopLibrarySnapshot> {
    const filePaths = await Promise.all(chosenPaths.map(restoreDiskPath));
    const { archiveReaderFactory, scanner, settingsFile } = this.services;
    const { deleteSourceFilesAfterImport, zipArchivesEnabled } = (await settingsFile.read())
      .appSettings.library;
    const run = await scanner.startRun({ zipArchivesEnabled });
    // Findings are kept per file, so one import can hold games from some files and problems from
    // others. They decide below what is recorded, which originals go and which problems are
    // raised.
    const findings = await scanner.importFiles(filePaths, run);
    try {
      await scanner.finishRun(run, this.reader.listWatchedGameIds());
      // Recorded before any original is deleted, so the settings already point to the managed
      // copies when the chosen files disappear.
      await this.recordImport(findings);
      if (deleteSourceFilesAfterImport) {
        // A failure here is only logged: the games are in the library by now, and a leftover
        // original doesn't undo the import.
        await deleteOriginalFiles(filePaths, findings, this.services).catch((error) =>
          console.warn("[library] originals not deleted", { error }),
        );
      }
    } finally {
      this.services.changes.notifyChanged();
    }
    const snapshot = await this.reader.getSnapshot();
    // Problems are raised last, after recording and notifying, so good files stay imported even
    // though the call rejects. Of two files where one has a problem that counts, the other's games
    // remain. The test picks out archives chosen while zip support is switched off.
    await throwProblems(
      findings,
      (filePath) => !zipArchivesEnabled && archiveReaderFactory.isSupportedArchivePath(filePath),
    );
    return snapshot;
  }

  private async recordImport(findings: FindingsByFilePath): Promise<void> {
    const games = [...findings.values()].flatMap((source) => source.games);
    // Importing a game again takes back its earlier deletion. Both the game id and its content key
    // are looked up: id g1 with key k1 gives g1 and k1, and a game without a key gives just g1.
    await this.services.metadataFile.restoreDeletedLibraryGameIds(
      games.flatMap(({ contentKey = [], gameId }) => [gameId].concat(contentKey)),
    );
    await this.services.settingsFile.update((record) => ({
      ...record,
      importedSourcePaths: dedupePaths([
        ...record.importedSourcePaths,
        ...resolvePersistentSourcePaths(findings),
      ]),
    }));
  }

  /**
   * Stores the new system, then drops what belonged to the game under the old one: remote
   * metadata, launch preferences and disc set references. The remote fields are set to null here,
   * so they are cleared whatever the payload carried.
   */
  private async moveToSystem(
    game: LibraryGame,
    payload: LibraryGameMetadataPayload,
  ): Promise<DesktopLibrarySnapshot> {
    // Refused before the first write, so a game in a set keeps its system and its set unchanged.
    if (game.discSet) {
      throw new Error("Detach this game from its disc set before changing the system.");
    }
    const { discSetFile, launchPreferencesFile, metadataFile, repository } = this.services;
    const update = { ...payload, remoteMetadata: null, remoteMetadataCache: null };
    await metadataFile.updateManyUnlessDeleted([update]);
    await launchPreferencesFile.delete(game.id);
    await discSetFile.deleteLibraryGameReferences([game.id], await repository.listGameIds());
    return this.announceChange();
  }

  /**
   * Searches the listed games only, after waiting for imports; a disc hidden in a set gives
   * undefined.
   */
  private async findGame(libraryGameId: string): Promise<LibraryGame | undefined> {
    const { libraryGames } = await this.getSnapshot();
    return libraryGames.find((game) => game.id === libraryGameId);
  }

  /**
   * Stores the change first, because the look and the watchers have to work with the new folders.
   * Both finish before the snapshot is read, so a folder just added is already looked through in
   * the returned library.
   */
  private async changeSettings(
    change: (settings: DesktopSettingsRecord) => DesktopSettingsRecord,
  ): Promise<DesktopLibrarySnapshot> {
    const settings = await this.services.settingsFile.update(change);
    await Promise.all([this.lookThroughWatchFolders(), this.refreshWatching(settings)]);
    return this.getSnapshot();
  }

  /**
   * The watchers get the resolved runtime record rather than the stored one, since the resolver
   * also works with the project watch folders.
   */
  private async refreshWatching(settings: DesktopSettingsRecord): Promise<void> {
    await this.services.watchService.refreshWatching(
      await this.runtimeSettings.createRuntimeSettingsRecord(settings),
    );
  }

  private announceChange(): Promise<DesktopLibrarySnapshot> {
    this.services.changes.notifyChanged();
    return this.getSnapshot();
  }
}

function requireSupportedSystem(systemId: string): void {
  if (!defaultPlatformDescriptors.some((platform) => platform.id === systemId)) {
    throw new Error(`Unsupported system: ${systemId}`);
  }
}

/**
 * Returns the error instead of throwing it, so the throw stands at the call and TypeScript knows
 * the game is defined afterwards.
 */
function createGameNotFoundError(libraryGameId: string): Error {
  return new Error(`Library game not found: ${libraryGameId}`);
}

/** The managed copies stand for what was imported; a file without games stands for itself. */
function resolvePersistentSourcePaths(findings: FindingsByFilePath): string[] {
  // An archive with two games gives two managed paths and not its own. A file with neither games
  // nor problems gives its own path, and one with problems but no games gives nothing, so a failed
  // file isn't remembered as imported.
  return [...findings].flatMap(([filePath, { games, problems }]) => {
    if (games.length > 0) return games.map((game) => game.managedFilePath);
    return problems.length > 0 ? [] : [filePath];
  });
}
