/*
 * Brings a game from its source into the library, or completes the copy that is there. The
 * request's files are read into a staging folder of its own, and the hashes of those that are
 * played form the key by which the game is found. Work on the same key runs in turn, so that a
 * second source finds the copy made by the first. A known game gets only what it lacks. An unknown
 * one gets a new folder or takes over that of a smaller game it has outgrown. Afterwards the
 * hashes and archive entries of the copies are remembered.
 */
import { rm } from "node:fs/promises";
import path from "node:path";
import type { PlatformId } from "@retrovane/shared/platform";
import { hashFile } from "../file-threads/file-threads.ts";
import { findFile } from "../find-file.ts";
import { resolvePlatformHintByExtension } from "../platform-probe/path-hints.ts";
import { resolveTitleFileName } from "../rom-metadata/game-title.ts";
import type { DesktopManagedRomContentHasher } from "./content-hasher.ts";
import { createContentKey, selectGameContent } from "./game-content.ts";
import { createSystemNoteName, fileNameNote } from "./game-notes.ts";
import { KeyedQueue } from "./keyed-queue.ts";
import type { ManagedGame } from "./managed-game.ts";
import { readGameFolder } from "./managed-game-folder.ts";
import type { ManagedGames } from "./managed-games.ts";
import { createManagedLibraryGameId } from "./managed-library-game-id.ts";
import type { DesktopManagedLibraryPathResolver } from "./managed-library-paths.ts";
import type { DeletedRom, LibraryGameIds, ManagedRom } from "./managed-rom.ts";
import { listMissingFiles } from "./missing-files.ts";
import { type GameFile, type IdentifiedFile, StagingFolder } from "./staging-folder.ts";

export interface GameCopyRequest {
  /** The loose file or the archive. */
  sourceFilePath: string;
  /** The path that the console was looked for in. */
  probedPath: string;
  /** What the library shows of the game's name. */
  shownFileName: string;
  systemId: PlatformId;
  ids: LibraryGameIds;
  /** Games that lay in the source's place when it was last looked at. */
  formerGameIds?: readonly string[];
  /**
   * Runs before the request waits in the queue, because the key that it waits for comes from these
   * files' hashes. They may be staged or still lie at the source.
   */
  readGame: (staging: StagingFolder) => Promise<IdentifiedFile[]>;
}

/**
 * A small text file that is written into the game's folder beside the copy.
 */
interface GameNote {
  name: string;
  text: string;
}

/** Sees to it that the library holds a complete copy of a game, exactly once. */
export class ManagedGameCopier {
  private readonly queue = new KeyedQueue();

  constructor(
    private readonly pathResolver: DesktopManagedLibraryPathResolver,
    private readonly games: ManagedGames,
    private readonly hasher: DesktopManagedRomContentHasher,
  ) {}

  async ensureCopy(request: GameCopyRequest): Promise<ManagedRom | DeletedRom> {
    await this.games.list();
    const staging = new StagingFolder(this.pathResolver.getPaths().romsDirectoryPath);
    try {
      const files = await request.readGame(staging);
      // Sheets don't count here: two sources with the same tracks and different sheets get the
      // same key.
      const contentKey = createContentKey(selectGameContent(files).map((file) => file.hash));
      // Sources with the same content wait for each other.
      return await this.queue.run(contentKey, () =>
        this.keepGame(contentKey, files, request, staging),
      );
    } finally {
      // Runs after success and failure alike. The queued work is awaited before, since it still
      // takes files out of this folder.
      await staging.dispose();
    }
  }

