/*
 * Replaces a file by writing a temporary one beside it and renaming that over the target. Both
 * writers go through replaceFile and differ in the step that keeps the previous content: one
 * copies it as it is, the other only when it parses as JSON. readJsonFileWithBackup is the
 * counterpart that uses the copy.
 */
import { randomUUID } from "node:crypto";
import { copyFile, mkdir, open, readFile, rename, rm } from "node:fs/promises";
import path from "node:path";

export interface AtomicWriteOptions {
  /** Keep the previous content under the same name with ".bak" appended. */
  backup?: boolean;
  encoding?: BufferEncoding;
}

/** The file holds either its old or its complete new content at every moment. */
export async function writeFileAtomically(
  filePath: string,
  data: string | Uint8Array,
  options: AtomicWriteOptions | BufferEncoding = {},
): Promise<void> {
  // A bare string is the encoding, and the backup is then still made.
  const { backup = true, encoding } = typeof options === "string" ? { encoding: options } : options;
  await replaceFile(filePath, data, encoding, async () => {
    if (backup) await copyFile(filePath, createBackupFilePath(filePath));
  });
}

export async function writeJsonFileAtomically(filePath: string, value: unknown): Promise<void> {
  await replaceFile(filePath, JSON.stringify(value, null, 2), "utf8", async () => {
    // A broken file must not push out the good copy that a read would fall back to.
    await readJsonFile(filePath);
    await copyFile(filePath, createBackupFilePath(filePath));
  });
}

export async function readJsonFileWithBackup(filePath: string): Promise<unknown> {
  try {
    return await readJsonFile(filePath);
  } catch {
    // When the backup fails too, the caller gets its error and not the one of the main file.
    return await readJsonFile(createBackupFilePath(filePath));
  }
}

export async function readJsonFile(filePath: string): Promise<unknown> {
  return JSON.parse(await readFile(filePath, "utf8"));
}

export function createBackupFilePath(filePath: string): string {
  return `${filePath}.bak`;
}

async function replaceFile(
  filePath: string,
  data: string | Uint8Array,
  encoding: BufferEncoding | undefined,
  keepPrevious: () => Promise<void>,
): Promise<void> {
  const directoryPath = path.dirname(filePath);
  // It has to be in the same folder, because a rename can't cross file systems. The random part
  // keeps simultaneous writes apart.
  const temporaryPath = path.join(
    directoryPath,
    `.${path.basename(filePath)}.${process.pid}.${Date.now()}.${randomUUID()}.tmp`,
  );
  await mkdir(directoryPath, { recursive: true });
  try {
    const file = await open(temporaryPath, "w");
    try {
      await file.writeFile(data, encoding);
      // Without this, a power cut after the rename could leave the final name with incomplete
      // content.
      await file.sync();
    } finally {
      await file.close();
    }
    // This comes before the rename, which removes the old content. Failure is ignored, since a
    // first write has nothing to copy.
    await keepPrevious().catch(() => {});
    await rename(temporaryPath, filePath);
  } catch (error) {
    await rm(temporaryPath, { force: true }).catch(() => {});
    throw error;
  }
}
