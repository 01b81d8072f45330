import { lstat, mkdir, mkdtemp, readdir, realpath, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { readChecksum } from "../file-content.ts";
import { measureRoom } from "../free-space.ts";
import { createTemporaryPath, isLeftoverTemporaryName } from "../temporary-names.ts";
import { createSevenZipArguments, startSevenZip, waitForSuccess } from "./seven-zip-program.ts";
import type { StoredArchiveEntry } from "./stored-entries.ts";

const cacheFolderPrefix = "retrovane-7z-cache-";

/** What a command line can hold, with room for the rest of it. */
const maximumNameCharacters = process.platform === "win32" ? 24_000 : 500_000;

/** Entries of one archive, unpacked together for being read many times. */
export class SevenZipCacheFolder {
  private folder?: Promise<string>;
  private readonly preparedEntries = new Set<StoredArchiveEntry>();

  constructor(private readonly archivePath: string) {}

  /** What finds no room is left to be unpacked by itself. */
  async prepare(entries: readonly StoredArchiveEntry[]): Promise<void> {
    const wanted = [...new Set(entries)].filter((entry) => !this.preparedEntries.has(entry));
    // The library's copies may need as much again of the same disk.
    let room = (await measureRoom(tmpdir())) / 2;
    const fitting = wanted.filter(({ size = 0 }) => {
      room -= size;
      return room >= 0;
    });
    for (const batch of createBatches(fitting)) {
      const succeeded = await this.unpack(batch);
      for (const entry of batch) {
        // One damaged entry fails the run; the others are as good as ever.
        if (succeeded || (await this.isIntact(entry))) this.preparedEntries.add(entry);
      }
    }
  }

  async find(entry: StoredArchiveEntry): Promise<string | undefined> {
    return this.preparedEntries.has(entry) ? this.findFile(entry) : undefined;
  }

  async dispose(): Promise<void> {
    const folder = await this.folder;
    this.folder = undefined;
    this.preparedEntries.clear();
    if (folder) await rm(path.dirname(folder), { recursive: true, force: true });
  }

  private async unpack(entries: readonly StoredArchiveEntry[]): Promise<boolean> {
    this.folder ??= createCacheFolder();
    const { child, output } = await startSevenZip(
      createSevenZipArguments(
        "x",
        ["-y", "-bd", `-o${await this.folder}`],
        this.archivePath,
        entries.map((entry) => entry.storedPath),
      ),
    );
    output.resume();
    return waitForSuccess(child);
  }

  private async isIntact(entry: StoredArchiveEntry): Promise<boolean> {
    const filePath = await this.findFile(entry);
    return filePath !== undefined && (await readChecksum(filePath)) === entry.crc32;
  }

  /** Only a regular file that really lies in the folder; an archive may hold links to anywhere. */
  private async findFile(entry: StoredArchiveEntry): Promise<string | undefined> {
    if (!this.folder) return undefined;
    const filePath = path.join(await this.folder, ...entry.entryPath.split("/"));
    const status = await lstat(filePath).catch(() => undefined);
    if (!status?.isFile() || status.size !== (entry.size ?? status.size)) return undefined;
    return (await realpath(filePath)) === filePath ? filePath : undefined;
  }
}

function createBatches(entries: readonly StoredArchiveEntry[]): StoredArchiveEntry[][] {
  const batches: StoredArchiveEntry[][] = [];
  let room = 0;
  for (const entry of entries) {
    room -= entry.storedPath.length + 10;
    if (room < 0) {
      batches.push([]);
      room = maximumNameCharacters;
    }
    batches.at(-1)?.push(entry);
  }
  return batches;
}

/** Removes the cache folders of processes that ended without doing so. */
export async function removeAbandonedSevenZipCaches(): Promise<void> {
  const names = await readdir(tmpdir()).catch(() => []);
  await Promise.all(
    names
      .filter((name) => name.startsWith(cacheFolderPrefix))
      .map(async (name) => {
        const folder = path.join(tmpdir(), name);
        const [content] = await readdir(folder).catch(() => []);
        if (!content || isLeftoverTemporaryName(content, isProcessRunning)) {
          // It may be another user's.
          await rm(folder, { recursive: true, force: true }).catch(() => {});
        }
      }),
  );
}

/** The inner folder's name says whose it is. */
async function createCacheFolder(): Promise<string> {
  const folder = await mkdtemp(path.join(await realpath(tmpdir()), cacheFolderPrefix));
  const unpackedFolder = createTemporaryPath(path.join(folder, "unpacked"));
  // Another process may have taken the still empty folder for an abandoned one.
  await mkdir(unpackedFolder, { recursive: true });
  return unpackedFolder;
}

export function isProcessRunning(processId: number): boolean {
  try {
    return process.kill(processId, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "EPERM";
  }
}
