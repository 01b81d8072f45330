import type { FileVersion } from "../find-file.ts";

/** Bytes where the path is no text. */
type DiskPath = string | Uint8Array;

export type HashAlgorithm = "sha1" | "sha256";

export type Task =
  /** The file's first bytes. */
  | { kind: "read"; path: DiskPath; byteLength: number; algorithm?: HashAlgorithm }
  | { kind: "copy"; path: DiskPath; copyPath: string }
  /** Makes the new place's folder; an empty folder there gives way. */
  | { kind: "rename"; path: DiskPath; newPath: string }
  /** A file with its date, without reading it where the disk can share it. */
  | { kind: "duplicate"; path: DiskPath; copyPath: string; modifiedMs: number }
  /** A whole folder. */
  | { kind: "remove"; path: DiskPath }
  /** Makes an archive's entry of a small file, or of bytes; `name` is for errors. */
  | { kind: "pack"; path: DiskPath; bytes?: Uint8Array; name: string }
  | UnpackTask
  | TransferTask
  | ListTask;

/** Reads a part of a file, and may write it into another one. */
export interface TransferTask {
  kind: "transfer";
  path: DiskPath;
  start: number;
  byteLength: number;
  /** Position 0 stands for a new file. */
  destination?: { path: string; start: number };
  /** A `Float64Array` of one number: the bytes that are done. */
  progress: SharedArrayBuffer;
}

/** Reads a small entry of an archive, and may write it into a new file. */
export interface UnpackTask {
  kind: "unpack";
  path: DiskPath;
  /** Where the entry's data begins. */
  start: number;
  byteLength: number;
  isDeflated: boolean;
  /** Once it is unpacked. */
  size: number;
  destination?: { path: string; modifiedAt: Date };
}

/** For every regular file below a folder. */
export interface ListTask {
  kind: "list";
  path: DiskPath;
  pathWithoutLinks: DiskPath;
  /** A folder without links; empty when none is left out. */
  leftOutPath: DiskPath;
  /** In lower case; absent for all. */
  extensions?: ReadonlySet<string>;
  /** Adds the folders in which nothing lies. */
  includesEmptyFolders?: boolean;
}

export interface FileContent {
  /** SHA-1 where no other was asked for. */
  hash: string;
  /** What the file was while it was read. */
  version: FileVersion;
  /** What the copy is, if one was made. */
  copyVersion?: FileVersion;
}

export interface TransferredContent {
  /** CRC-32. */
  checksum: number;
  sha256: string;
}

export interface PackedContent extends TransferredContent {
  data: Uint8Array;
  isDeflated: boolean;
  /** Absent for bytes. */
  modifiedAt?: Date;
  /** Before it was packed. */
  size: number;
}

export interface FoundFile {
  path: DiskPath;
  version: FileVersion;
}

export type Answer =
  | { isDone: true }
  | { content: FileContent }
  | { transferred: TransferredContent }
  | { packed: PackedContent }
  | { files: FoundFile[]; isLastPart: boolean }
  | { error: { code?: string; message: string } };