  private async keepGame(
    contentKey: string,
    files: readonly IdentifiedFile[],
    request: GameCopyRequest,
    staging: StagingFolder,
  ): Promise<ManagedRom | DeletedRom> {
    const found = await this.games.findByContent(contentKey, selectGameContent(files));
    // Looks at the folder again, as its files may have vanished since the game was listed.
    const known = found && (await this.games.refresh(found.gameId));
    const isThere = known !== undefined && known.primaryFilePaths.length > 0;
    // While the copy exists, only its own id decides whether the game counts as deleted. Once its
    // files are gone, the content's key counts as well, which can differ from the id of a game
    // that has grown.
    const ids = isThere ? [known.gameId] : [contentKey, known?.gameId ?? contentKey];
    const deletedGameId = ids.find((id) => request.ids.deletedLibraryGameIds.has(id));
    if (deletedGameId) return { deletedGameId };
    if (!known) return this.addGame(contentKey, files, request, staging);

    const changedMs = (await findFile(request.sourceFilePath))?.ctimeMs ?? 0;
    const missing = await listMissingFiles(known, files, changedMs, staging);
    // Only the last part of this path is used, so it doesn't matter that one is a full path and
    // the other a relative one.
    const mainPath = known.primaryFilePaths[0] ?? missing[0]?.relativePath ?? "";
    const notes = listNotes(known, mainPath, request);
    const game = await this.addFiles(known, missing, notes, staging);
    await this.rememberEntries(game, files);
    return { ...describeRom(game), contentKey, outgrownGameIds: [] };
  }

  private async addGame(
    contentKey: string,
    files: readonly IdentifiedFile[],
    request: GameCopyRequest,
    staging: StagingFolder,
  ): Promise<ManagedRom> {
    // The content's key is tried too: a game can have that id and yet hold only the beginning of
    // these files.
    const formerIds = [contentKey, ...(request.formerGameIds ?? [])];
    const outgrownIds = new Set(await this.findOutgrownGameIds(files, formerIds));
    // What the user edited or played goes on under the same id.
    const { knownLibraryGameIds } = request.ids;
    // Of several outgrown games the first that fits passes on its id. If A and B are outgrown and
    // the library knows only B, the game goes on as B, and A is reported as outgrown.
    const heirId = [...outgrownIds].find((id) => id === contentKey || knownLibraryGameIds.has(id));
    const gameId = heirId ?? (await this.createFreeId(contentKey));
    const former = await this.games.find(gameId);
    const notes = listNotes(former, files[0]?.relativePath ?? "", request);
    const game = await this.addFiles(former, files, notes, staging);
    await this.rememberEntries(game, files);
    // Comes after the new files have arrived, so that a failed copy doesn't cost the user the old
    // ones.
    await this.removeOthers(game, files);
    // The id that lives on must not be reported as outgrown. The other games are only reported
    // here, not deleted.
    outgrownIds.delete(gameId);
    return { ...describeRom(game), contentKey, outgrownGameIds: [...outgrownIds] };
  }

  /** Games that are a part of this one: the discs of a playlist, or a file that had arrived in half. */
  private async findOutgrownGameIds(
    files: readonly IdentifiedFile[],
    formerGameIds: readonly string[],
  ): Promise<string[]> {
    const content = selectGameContent(files);
    const parts = await this.games.findParts(content);
    const outgrownIds = parts.map((game) => game.gameId);
    for (const gameId of formerGameIds) {
      const former = await this.games.readContent(gameId);
      if (await isBeginningOfGame(former, content)) outgrownIds.push(gameId);
    }
    return outgrownIds;
  }

  /** The content's key, unless a game has that id which has grown since it got it. */
  private async createFreeId(contentKey: string): Promise<string> {
    const games = await this.games.list();
    let gameId = contentKey;
    // Hashes the last id again until one is free, so the same key leads to the same id as long as
    // the same ids are taken.
    while (games.has(gameId)) gameId = createManagedLibraryGameId(`${gameId}\n`);
    return gameId;
  }

  private async addFiles(
    game: ManagedGame,
    files: readonly GameFile[],
    notes: readonly GameNote[],
    staging: StagingFolder,
  ): Promise<ManagedGame> {
    const arrivals: GameFile[] = [];
    // Everything is gathered in the staging folder first, so an interrupted copy leaves no half
    // file in the game's folder.
    for (const file of files) arrivals.push(file.isStaged ? file : await staging.copyIn(file));
    for (const { name, text } of notes) arrivals.push(await staging.writeIn(name, text));
    if (arrivals.length === 0) return game;
    // A game without a folder gets the staging folder as a whole. Otherwise the arrivals are moved
    // into the folder that exists.
    const isNew = await staging.tryToBecome(game.directoryPath, arrivals);
    if (!isNew) await staging.moveTo(game.directoryPath, arrivals);
    const versions = new Map(
      arrivals.flatMap(({ relativePath, stagedVersion }) =>
        stagedVersion ? [[relativePath, stagedVersion]] : [],
      ),
    );
    // Only a new folder holds nothing but the arrivals. In any other case, or if one arrival has
    // no version, the folder itself must be read.
    const areKnown = isNew && versions.size === arrivals.length;
    const folderFiles = areKnown ? versions : readGameFolder(game.directoryPath);
    for (const { relativePath, hash } of files) {
      const version = folderFiles.get(relativePath);
      const filePath = path.join(game.directoryPath, relativePath);
      // The hash of the source holds for its copy, so it is stored under the copy's path and
      // version and the copy needn't be read for it.
      if (hash && version) await this.hasher.remember(filePath, version, { hash });
    }
    return this.games.refresh(game.gameId, folderFiles);
  }

