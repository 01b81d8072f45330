import { readFile } from "node:fs/promises";
import path from "node:path";
import type { PlatformId } from "@retrovane/shared/platform";
import { isDiscDescriptorFilePath } from "../disc-images/descriptor-references.ts";
import { createStamp, isSameVersion } from "../find-file.ts";
import type { FileContentRecord } from "./content-hasher.ts";
import { createContentKey, selectGameContent } from "./game-content.ts";
import { fileNameNote, findKeptSystemId, isGameNote } from "./game-notes.ts";
import { type FolderFiles, selectPrimaryManagedRomFilePaths } from "./managed-game-folder.ts";

export interface ManagedFile {
  filePath: string;
  relativePath: string;
  size: number;
  /** SHA-1; absent as long as nobody needed to read the file for it. */
  hash?: string;
  /** False for a file that is lost or was cut short: the rest is what it was. */
  isWhole: boolean;
}

/** One folder of the managed library. */
export interface ManagedGame {
  gameId: string;
  directoryPath: string;
  /** What is played and what describes it. */
  files: ManagedFile[];
  /** What is played. */
  content: ManagedFile[];
  /** Absent until the hashes of all its content are known. */
  contentKey?: string;
  /** False when something of it is lost that no other file has. */
  isWhole: boolean;
  /**
   * The files that can be started; several are copies under several names. There are none left of a
   * game that is gone.
   */
  primaryFilePaths: string[];
  /** The console found when the game was copied, where the copy alone can't tell it. */
  keptSystemId?: PlatformId;
  /** What the game was called when it was copied, where the copy's name doesn't tell. */
  keptFileName?: string;
  /** Another one when what the copy alone tells may have changed. */
  stamp: string;
}

/** `formerPaths` are those of files that the folder had, seen from there. */
export async function createManagedGame(
  directoryPath: string,
  folderFiles: FolderFiles,
  formerPaths: readonly string[],
  records: ReadonlyMap<string, FileContentRecord>,
): Promise<ManagedGame> {
  const relativePaths = [...folderFiles.keys()].sort();
  const files = [...new Set([...relativePaths, ...formerPaths])].flatMap((relativePath) => {
    const filePath = path.join(directoryPath, relativePath);
    const version = folderFiles.get(relativePath);
    const record = records.get(filePath);
    const { size } = record ?? version ?? {};
    if (size === undefined || isGameNote(filePath)) return [];
    const isWhole = version?.size === size;
    const isSame = !isWhole || (record && isSameVersion({ ...version, ...record }, version));
    return [{ filePath, relativePath, size, hash: isSame ? record?.hash : undefined, isWhole }];
  });
  const content = selectGameContent(files);
  const hashes = content.flatMap((file) => file.hash ?? []);
  const isKnown = content.length > 0 && hashes.length === content.length;
  const primaryPaths = selectPrimaryManagedRomFilePaths(relativePaths);
  const stampedPaths = [primaryPaths[0] ?? "", ...relativePaths.filter(isGameNote)];
  return {
    gameId: path.basename(directoryPath).toLowerCase(),
    directoryPath,
    files,
    content,
    contentKey: isKnown ? createContentKey(hashes) : undefined,
    isWhole: files.every((file) => file.isWhole || files.some((other) => replaces(other, file))),
    primaryFilePaths: primaryPaths.map((relativePath) => path.join(directoryPath, relativePath)),
    keptSystemId: findKeptSystemId(relativePaths),
    keptFileName: folderFiles.has(fileNameNote)
      ? await readFile(path.join(directoryPath, fileNameNote), "utf8")
      : undefined,
    stamp: stampedPaths.map((relativePath) => createStamp(folderFiles.get(relativePath))).join(),
  };
}

function replaces(other: ManagedFile, lost: ManagedFile): boolean {
  const isSheet = isDiscDescriptorFilePath(lost.relativePath);
  return (
    other.isWhole &&
    (isSheet ? isDiscDescriptorFilePath(other.relativePath) : other.hash === lost.hash)
  );
}