/** Runs in a thread. It gets there as text, so that it can use nothing from around it. */
export function workInThread(): void {
  const { isUtf8 } = process.getBuiltinModule("node:buffer");
  const { createHash } = process.getBuiltinModule("node:crypto");
  const fs = process.getBuiltinModule("node:fs");
  const path = process.getBuiltinModule("node:path");
  const { parentPort } = process.getBuiltinModule("node:worker_threads");
  const { crc32, deflateRawSync, inflateRawSync } = process.getBuiltinModule("node:zlib");
  const chunk = Buffer.allocUnsafe(1024 * 1024);
  const filesPerAnswer = 1_000;
  /** What shrinks less is stored as it is. */
  const worthwhileRatio = 0.95;

  /** Answers to quick tasks go together, like the tasks. */
  const longestDelayMs = 5;
  let unsentAnswers: Answer[] = [];
  let lastSentMs = 0;

  const sendAnswers = () => {
    parentPort?.postMessage(unsentAnswers);
    unsentAnswers = [];
    lastSentMs = performance.now();
  };

  const send = (answer: Answer, isQuick = false) => {
    unsentAnswers.push(answer);
    if (!isQuick || performance.now() - lastSentMs > longestDelayMs) sendAnswers();
  };

  /** Leaves a file that fits into the chunk whole in there, also when a disk hands it out in parts. */
  const hash = (file: number, byteLength: number, algorithm: HashAlgorithm = "sha1"): string => {
    const digest = createHash(algorithm);
    for (let position = 0; position < byteLength; ) {
      const start = position % chunk.length;
      const wanted = Math.min(chunk.length - start, byteLength - position);
      const bytesRead = fs.readSync(file, chunk, start, wanted, position);
      if (bytesRead === 0) throw new Error("The file has become shorter.");
      digest.update(chunk.subarray(start, start + bytesRead));
      position += bytesRead;
    }
    return digest.digest("hex");
  };

  const withFile = <Result>(filePath: Buffer | string, use: (file: number) => Result): Result => {
    const file = fs.openSync(filePath, "r");
    try {
      return use(file);
    } finally {
      fs.closeSync(file);
    }
  };

  const getVersion = ({ ctimeMs, mtimeMs, size }: FileVersion) => ({ ctimeMs, mtimeMs, size });

  const read = (sourcePath: Buffer, byteLength: number, algorithm?: HashAlgorithm): FileContent =>
    withFile(sourcePath, (file) => {
      const version = getVersion(fs.fstatSync(file));
      return { hash: hash(file, byteLength, algorithm), version };
    });

  const copy = (sourcePath: Buffer, copyPath: string): FileContent => {
    fs.mkdirSync(path.dirname(copyPath), { recursive: true });
    return withFile(sourcePath, (file) => {
      const version = getVersion(fs.fstatSync(file));
      const isSmall = version.size <= chunk.length;
      // Shares the disk space with the source where the file system can.
      if (!isSmall) fs.copyFileSync(sourcePath, copyPath, fs.constants.COPYFILE_FICLONE);
      const content = isSmall
        ? hash(file, version.size)
        : withFile(copyPath, (copied) => hash(copied, version.size));
      if (isSmall) fs.writeFileSync(copyPath, chunk.subarray(0, version.size));
      const { mtimeMs, size } = fs.fstatSync(file);
      if (size !== version.size || mtimeMs !== version.mtimeMs) {
        throw new Error(`The file changed while it was copied: ${sourcePath}`);
      }
      return { copyVersion: getVersion(fs.statSync(copyPath)), hash: content, version };
    });
  };

  const transfer = (task: TransferTask): TransferredContent => {
    const { byteLength, destination, path: sourcePath, start } = task;
    const progress = new Float64Array(task.progress);
    // Into the middle of a file that is there, or into a new one.
    const target = destination && fs.openSync(destination.path, destination.start > 0 ? "r+" : "w");
    const sha256 = createHash("sha256");
    let checksum = 0;
    try {
      withFile(Buffer.from(sourcePath), (file) => {
        for (let done = 0; done < byteLength; ) {
          const wanted = Math.min(chunk.length, byteLength - done);
          const bytesRead = fs.readSync(file, chunk, 0, wanted, start + done);
          if (bytesRead === 0) throw new Error("The file has become shorter.");
          const part = chunk.subarray(0, bytesRead);
          sha256.update(part);
          checksum = crc32(part, checksum);
          for (let written = 0; destination && target !== undefined && written < bytesRead; ) {
            const position = destination.start + done + written;
            written += fs.writeSync(target, part, written, bytesRead - written, position);
          }
          done += bytesRead;
          progress[0] = done;
        }
      });
    } finally {
      if (target !== undefined) fs.closeSync(target);
    }
    return { checksum, sha256: sha256.digest("hex") };
  };

  const duplicate = (sourcePath: Buffer, copyPath: string, modifiedSeconds: number) => {
    fs.mkdirSync(path.dirname(copyPath), { recursive: true });
    fs.copyFileSync(sourcePath, copyPath, fs.constants.COPYFILE_FICLONE);
    fs.utimesSync(copyPath, modifiedSeconds, modifiedSeconds);
  };

  const rename = (sourcePath: Buffer, newPath: string) => {
    fs.mkdirSync(path.dirname(newPath), { recursive: true });
    // An empty folder would be in the way on some systems.
    if (fs.statSync(newPath, { throwIfNoEntry: false })?.isDirectory()) {
      try {
        fs.rmdirSync(newPath);
      } catch {}
    }
    fs.renameSync(sourcePath, newPath);
  };

  const describe = (content: Uint8Array): TransferredContent => ({
    checksum: crc32(content),
    sha256: createHash("sha256").update(content).digest("hex"),
  });

  const readSettledFile = (sourcePath: Buffer, name: string) =>
    withFile(sourcePath, (file) => {
      const before = fs.fstatSync(file);
      const content = fs.readFileSync(file);
      const { ctimeMs, mtimeMs } = fs.fstatSync(file);
      const isSettled =
        content.length === before.size && ctimeMs === before.ctimeMs && mtimeMs === before.mtimeMs;
      if (!isSettled) throw new Error(`The file changed while it was read: ${name}`);
      return { content, modifiedAt: before.mtime };
    });

  const pack = (sourcePath: Buffer, name: string, bytes?: Uint8Array): PackedContent => {
    const { content, modifiedAt } = bytes
      ? { content: bytes, modifiedAt: undefined }
      : readSettledFile(sourcePath, name);
    const deflated = deflateRawSync(content);
    const isDeflated = deflated.length < content.length * worthwhileRatio;
    // Without the rest of the memory that it is a part of.
    const data = new Uint8Array(isDeflated ? deflated : content);
    return { ...describe(content), data, isDeflated, modifiedAt, size: content.length };
  };

  const unpack = (task: UnpackTask): TransferredContent => {
    const { byteLength, destination, isDeflated, path: sourcePath, size, start } = task;
    const data = chunk.subarray(0, byteLength);
    withFile(Buffer.from(sourcePath), (file) => {
      for (let done = 0; done < byteLength; ) {
        const bytesRead = fs.readSync(file, data, done, byteLength - done, start + done);
        if (bytesRead === 0) throw new Error("The file has become shorter.");
        done += bytesRead;
      }
    });
    const content = isDeflated ? inflateRawSync(data, { maxOutputLength: size + 1 }) : data;
    if (content.length !== size) throw new Error("The archive's entry has another size.");
    if (destination) {
      fs.mkdirSync(path.dirname(destination.path), { recursive: true });
      fs.writeFileSync(destination.path, content);
      fs.utimesSync(destination.path, destination.modifiedAt, destination.modifiedAt);
    }
    return describe(content);
  };

  const list = ({ extensions, includesEmptyFolders, leftOutPath, ...task }: ListTask): void => {
    // A drive's root ends with a separator already. Latin-1 keeps every byte as it is.
    const join = (folderPath: Buffer, name: Buffer) =>
      Buffer.from(path.join(folderPath.toString("latin1"), name.toString("latin1")), "latin1");
    const leftOut = Buffer.from(leftOutPath);
    const isWanted = (name: Buffer) =>
      !extensions || extensions.has(path.extname(name.toString("latin1")).slice(1).toLowerCase());
    const shown = (entryPath: Buffer) => (isUtf8(entryPath) ? entryPath.toString() : entryPath);
    let files: FoundFile[] = [];
    const folders = [
      { folderPath: Buffer.from(task.path), withoutLinks: Buffer.from(task.pathWithoutLinks) },
    ];
    for (let folder = folders.pop(); folder; folder = folders.pop()) {
      if (folder.withoutLinks.equals(leftOut)) continue;
      let entries: import("node:fs").Dirent<Buffer>[] = [];
      try {
        entries = fs.readdirSync(folder.folderPath, { encoding: "buffer", withFileTypes: true });
      } catch {}
      if (includesEmptyFolders && entries.length === 0) {
        const version = { ctimeMs: 0, mtimeMs: 0, size: 0 };
        files.push({ path: shown(folder.folderPath), version });
      }
      for (const entry of entries) {
        const entryPath = join(folder.folderPath, entry.name);
        if (entry.isDirectory()) {
          folders.push({
            folderPath: entryPath,
            withoutLinks: join(folder.withoutLinks, entry.name),
          });
        } else if (entry.isFile() && isWanted(entry.name)) {
          try {
            files.push({ path: shown(entryPath), version: getVersion(fs.statSync(entryPath)) });
          } catch {}
        }
      }
      if (files.length < filesPerAnswer) continue;
      send({ files, isLastPart: false });
      files = [];
    }
    send({ files, isLastPart: true });
  };

  const run = (task: Task) => {
    const taskPath = Buffer.from(task.path);
    try {
      if (task.kind === "list") {
        list(task);
      } else if (task.kind === "transfer") {
        send({ transferred: transfer(task) }, task.byteLength <= chunk.length);
      } else if (task.kind === "pack") {
        send({ packed: pack(taskPath, task.name, task.bytes) }, true);
      } else if (task.kind === "unpack") {
        send({ transferred: unpack(task) }, true);
      } else if (task.kind === "rename") {
        rename(taskPath, task.newPath);
        send({ isDone: true }, true);
      } else if (task.kind === "duplicate") {
        duplicate(taskPath, task.copyPath, task.modifiedMs / 1000);
        send({ isDone: true }, true);
      } else if (task.kind === "remove") {
        fs.rmSync(taskPath.toString(), { force: true, recursive: true });
        send({ isDone: true });
      } else {
        const content =
          task.kind === "copy"
            ? copy(taskPath, task.copyPath)
            : read(taskPath, task.byteLength, task.algorithm);
        send({ content }, content.version.size <= chunk.length);
      }
    } catch (error) {
      const { code, message } = error as NodeJS.ErrnoException;
      send({ error: { code, message } });
    }
  };

  parentPort?.on("message", (tasks: Task[]) => {
    lastSentMs = performance.now();
    for (const task of tasks) run(task);
    if (unsentAnswers.length > 0) sendAnswers();
  });
}
