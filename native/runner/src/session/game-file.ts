/*
 * Makes a game's file available under a path on the disk, whether it lies there by itself or in an
 * archive. An archive's entry is first unpacked into a temporary folder, which then belongs to the
 * returned object until its `dispose` is called. If opening fails on the way, the folder is
 * removed before the error is passed on.
 */
import { access, mkdtemp, readFile, rm, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { DesktopArchiveReaderFactory } from "@retrovane/node-kit/archive/archive-reader-factory";
import { explainMissingFile } from "@retrovane/node-kit/explain-missing-file";
import type { LoadRomPayload } from "@retrovane/shared/emulation";
import { describeMissingGame, resolveRomSourceHostFilePath } from "@retrovane/shared/library";

export interface GameFile {
  /** Absent when the core reads the file by itself. */
  content: Buffer | null;
  /**
   * For a game from an archive this path is gone after `dispose`, so a core that reads by itself
   * must be done with it.
   */
  filePath: string;
  sizeBytes: number;
  /** Removes what had to be unpacked. */
  dispose(): Promise<void>;
}

/** `readByCore`: the core wants a path instead of the content, as those of disc consoles do. */
export async function openGameFile(
  { gameId, source, title }: Pick<LoadRomPayload, "gameId" | "source" | "title">,
  readByCore: boolean,
): Promise<GameFile> {
  // For an archive this looks at the archive itself, before a temporary folder is made.
  await access(resolveRomSourceHostFilePath(source)).catch(
    explainMissingFile(describeMissingGame(gameId, title)),
  );
  const { dispose, filePath } =
    source.kind === "file"
      ? { dispose: async () => {}, filePath: source.filePath }
      : await unpack(source.archivePath, source.entryPath);
  try {
    const sizeBytes = (await stat(filePath)).size;
    if (sizeBytes === 0) throw new Error(describeMissingGame(gameId, title, "empty"));
    return { content: readByCore ? null : await readFile(filePath), dispose, filePath, sizeBytes };
  } catch (error) {
    // The caller gets no object to dispose of when this throws.
    await dispose();
    throw error;
  }
}

async function unpack(archivePath: string, entryPath: string) {
  const folderPath = await mkdtemp(path.join(tmpdir(), "retrovane-game-"));
  const dispose = () => rm(folderPath, { recursive: true, force: true });
  // Only the last part of the entry's path is kept, so "disc/game.bin" needs no subfolder.
  const filePath = path.join(folderPath, path.basename(entryPath));
  try {
    const archive = await new DesktopArchiveReaderFactory().openArchive(archivePath);
    // Without a reader for the archive the whole chain gives undefined, which ends in the error
    // below. Otherwise the reader is released even if unpacking fails.
    const isUnpacked = await archive
      ?.extractEntryToFile(entryPath, filePath)
      .finally(() => archive.dispose?.());
    if (isUnpacked) return { dispose, filePath };
    throw new Error(`${entryPath} could not be unpacked from ${path.basename(archivePath)}.`);
  } catch (error) {
    await dispose();
    throw error;
  }
}
