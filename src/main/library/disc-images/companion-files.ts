/*
 * Follows a descriptor on disk to the files it names, and on through any descriptors among them,
 * into one flat list. Each name yields two paths: the relative one keeps the descriptor's writing,
 * while the source path is what the search on disk found. The recursion shares one set of visited
 * paths, which makes playlists that name each other come to an end.
 */
import { readdir } from "node:fs/promises";
import path from "node:path";
import { normalizeArchiveEntryPath } from "../archive/archive-entry-paths.ts";
import { readTextFile } from "../file-content.ts";
import { findFile } from "../find-file.ts";
import {
  isDiscDescriptorFilePath,
  parseDescriptorReferencePaths,
} from "./descriptor-references.ts";

export interface DiscCompanionFileReference {
  /** Where the file belongs, seen from the folder of the top-level descriptor. */
  relativePath: string;
  sourceFilePath: string;
}

/** The files that a descriptor on disk needs; a playlist brings those of its discs along. */
export async function collectDiscCompanionFileReferences(
  descriptorFilePath: string,
  ownerDestinationDirectoryPath = ".",
): Promise<DiscCompanionFileReference[]> {
  const references = await collectReferences(
    descriptorFilePath,
    ownerDestinationDirectoryPath,
    new Set(),
  );
  // A file named twice keeps the position of its first reference but the `relativePath` of its
  // last.
  return [
    ...new Map(references.map((reference) => [reference.sourceFilePath, reference])).values(),
  ];
}

async function collectReferences(
  descriptorFilePath: string,
  ownerDirectoryPath: string,
  visitedFilePaths: Set<string>,
): Promise<DiscCompanionFileReference[]> {
  const filePath = path.resolve(descriptorFilePath);
  if (!isDiscDescriptorFilePath(filePath) || visitedFilePaths.has(filePath)) return [];
  visitedFilePaths.add(filePath);

  // A descriptor without text names nothing, except a .ccd, whose companions come from its own
  // file name.
  const text = (await readTextFile(filePath)) ?? "";
  const own: DiscCompanionFileReference[] = [];
  for (const written of parseDescriptorReferencePaths(filePath, text)) {
    const relativePath = resolveRelativePath(ownerDirectoryPath, written);
    if (!relativePath) continue;
    own.push({ relativePath, sourceFilePath: await findReferencedFilePath(filePath, written) });
  }
  const nested: DiscCompanionFileReference[] = [];
  for (const reference of own) {
    // Names in a nested sheet count from that sheet's folder: "a.bin" in "Disc 1/Game.cue" becomes
    // "Disc 1/a.bin".
    const directoryPath = path.dirname(reference.relativePath);
    nested.push(
      ...(await collectReferences(reference.sourceFilePath, directoryPath, visitedFilePaths)),
    );
  }
  return [...own, ...nested];
}

/** As written: an emulator looks for the file under that name. */
function resolveRelativePath(ownerDirectoryPath: string, written: string): string | undefined {
  const reference = written.trim();
  if (reference === "") return undefined;
  const relativePath = path.isAbsolute(reference)
    ? path.basename(reference)
    : path.join(ownerDirectoryPath, reference);
  // `path.join` has resolved inner steps by now: "d/../a.bin" is "a.bin" and stays, whereas
  // "../a.bin" seen from "." keeps its ".." and is dropped.
  const leavesTheFolder =
    path.isAbsolute(relativePath) || relativePath.split(/[/\\]+/).includes("..");
  return leavesTheFolder || relativePath === "." ? undefined : relativePath;
}

/**
 * The file that a descriptor means. Many were written on systems where neither letter case nor the
 * kind of slash counts.
 */
export async function findReferencedFilePath(
  descriptorFilePath: string,
  written: string,
): Promise<string> {
  const directoryPath = path.dirname(descriptorFilePath);
  const exactPath = path.resolve(directoryPath, written.trim());
  if (await findFile(exactPath)) return exactPath;
  let foundPath = directoryPath;
  for (const segment of normalizeArchiveEntryPath(written.trim()).split("/")) {
    const names: string[] = await readdir(foundPath).catch(() => []);
    const name = names.find((each) => foldName(each) === foldName(segment));
    // The caller gets the path as written even when nothing lies there, so a lost file is still
    // listed.
    if (!name) return exactPath;
    foundPath = path.join(foundPath, name);
  }
  return foundPath;
}

/**
 * Without `normalize`, an "é" stored as a letter plus a combining accent would differ from the
 * single character.
 */
function foldName(name: string): string {
  return name.normalize().toLowerCase();
}
