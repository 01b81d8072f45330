import path from "node:path";
import { toReadableName } from "@retrovane/node-kit/disk-names";
import { isPathWithin, resolveLinks } from "../path-relations.ts";
import { isMusicPlaylist } from "../platform-probe/music.ts";
import { isDiscDescriptorFilePath, renameDescriptorReferences } from "./descriptor-references.ts";
import { type FilePlace, FolderPlace } from "./file-place.ts";
import { readSheet } from "./sheet.ts";

export interface DiscCompanionFileReference {
  /** On the disk or in the archive. */
  sourceFilePath: string;
  /** Where it goes, seen from the folder of the image's main file. */
  relativePath: string;
  /**
   * "moved" when its sheet names another place, in which there is nothing; "elsewhere" when it lies
   * neither beside nor below the main file.
   */
  state: "as named" | "moved" | "elsewhere";
  /** What has to be written for a sheet that would not find its files in the library. */
  text?: string;
}

export interface DiscImage {
  /** Like that of the other files. */
  text?: string;
  /** The files that the main one needs; a playlist brings those of its discs along. */
  companions: DiscCompanionFileReference[];
}

/** Far more than any game has: each is looked for on the disk. */
const mostNamedFiles = 1000;

/** Without companions when the file is no sheet and no playlist. */
export async function readDiscImage(
  mainFilePath: string,
  place: FilePlace,
  mainDirectoryPath = ".",
): Promise<DiscImage> {
  if (!isDiscDescriptorFilePath(mainFilePath)) return { companions: [] };
  // What lies in the same archive belongs to the game anyway.
  const isNeighbour = place.isOpen ? await createNeighbourTest(mainFilePath) : async () => true;
  const visitedKeys = new Set<string>();
  const textByKey = new Map<string, string>();
  let namedFiles = 0;

  const visit = async (
    sheetPath: string,
    directoryPath: string,
  ): Promise<DiscCompanionFileReference[]> => {
    const key = place.createKey(sheetPath);
    if (!isDiscDescriptorFilePath(sheetPath) || visitedKeys.has(key)) return [];
    visitedKeys.add(key);

    const sheet = await readSheet(sheetPath, place);
    if (!sheet || isMusicPlaylist(sheet.names)) return [];
    namedFiles += sheet.names.length;
    if (namedFiles > mostNamedFiles) {
      throw new Error(`“${toReadableName(path.basename(mainFilePath))}” names too many files.`);
    }
    const own: DiscCompanionFileReference[] = [];
    const newNames = new Map<string, string>();
    for (const name of sheet.names) {
      const file = await locate(sheetPath, name.trim(), directoryPath, place);
      if (!(await isNeighbour(file.sourceFilePath))) file.state = "elsewhere";
      own.push(file);
      if (file.state === "moved") {
        const newName = path.relative(directoryPath, file.relativePath);
        newNames.set(name, newName.replaceAll(path.sep, "/"));
      }
    }
    if (!sheet.isReadable || newNames.size > 0) {
      textByKey.set(key, renameDescriptorReferences(sheetPath, sheet.text, newNames));
    }
    const nested: DiscCompanionFileReference[] = [];
    for (const { relativePath, sourceFilePath } of own) {
      nested.push(...(await visit(sourceFilePath, path.dirname(relativePath))));
    }
    return [...own, ...nested];
  };

  const companions = await visit(mainFilePath, mainDirectoryPath);
  const byFile = new Map(companions.map((file) => [place.createKey(file.sourceFilePath), file]));
  return {
    text: textByKey.get(place.createKey(mainFilePath)),
    companions: [...byFile].map(([key, file]) => ({ ...file, text: textByKey.get(key) })),
  };
}

/** For a sheet on the disk. */
export async function collectDiscCompanionFileReferences(
  descriptorFilePath: string,
): Promise<DiscCompanionFileReference[]> {
  return (await readDiscImage(descriptorFilePath, new FolderPlace())).companions;
}

/** The files of a disc image on the disk that are no games by themselves. */
export async function listCompanionFilePaths(mainFilePath: string): Promise<string[]> {
  const references = await collectDiscCompanionFileReferences(mainFilePath);
  return references
    .filter(({ state }) => state !== "elsewhere")
    .map(({ sourceFilePath }) => sourceFilePath);
}

/** A sheet that came from elsewhere may name a place that isn't there: its files lie beside it. */
export async function findNamedFile(
  sheetPath: string,
  name: string,
  place: FilePlace,
): Promise<string | undefined> {
  const baseName = path.win32.basename(name);
  const filePath = await place.find(sheetPath, name);
  return filePath || baseName === name ? filePath : place.find(sheetPath, baseName);
}

async function locate(
  sheetPath: string,
  name: string,
  directoryPath: string,
  place: FilePlace,
): Promise<DiscCompanionFileReference> {
  const folderPath = path.dirname(sheetPath);
  const foundPath = await findNamedFile(sheetPath, name, place);
  const relativePath = path.join(directoryPath, name);
  if (!isAbsolute(name) && !leavesFolder(relativePath)) {
    // An emulator looks for the file under the very name that the sheet gives it.
    const sourceFilePath = foundPath ?? path.join(folderPath, name);
    return { relativePath, sourceFilePath, state: "as named" };
  }
  const sourceFilePath = foundPath ?? path.join(folderPath, path.win32.basename(name));
  const newPath = path.join(directoryPath, path.relative(folderPath, sourceFilePath));
  // In an archive it may lie above the main file.
  return { relativePath: newPath.replace(/^(?:\.\.[/\\])+/, ""), sourceFilePath, state: "moved" };
}

/**
 * Tells which files lie beside or below a game's main file. Whatever is a link lies where that leads,
 * too.
 */
export async function createNeighbourTest(
  mainFilePath: string,
): Promise<(filePath: string) => Promise<boolean>> {
  const folderPaths = [
    await resolveLinks(path.dirname(mainFilePath)),
    path.dirname(await resolveLinks(mainFilePath)),
  ];
  return async (filePath) => {
    const place = await resolveLinks(filePath);
    return folderPaths.some((folderPath) => isPathWithin(place, folderPath));
  };
}

function isAbsolute(name: string): boolean {
  return path.isAbsolute(name) || path.win32.isAbsolute(name);
}

function leavesFolder(relativePath: string): boolean {
  return path.isAbsolute(relativePath) || relativePath.split(/[/\\]/).includes("..");
}
