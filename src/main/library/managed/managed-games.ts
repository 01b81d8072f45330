import { mkdir } from "node:fs/promises";
import path from "node:path";
import { sampleFile } from "@retrovane/node-kit/file-content";
import { letOthersRun, sliceForOthers } from "@retrovane/node-kit/slices";
import { isTemporaryName } from "@retrovane/node-kit/temporary-names";
import {
  defaultPlatformDescriptors,
  resolvePlatformForFileName,
  supportsLibraryDiscSets,
} from "@retrovane/shared/platform";
import { listFilesWithin } from "../file-threads/file-threads.ts";
import type { FileVersion } from "../find-file.ts";
import type { DesktopManagedRomContentHasher } from "./content-hasher.ts";
import { KeyedQueue } from "./keyed-queue.ts";
import { createManagedGame, type ManagedGame } from "./managed-game.ts";
import { type FolderFiles, readGameFolder } from "./managed-game-folder.ts";
import type { DesktopManagedLibraryPathResolver } from "./managed-library-paths.ts";

/** Smaller files are read sooner than samples of them are compared. */
export const smallFileByteLength = 4 * 1024 * 1024;

interface ComparedFile {
  filePath: string;
  size: number;
  isStaged?: boolean;
}

/** The games of the managed library, in memory: while this process runs, nobody else changes them. */
export class ManagedGames {
  private games?: Promise<Map<string, ManagedGame>>;
  private readonly gameIdByContentKey = new Map<string, string>();
  /** Those with files whose content isn't known yet. */
  private readonly unreadGameIds = new Set<string>();
  private readonly readings = new KeyedQueue();

  constructor(
    private readonly pathResolver: DesktopManagedLibraryPathResolver,
    private readonly hasher: DesktopManagedRomContentHasher,
  ) {}

  /** By id, also those that are gone. */
  list(): Promise<ReadonlyMap<string, ManagedGame>> {
    return this.load();
  }

  /** To be called after somebody else has changed the folders. */
  forget(): void {
    this.games = undefined;
  }

  /** Without files when there is no such game yet. */
  async find(gameId: string): Promise<ManagedGame> {
    const known = (await this.list()).get(gameId);
    if (known) return known;
    const { romsDirectoryPath } = this.pathResolver.getPaths();
    return this.create(path.join(romsDirectoryPath, gameId), new Map(), []);
  }

  /** To be called when the game's folder has changed, with what it has now if that is known. */
  async refresh(gameId: string, folderFiles?: FolderFiles): Promise<ManagedGame> {
    const { directoryPath, files } = await this.find(gameId);
    const formerPaths = files.map((file) => file.relativePath);
    const game = await this.create(
      directoryPath,
      folderFiles ?? readGameFolder(directoryPath),
      formerPaths,
    );
    this.put(game, await this.load());
    return game;
  }

  /** The game that has this content or, where some or all of it is lost, had it. */
  async findByContent(
    contentKey: string,
    files: readonly ComparedFile[],
  ): Promise<ManagedGame | undefined> {
    const find = async () => {
      const game = (await this.load()).get(this.gameIdByContentKey.get(contentKey) ?? "");
      return game?.contentKey === contentKey ? game : undefined;
    };
    return (await find()) ?? (await this.readLikelyGames(files).then(find));
  }

  /** The game with its duplicates, which older versions made. */
  async listEqualGames(gameId: string): Promise<ManagedGame[]> {
    const game = await this.readContent(gameId);
    if (!game.contentKey) return [game];
    await this.readLikelyGames(game.content);
    return [...(await this.load()).values()].filter(
      ({ contentKey, primaryFilePaths }) =>
        contentKey === game.contentKey && primaryFilePaths.length > 0,
    );
  }

  /** With the key of its content, though that takes reading it; a damaged game has none. */
  readContent(gameId: string): Promise<ManagedGame> {
    return this.readings.run(gameId, async () => {
      const game = await this.find(gameId);
      if (game.contentKey || game.content.length === 0) return game;
      for (const { filePath, hash, isWhole } of game.content) {
        if (isWhole && !hash) await this.hasher.readContentHash(filePath).catch(() => {});
      }
      return this.refresh(gameId);
    });
  }

  /** So that the game's large files can be told from others when they are gone. */
  async rememberSamples(gameId: string): Promise<void> {
    for (const file of (await this.find(gameId)).content) {
      if (file.isWhole && file.size > smallFileByteLength) await this.sample(file);
    }
  }

  /** The games that are less than the given content, such as the discs that a playlist names. */
  async findParts(content: readonly { hash: string }[]): Promise<ManagedGame[]> {
    if (content.length < 2) return [];
    const hashes = new Set<string | undefined>(content.map((file) => file.hash));
    return [...(await this.list()).values()].filter(
      (game) =>
        game.content.every(({ hash }) => hashes.has(hash)) && game.primaryFilePaths.some(canBeDisc),
    );
  }

