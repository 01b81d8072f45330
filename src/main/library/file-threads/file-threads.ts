import { fromDiskPath, toDiskPath } from "@retrovane/node-kit/disk-names";
import { retryWhileHeld } from "@retrovane/node-kit/held-files";
import { type FileVersion, findFile } from "../find-file.ts";
import { isPathWithin, resolveLinks } from "../path-relations.ts";
import { FileThreadPool } from "./file-thread-pool.ts";
import type {
  FileContent,
  HashAlgorithm,
  PackedContent,
  Task,
  TransferredContent,
  UnpackTask,
} from "./thread-work.ts";

/** Such files take no time worth mentioning, and must not wait for those that do. */
export const quickByteLength = 1024 * 1024;
const transferReportMs = 100;
const quickThreads = new FileThreadPool(2);
const patientThreads = new FileThreadPool(3);

export interface ListedFile {
  filePath: string;
  version: FileVersion;
}

/** Of the file's first bytes; give its size for the whole file. */
export async function hashFile(
  filePath: string,
  byteLength: number,
  algorithm: HashAlgorithm = "sha1",
): Promise<string> {
  const task: Task = { kind: "read", path: toDiskPath(filePath), byteLength, algorithm };
  return (await readContent(task, byteLength)).hash;
}

/** Reads all of it: a disk may fail in the middle of a file. */
export async function isReadable(filePath: string): Promise<boolean> {
  try {
    const file = await findFile(filePath);
    if (file) await hashFile(filePath, file.size);
    return file !== undefined;
  } catch {
    return false;
  }
}

/** Makes the copy's folder, too. Fails when the file is still being written. */
export function copyAndHashFile(
  filePath: string,
  copyPath: string,
  byteLength: number,
): Promise<FileContent> {
  return readContent({ kind: "copy", path: toDiskPath(filePath), copyPath }, byteLength);
}

/**
 * Every regular file below a folder, or those with one of the extensions. Links are not followed; a
 * folder that can't be read has no files.
 */
export async function listFilesWithin(
  folderPath: string,
  {
    extensions,
    includesEmptyFolders,
    leftOutFolderPath,
  }: {
    extensions?: ReadonlySet<string>;
    includesEmptyFolders?: boolean;
    leftOutFolderPath?: string;
  } = {},
): Promise<ListedFile[]> {
  const pathWithoutLinks = await resolveLinks(folderPath);
  const leftOutPath = leftOutFolderPath ? await resolveLinks(leftOutFolderPath) : "";
  if (leftOutPath && isPathWithin(pathWithoutLinks, leftOutPath)) return [];
  const answers = await patientThreads.run({
    kind: "list",
    extensions,
    includesEmptyFolders,
    path: toDiskPath(folderPath),
    pathWithoutLinks: toDiskPath(pathWithoutLinks),
    leftOutPath: toDiskPath(leftOutPath),
  });
  return answers
    .flatMap((answer) => ("files" in answer ? answer.files : []))
    .map(({ path, version }) => ({
      filePath: typeof path === "string" ? path : fromDiskPath(path),
      version,
    }));
}

/**
 * For many at a time, each of which would take longer to ask of the system from here. Makes the new
 * place's folder; an empty folder there gives way.
 */
export async function renameFile(filePath: string, newPath: string): Promise<void> {
  await retryWhileHeld(() => quickThreads.run({ kind: "rename", path: filePath, newPath }));
}

/** The copy gets the file's date. */
export async function duplicateFile(
  filePath: string,
  copyPath: string,
  { mtimeMs, size }: FileVersion,
): Promise<void> {
  const threads = size <= quickByteLength ? quickThreads : patientThreads;
  await threads.run({ kind: "duplicate", path: filePath, copyPath, modifiedMs: mtimeMs });
}

/** Thousands of files take long. Never fails. */
export async function removeFolder(folderPath: string): Promise<void> {
  await patientThreads.run({ kind: "remove", path: folderPath }).catch(() => {});
}

export interface Transfer {
  filePath: string;
  /** Where the part begins. */
  start: number;
  byteLength: number;
  destination?: { filePath: string; start: number };
  /** Told of more bytes now and then. */
  onBytes?: (byteLength: number) => void;
}

/** Reads a part of a file, and writes it into another one if there is a destination. */
export async function transferBytes(transfer: Transfer): Promise<TransferredContent> {
  const { byteLength, destination, filePath, onBytes, start } = transfer;
  const progress = new SharedArrayBuffer(Float64Array.BYTES_PER_ELEMENT);
  const done = new Float64Array(progress);
  let told = 0;
  const tell = () => {
    const count = done[0] ?? 0;
    if (count > told) onBytes?.(count - told);
    told = count;
  };
  const threads = byteLength <= quickByteLength ? quickThreads : patientThreads;
  const timer = setInterval(tell, transferReportMs);
  try {
    const [answer] = await threads.run({
      kind: "transfer",
      path: toDiskPath(filePath),
      start,
      byteLength,
      destination: destination && { path: destination.filePath, start: destination.start },
      progress,
    });
    tell();
    if (answer && "transferred" in answer) return answer.transferred;
  } finally {
    clearInterval(timer);
  }
  throw new Error("The file can't be read.");
}

/** What an archive holds of a small file, or of bytes. Fails when the file changes meanwhile. */
export async function packFile(
  name: string,
  source: { bytes: Uint8Array } | { filePath: string },
): Promise<PackedContent> {
  const [answer] = await quickThreads.run({
    kind: "pack",
    name,
    ...("bytes" in source
      ? { path: "", bytes: source.bytes }
      : { path: toDiskPath(source.filePath) }),
  });
  if (answer && "packed" in answer) return answer.packed;
  throw new Error("The file can't be read.");
}

/** For entries of no more than `quickByteLength`, packed and unpacked. Makes the file's folder, too. */
export async function unpackFile(task: Omit<UnpackTask, "kind">): Promise<TransferredContent> {
  const [answer] = await quickThreads.run({ ...task, kind: "unpack" });
  if (answer && "transferred" in answer) return answer.transferred;
  throw new Error("The file can't be read.");
}

async function readContent(task: Task, byteLength: number): Promise<FileContent> {
  const threads = byteLength <= quickByteLength ? quickThreads : patientThreads;
  const [answer] = await threads.run(task);
  if (answer && "content" in answer) return answer.content;
  throw new Error("The file can't be read.");
}
