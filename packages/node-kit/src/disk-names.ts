import { isUtf8 } from "node:buffer";
import { type Dirent, readdir } from "node:fs";
import path from "node:path";
import { promisify } from "node:util";
import { decodeOldNames } from "./old-encodings.ts";

/**
 * Linux lets names be any bytes, such as those that a foreign archive brought. Where they are no
 * UTF-8, our strings hold each of them as a half character, which no real text has.
 */
const firstByteCharacter = 0xdc00;
const byteCharacters = /\p{Surrogate}/u;
/** What the system's own strings have in place of such bytes. */
const lostCharacter = "\ufffd";

const readFolder = promisify(readdir);

/** For every file of the user: the path as the system needs it. */
export function toDiskPath(filePath: string): string | Buffer {
  if (!byteCharacters.test(filePath)) return filePath;
  const parts = Array.from(filePath, (character) =>
    byteCharacters.test(character)
      ? Buffer.from([character.charCodeAt(0) - firstByteCharacter])
      : Buffer.from(character),
  );
  return Buffer.concat(parts);
}

/** For people, and for the names of the library's copies. */
export function toReadableName(name: string): string {
  const bytes = toDiskPath(name);
  return typeof bytes === "string" ? name : (decodeOldNames([bytes])[0] ?? name);
}

export async function readEntries(
  folderPath: string,
): Promise<Pick<Dirent, "isDirectory" | "isFile" | "name">[]> {
  const entries = await readFolder(toDiskPath(folderPath), { withFileTypes: true });
  if (!entries.some(({ name }) => name.includes(lostCharacter))) return entries;
  const rawEntries = await readFolder(toDiskPath(folderPath), {
    encoding: "buffer",
    withFileTypes: true,
  });
  return rawEntries.map((entry) => ({
    isDirectory: () => entry.isDirectory(),
    isFile: () => entry.isFile(),
    name: fromDiskName(entry.name),
  }));
}

/** The path of a file that was chosen where such names are shown with their bytes lost. */
export async function restoreDiskPath(filePath: string): Promise<string> {
  if (!filePath.includes(lostCharacter)) return filePath;
  const folderPath = await restoreDiskPath(path.dirname(filePath));
  const entries = await readEntries(folderPath).catch(() => []);
  const shownName = path.basename(filePath);
  const entry = entries.find(({ name }) => toDiskPath(name).toString() === shownName);
  return path.join(folderPath, entry?.name ?? shownName);
}

export function fromDiskPath(diskPath: Uint8Array): string {
  // Only Linux has such names, and a slash is never a part of another character.
  const names = Buffer.from(diskPath).toString("latin1").split("/");
  return names.map((name) => fromDiskName(Buffer.from(name, "latin1"))).join("/");
}

function fromDiskName(name: Buffer): string {
  if (isUtf8(name)) return name.toString("utf8");
  return Array.from(name, (byte) =>
    String.fromCharCode(byte < 0x80 ? byte : firstByteCharacter + byte),
  ).join("");
}
