/*
 * Stores, lists, changes and deletes entries that belong to games, while an EntryLibraryKind
 * supplies the paths, the record's format and the finished entry. Reading goes from the record
 * through normalize to describe, and either may answer null. Lists leave such entries out, whereas
 * require throws. Updates and deletions of one entry share a queue; create and write run at once,
 * outside it.
 */
import { mkdir, rm } from "node:fs/promises";
import path from "node:path";
import { readJsonFile, writeFileAtomically } from "@retrovane/node-kit/atomic-file";
import { isRecord } from "../../settings/members.ts";
import { KeyedQueue } from "../managed/keyed-queue.ts";
import { isSafePathSegment } from "../managed/path-segments.ts";
import { mapSideBySide } from "../scan/map-side-by-side.ts";
import {
  gamesAtOnce,
  listSubdirectoryNames,
  readEntryDirectories,
  sortNewestFirst,
} from "./media-files.ts";

/**
 * Both ids are stored in the record and must match the folders where it lies, or the entry isn't
 * read.
 */
interface EntryMetadata {
  gameId: string;
  id: string;
}

export interface EntryRequest {
  entryId: string;
  gameId: string;
}

interface EntryLibraryKind<Metadata, Entry> {
  /** Begin the messages, as in "Clip library" and "Clip file". */
  name: string;
  fileName: string;
  resolveRootDirectoryPath(): string;
  /**
   * The record must lie directly in the entry's own folder, since that folder is derived from this
   * path and removed with all it holds on deletion.
   */
  resolveMetadataFilePath(gameId: string, entryId: string): string;
  /** Null for a record that describes no entry. */
  normalize(stored: Record<string, unknown>): Metadata | null;
  /** Null when what the record describes is gone. */
  describe(metadata: Metadata): Promise<Entry | null>;
  /**
   * Must be a text that Date.parse understands. It is called without its object, so it can't use
   * "this".
   */
  timeOf(entry: Entry): string;
}

/** Things kept for games: a folder for each below its game's, with a record beside the thing. */
export class EntryLibrary<Metadata extends EntryMetadata, Entry> {
  private readonly changes = new KeyedQueue();

  constructor(private readonly kind: EntryLibraryKind<Metadata, Entry>) {}

  /** Of one game, or of all. */
  async list(gameId?: string | null): Promise<Entry[]> {
    const rootDirectoryPath = this.kind.resolveRootDirectoryPath();
    await mkdir(rootDirectoryPath, { recursive: true });
    // Folders with a leading dot hold what is still in the making.
    const gameIds = gameId
      ? [gameId]
      : (await listSubdirectoryNames(rootDirectoryPath)).filter((name) => !name.startsWith("."));
    const entries = await mapSideBySide(gameIds, gamesAtOnce, (id) => this.listOfGame(id));
    return sortNewestFirst(entries.flat(), this.kind.timeOf);
  }

  async read(request: EntryRequest): Promise<Entry | null> {
    const metadata = await this.readMetadata(request);
    return metadata && this.kind.describe(metadata);
  }

  async require(request: EntryRequest): Promise<{ entry: Entry; metadata: Metadata }> {
    // Checked here because readMetadata answers unusable ids with null, which would pass for a
    // missing entry.
    this.assertSafe(request);
    const metadata = await this.readMetadata(request);
    if (!metadata) throw new Error(`${this.kind.name} entry was not found.`);
    const entry = await this.kind.describe(metadata);
    if (!entry) throw new Error(`${this.kind.fileName} was not found.`);
    return { entry, metadata };
  }

  /** Leaves nothing behind when it fails: nobody would see it, and the disk may be full. */
  async create(
    metadata: Metadata,
    origin: "copy" | "import",
    writeFiles: () => Promise<void>,
  ): Promise<Entry> {
    const directoryPath = this.resolveDirectoryPath({
      entryId: metadata.id,
      gameId: metadata.gameId,
    });
    await mkdir(directoryPath, { recursive: true });
    try {
      await writeFiles();
      return await this.write(metadata, origin);
    } catch (error) {
      // The whole folder goes, with anything that lay in it before, so the id must be a new one. A
      // failure to remove it is swallowed, so that the caller gets the first error.
      await rm(directoryPath, { force: true, recursive: true }).catch(() => {});
      throw error;
    }
  }

  async write(
    metadata: Metadata,
    origin: "capture" | "copy" | "import" | "update",
  ): Promise<Entry> {
    await writeFileAtomically(
      this.kind.resolveMetadataFilePath(metadata.gameId, metadata.id),
      JSON.stringify(metadata, null, 2),
      { backup: false },
    );
    // The entry is built from the files just written, so a record whose thing is missing fails
    // here instead of being returned.
    const entry = await this.kind.describe(metadata);
    if (!entry) throw new Error(`${this.kind.name} entry could not be read after ${origin}.`);
    return entry;
  }

  /** Changes to one entry follow each other: each builds on what the one before stored. */
  update(request: EntryRequest, change: (stored: Metadata) => Metadata): Promise<Entry> {
    return this.inTurn(request, async () => {
      // The record is read within the turn; read earlier, it could lack what the change before has
      // stored.
      const { metadata } = await this.require(request);
      return this.write(change(metadata), "update");
    });
  }

  async delete(request: EntryRequest): Promise<Entry[]> {
    this.assertSafe(request);
    // Waiting for its turn keeps a running update from writing its record into a folder that is
    // being removed. An update queued later fails, as it finds no record.
    await this.inTurn(request, () =>
      rm(this.resolveDirectoryPath(request), { force: true, recursive: true }),
    );
    return this.list(request.gameId);
  }

  assertSafe({ entryId, gameId }: EntryRequest): void {
    if (!isSafePathSegment(gameId) || !isSafePathSegment(entryId)) {
      throw new Error(`Invalid ${this.kind.name.toLowerCase()} identifier.`);
    }
  }

  resolveDirectoryPath({ entryId, gameId }: EntryRequest): string {
    return path.dirname(this.kind.resolveMetadataFilePath(gameId, entryId));
  }

  private inTurn<Result>(request: EntryRequest, change: () => Promise<Result>): Promise<Result> {
    // Checked ids contain no slash, so two entries can't share a key.
    return this.changes.run(`${request.gameId}/${request.entryId}`, change);
  }

  private async listOfGame(gameId: string): Promise<Entry[]> {
    if (!isSafePathSegment(gameId)) return [];
    // Any entry id leads to the same parent: from "game/entry/record.json" to "game/entry", and
    // from there to "game".
    const gameDirectoryPath = path.dirname(this.resolveDirectoryPath({ entryId: "entry", gameId }));
    return readEntryDirectories(gameDirectoryPath, (entryId) => this.read({ entryId, gameId }));
  }

  private async readMetadata({ entryId, gameId }: EntryRequest): Promise<Metadata | null> {
    if (!isSafePathSegment(gameId) || !isSafePathSegment(entryId)) return null;
    const filePath = this.kind.resolveMetadataFilePath(gameId, entryId);
    // A missing or damaged record counts as no entry, so one bad file doesn't spoil a list.
    const stored = await readJsonFile(filePath).catch(() => null);
    const isOfEntry = isRecord(stored) && stored.id === entryId && stored.gameId === gameId;
    return isOfEntry ? this.kind.normalize(stored) : null;
  }
}
