import { lstat, mkdir, mkdtemp, readdir, realpath, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { createTemporaryPath, isLeftoverTemporaryName } from "../temporary-names.ts";
import { createSevenZipArguments, startSevenZip, waitForSuccess } from "./seven-zip-program.ts";
import type { StoredArchiveEntry } from "./stored-entries.ts";

const cacheFolderPrefix = "retrovane-7z-cache-";

/** The command line has an end; beyond this the whole archive is unpacked. */
const maximumArgumentCharacters = 30_000;

/** Entries of one archive, unpacked in one run for being read many times. */
export class SevenZipCacheFolder {
  private folder?: Promise<string>;
  private readonly preparedEntries = new Set<StoredArchiveEntry>();

  constructor(private readonly archivePath: string) {}

  async prepare(entries: readonly StoredArchiveEntry[]): Promise<void> {
    const wanted = [...new Set(entries)].filter((entry) => !this.preparedEntries.has(entry));
    if (wanted.length === 0) return;
    this.folder ??= createCacheFolder();
    const storedPaths = wanted.map((entry) => entry.storedPath);
    const fits = storedPaths.join('" "-i!').length <= maximumArgumentCharacters;
    const { child, output } = await startSevenZip(
      createSevenZipArguments(
        "x",
        ["-y", "-bd", `-o${await this.folder}`],
        this.archivePath,
        fits ? storedPaths : [],
      ),
    );
    output.resume();
    if (!(await waitForSuccess(child))) return;
    for (const entry of wanted) this.preparedEntries.add(entry);
  }

  /** Only a regular file that really lies in the folder; an archive may hold links to anywhere. */
  async find(entry: StoredArchiveEntry): Promise<string | undefined> {
    if (!this.folder || !this.preparedEntries.has(entry)) return undefined;
    const folder = await this.folder;
    const filePath = path.join(folder, ...entry.entryPath.split("/"));
    const status = await lstat(filePath).catch(() => undefined);
    if (!status?.isFile() || status.size !== (entry.size ?? status.size)) return undefined;
    return (await realpath(filePath)) === filePath ? filePath : undefined;
  }

  async dispose(): Promise<void> {
    const folder = await this.folder;
    this.folder = undefined;
    this.preparedEntries.clear();
    if (folder) await rm(path.dirname(folder), { recursive: true, force: true });
  }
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
        if (!content || isLeftoverTemporaryName(content, isRunning)) {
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

function isRunning(processId: number): boolean {
  try {
    return process.kill(processId, 0);
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "EPERM";
  }
}
