import type { Stats } from "node:fs";
import { readFile } from "node:fs/promises";
import path from "node:path";
import { readEntries, toDiskPath, toReadableName } from "@retrovane/node-kit/disk-names";
import { readFilePrefix } from "@retrovane/node-kit/file-content";
import { findFile, ignoreMissing } from "../find-file.ts";
import { isPathWithin } from "../path-relations.ts";

export const maximumSheetByteLength = 2 * 1024 * 1024;

/** Where the files of a disc image lie: in folders or in an archive. */
export interface FilePlace {
  /** Absent when there is no such file, or it is far too large for a sheet or a playlist. */
  readSheet(filePath: string): Promise<Buffer | undefined>;
  readPrefix(filePath: string, byteLength: number): Promise<Buffer | undefined>;
  /** The file that a sheet means by a name. Many come from systems with other slashes and letter case. */
  find(sheetPath: string, name: string): Promise<string | undefined>;
  /** Equal for two ways of writing one path. */
  createKey(filePath: string): string;
  /** Its files may be anything of the user's, so that no sheet may have them from everywhere. */
  readonly isOpen: boolean;
}

export class FolderPlace implements FilePlace {
  readonly isOpen = true;
  private readonly namesByFolder = new Map<string, Promise<Map<string, string>>>();

  /** `passOver` sees why something can't be read, and throws what mustn't look like a missing file. */
  constructor(private readonly passOver: (error: Error) => undefined = ignoreMissing) {}

  async readSheet(filePath: string): Promise<Buffer | undefined> {
    const file = await this.findFile(filePath);
    if (!file || file.size > maximumSheetByteLength) return undefined;
    return readFile(toDiskPath(filePath)).catch(this.passOver);
  }

  async readPrefix(filePath: string, byteLength: number): Promise<Buffer | undefined> {
    // Opening a named pipe would wait for ever.
    if (!(await this.findFile(filePath))) return undefined;
    return readFilePrefix(filePath, byteLength).catch(this.passOver);
  }

  async find(sheetPath: string, name: string): Promise<string | undefined> {
    let foundPath = path.dirname(sheetPath);
    const exactPath = path.resolve(foundPath, name);
    // A place on its author's disk may be somebody else's here.
    const passOver = isPathWithin(exactPath, foundPath) ? this.passOver : () => undefined;
    if (await findFile(exactPath).catch(passOver)) return exactPath;
    for (const segment of path.posix.normalize(name.replaceAll("\\", "/")).split("/")) {
      const foundName = (await this.listNames(foundPath)).get(foldName(segment));
      if (foundName === undefined) return undefined;
      foundPath = path.join(foundPath, foundName);
    }
    return (await this.findFile(foundPath)) && foundPath;
  }

  createKey(filePath: string): string {
    return path.resolve(filePath);
  }

  private findFile(filePath: string): Promise<Stats | undefined> {
    return findFile(filePath).catch(this.passOver);
  }

  /** Read once: a playlist may name thousands of files that aren't there. */
  private listNames(folderPath: string): Promise<Map<string, string>> {
    const known = this.namesByFolder.get(folderPath);
    if (known) return known;
    const names = readEntries(folderPath).then(
      (entries) => new Map(entries.map(({ name }) => [foldName(toReadableName(name)), name])),
      (error) => new Map<string, string>(this.passOver(error)),
    );
    this.namesByFolder.set(folderPath, names);
    return names;
  }
}

function foldName(name: string): string {
  return name.normalize().toLowerCase();
}