  /** So that an archive isn't unpacked again for what the game already has. */
  private async rememberEntries(
    game: ManagedGame,
    files: readonly IdentifiedFile[],
  ): Promise<void> {
    for (const { entryKey, hash } of files) {
      // Compared by hash, not by name, as the game may keep the same content under another name.
      const own = entryKey && game.files.find((file) => file.isWhole && file.hash === hash);
      if (own) await this.hasher.rememberEntry(own.filePath, entryKey);
    }
  }

  /** What the game had before it grew. */
  private async removeOthers(game: ManagedGame, files: readonly GameFile[]): Promise<void> {
    const needed = new Set(files.map((file) => file.relativePath));
    const others = game.files.filter((file) => !needed.has(file.relativePath));
    for (const { filePath } of others) {
      await rm(filePath, { force: true });
      // Otherwise the hasher would go on telling what the deleted file was when last seen.
      await this.hasher.forget(filePath);
    }
    if (others.length > 0) await this.games.refresh(game.gameId);
  }
}

/**
 * Each part must either be among the files unchanged, under whatever name, or be the beginning of
 * the file with its own path. One part that fits neither way means another game.
 */
async function isBeginningOfGame(
  { content }: ManagedGame,
  files: readonly IdentifiedFile[],
): Promise<boolean> {
  for (const part of content) {
    if (files.some((file) => file.hash === part.hash)) continue;
    const file = files.find(({ relativePath }) => relativePath === part.relativePath);
    if (!file || !(await isBeginningOfFile(part.filePath, file.filePath))) return false;
  }
  // A game without content is no beginning, though the loop found nothing against it.
  return content.length > 0;
}

/** True for what an interrupted copy of a file leaves. */
async function isBeginningOfFile(partFilePath: string, filePath: string): Promise<boolean> {
  const part = await findFile(partFilePath);
  const file = await findFile(filePath);
  // Files of equal size are refused: equal ones were matched by hash before, and different ones
  // are no beginning.
  if (!part || !file || part.size >= file.size) return false;
  // Hashes just as many bytes of the whole file as the part has: for a part of 3 bytes and a file
  // of 5, the first 3 of each.
  return (await hashFile(partFilePath, part.size)) === (await hashFile(filePath, part.size));
}

/** What the copy alone wouldn't tell: its console and its name. */
function listNotes(
  game: ManagedGame,
  mainFilePath: string,
  { probedPath, shownFileName, systemId }: GameCopyRequest,
): GameNote[] {
  const notes: GameNote[] = [];
  if (!game.keptSystemId && resolvePlatformHintByExtension(probedPath) === systemId) {
    notes.push({ name: createSystemNoteName(systemId), text: "" });
  }
  const toldFileName = game.keptFileName ?? path.basename(mainFilePath);
  // Compared without extensions, so a name that differs only there needs no note. A name kept by
  // an earlier note comes before that of the main file.
  if (nameGame(shownFileName) !== nameGame(toldFileName)) {
    notes.push({ name: fileNameNote, text: shownFileName });
  }
  return notes;
}

function nameGame(fileName: string): string {
  return path.parse(resolveTitleFileName(fileName)).name;
}

/**
 * The path is empty when the game has no file that can be started.
 */
function describeRom({ gameId, keptSystemId, primaryFilePaths }: ManagedGame) {
  return { gameId, keptSystemId, managedFilePath: primaryFilePaths[0] ?? "" };
}
