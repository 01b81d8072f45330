import { randomUUID } from "node:crypto";
import { copyFile, mkdir, open, readFile, rm, writeFile } from "node:fs/promises";
import path from "node:path";
import { renamePatiently } from "./held-files.ts";
import { stringifyInParts } from "./json-parts.ts";

export interface AtomicWriteOptions {
  /** Keep the previous content under the same name with ".bak" appended. */
  backup?: boolean;
  encoding?: BufferEncoding;
  /** Who may read and write the new file. */
  mode?: number;
}

/** The file holds either its old or its complete new content at every moment. */
export async function writeFileAtomically(
  filePath: string,
  data: string | Uint8Array,
  options: AtomicWriteOptions | BufferEncoding = {},
): Promise<void> {
  const {
    backup = true,
    encoding,
    mode,
  }: AtomicWriteOptions = typeof options === "string" ? { encoding: options } : options;
  await replaceFileAtomically(filePath, async (temporaryPath) => {
    await writeToDisk(temporaryPath, data, encoding, mode);
    if (backup) await copyFile(filePath, createBackupFilePath(filePath)).catch(() => {});
  });
}

/** A broken file doesn't push out the good copy that a read would fall back to. */
export async function writeJsonFileAtomically(
  filePath: string,
  value: unknown,
  isReplacedFileSound = () => isJsonFile(filePath),
): Promise<void> {
  await replaceFileAtomically(filePath, async (temporaryPath) => {
    await writeToDisk(temporaryPath, await stringifyInParts(value));
    if (!(await isReplacedFileSound())) return;
    await copyFile(filePath, createBackupFilePath(filePath)).catch(() => {});
  });
}

/** `write` makes the whole new content at a temporary path, which then takes the file's place. */
export async function replaceFileAtomically(
  filePath: string,
  write: (temporaryPath: string) => Promise<void>,
): Promise<void> {
  const directoryPath = path.dirname(filePath);
  const name = path.basename(filePath).slice(0, 60); // it may be as long as a name can be
  const temporaryPath = path.join(
    directoryPath,
    `.${name}.${process.pid}.${Date.now()}.${randomUUID()}.tmp`,
  );
  await mkdir(directoryPath, { recursive: true });
  try {
    await write(temporaryPath);
    await renamePatiently(temporaryPath, filePath);
  } catch (error) {
    await rm(temporaryPath, { force: true }).catch(() => {});
    throw error;
  }
}

/** For large files: Node's own way to read a text decodes it piece by piece. */
export async function readText(filePath: string): Promise<string> {
  return (await readFile(filePath)).toString("utf8");
}

export async function readJsonFile(filePath: string): Promise<unknown> {
  return JSON.parse(await readText(filePath));
}

/**
 * The stored value, else its backup; nothing when neither is there and whole. Fails when a file can't
 * be read for now: that says nothing about what is in it.
 */
export async function readJsonFileWithBackup(filePath: string): Promise<unknown> {
  for (const candidate of [filePath, createBackupFilePath(filePath)]) {
    try {
      return await readJsonFile(candidate);
    } catch (error) {
      if (!isMissingOrBroken(error)) throw error;
    }
  }
  return undefined;
}

export function isMissingOrBroken(error: unknown): boolean {
  return error instanceof SyntaxError || (error as NodeJS.ErrnoException).code === "ENOENT";
}

function isJsonFile(filePath: string): Promise<boolean> {
  return readJsonFile(filePath).then(
    () => true,
    () => false,
  );
}

export function createBackupFilePath(filePath: string): string {
  return `${filePath}.bak`;
}

async function writeToDisk(
  filePath: string,
  data: string | Uint8Array | Uint8Array[],
  encoding?: BufferEncoding,
  mode?: number,
): Promise<void> {
  const file = await open(filePath, "w", mode);
  try {
    await writeFile(file, data, encoding);
    await file.sync();
  } finally {
    await file.close();
  }
}