  /** Whether some game has, or had, a file that can't be told from this one without reading it. */
  async hasLikenessOf(file: ComparedFile): Promise<boolean> {
    for (const { content } of (await this.load()).values()) {
      if (await this.isAnyLike(file, content)) return true;
    }
    return false;
  }

  private async readLikelyGames(files: readonly ComparedFile[]): Promise<void> {
    for (const gameId of [...this.unreadGameIds]) {
      const { content } = await this.find(gameId);
      let isLikely = content.length > 0;
      for (const file of content) isLikely &&= await this.isAnyLike(file, files);
      if (isLikely) await this.readContent(gameId);
    }
  }

  private async isAnyLike(file: ComparedFile, others: readonly ComparedFile[]): Promise<boolean> {
    await letOthersRun();
    for (const other of others) {
      if (other.size !== file.size) continue;
      if (file.size <= smallFileByteLength) return true;
      if ((await this.sample(file)) === (await this.sample(other))) return true;
    }
    return false;
  }

  /** Absent when the file can't be read. */
  private sample({ filePath, isStaged }: ComparedFile): Promise<string | undefined> {
    const sample = isStaged ? sampleFile(filePath) : this.hasher.resolveContentSample(filePath);
    return sample.catch(() => undefined);
  }

  private load(): Promise<Map<string, ManagedGame>> {
    if (!this.games) {
      this.games = this.readAll();
      // The next request tries again.
      this.games.catch(() => this.forget());
    }
    return this.games;
  }

  private async create(
    directoryPath: string,
    folderFiles: FolderFiles,
    formerPaths: readonly string[],
  ): Promise<ManagedGame> {
    const records = await this.hasher.listRecords();
    return createManagedGame(directoryPath, folderFiles, formerPaths, records);
  }

  private async readAll(): Promise<Map<string, ManagedGame>> {
    const { romsDirectoryPath } = this.pathResolver.getPaths();
    await mkdir(romsDirectoryPath, { recursive: true });
    const [records, filesWithin] = await Promise.all([
      this.hasher.listRecords(),
      listFilesWithin(romsDirectoryPath),
    ]);
    const filesByFolder = new Map<string, Map<string, FileVersion>>();
    for (const { filePath, version } of filesWithin) {
      await letOthersRun();
      const [folderName, relativePath] = splitPath(filePath, romsDirectoryPath);
      const names = [folderName, ...relativePath.split(path.sep)];
      if (!relativePath || names.some(isTemporaryName)) continue;
      const files = filesByFolder.get(folderName) ?? new Map();
      filesByFolder.set(folderName, files.set(relativePath, version));
    }
    const formerPaths = new Map<string, string[]>();
    for await (const filePaths of sliceForOthers(records.keys())) {
      for (const filePath of filePaths) {
        if (!filePath.startsWith(romsDirectoryPath + path.sep)) continue;
        const [folderName, relativePath] = splitPath(filePath, romsDirectoryPath);
        formerPaths.set(folderName, [...(formerPaths.get(folderName) ?? []), relativePath]);
      }
    }
    const games = new Map<string, ManagedGame>();
    for await (const folderNames of sliceForOthers(
      new Set([...filesByFolder.keys(), ...formerPaths.keys()]),
    )) {
      for (const folderName of folderNames) {
        await letOthersRun();
        const directoryPath = path.join(romsDirectoryPath, folderName);
        const files = filesByFolder.get(folderName) ?? new Map();
        const former = formerPaths.get(folderName) ?? [];
        this.put(await this.create(directoryPath, files, former), games);
      }
    }
    return games;
  }

  private put(game: ManagedGame, games: Map<string, ManagedGame>): void {
    const { contentKey, gameId } = game;
    if (game.files.length > 0) games.set(gameId, game);
    if (!contentKey) {
      this.unreadGameIds.add(gameId);
      return;
    }
    this.unreadGameIds.delete(gameId);
    const rival = games.get(this.gameIdByContentKey.get(contentKey) ?? "");
    if (!rival?.primaryFilePaths.length) this.gameIdByContentKey.set(contentKey, gameId);
  }
}

/** A playlist can also name cartridges, which stay games of their own. */
function canBeDisc(filePath: string): boolean {
  const platform = resolvePlatformForFileName(filePath, defaultPlatformDescriptors);
  return !platform || supportsLibraryDiscSets(platform.id);
}

function splitPath(filePath: string, romsDirectoryPath: string): [string, string] {
  const start = romsDirectoryPath.length + 1;
  const end = filePath.indexOf(path.sep, start);
  return end < 0 ? ["", ""] : [filePath.slice(start, end), filePath.slice(end + 1)];
}
