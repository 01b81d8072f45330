import { availableParallelism } from "node:os";
import { Worker } from "node:worker_threads";
import { fromDiskPath, toDiskPath } from "../disk-names.ts";
import type { FileVersion } from "../find-file.ts";
import { isPathWithin, resolveLinks } from "../path-relations.ts";
import { type Answer, type FileContent, type Task, workInThread } from "./thread-work.ts";

export interface ListedFile {
  filePath: string;
  version: FileVersion;
}

export function readFileContent(filePath: string): Promise<FileContent> {
  return readContent({ kind: "read", path: toDiskPath(filePath) });
}

/** SHA-1 of the file, or of its first bytes. */
export async function hashFile(filePath: string, byteLength?: number): Promise<string> {
  return (await readContent({ kind: "read", path: toDiskPath(filePath), byteLength })).hash;
}

/** Makes the copy's folder, too. Fails when the file is still being written. */
export function copyAndHashFile(filePath: string, copyPath: string): Promise<FileContent> {
  return readContent({ kind: "copy", path: toDiskPath(filePath), copyPath });
}

/**
 * Every regular file below a folder, or those with one of the extensions. Links are not followed; a
 * folder that can't be read has no files.
 */
export async function listFilesWithin(
  folderPath: string,
  {
    extensions,
    leftOutFolderPath,
  }: { extensions?: ReadonlySet<string>; leftOutFolderPath?: string } = {},
): Promise<ListedFile[]> {
  const pathWithoutLinks = await resolveLinks(folderPath);
  const leftOutPath = leftOutFolderPath ? await resolveLinks(leftOutFolderPath) : "";
  if (leftOutPath && isPathWithin(pathWithoutLinks, leftOutPath)) return [];
  const answers = await runTask({
    kind: "list",
    extensions,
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

async function readContent(task: Task): Promise<FileContent> {
  const [answer] = await runTask(task);
  if (answer && "content" in answer) return answer.content;
  throw new Error("The file can't be read.");
}

const threadCount = Math.min(4, availableParallelism());
const threads: FileThread[] = [];

function runTask(task: Task): Promise<Answer[]> {
  const idle = threads.find((thread) => thread.taskCount === 0);
  if (!idle && threads.length < threadCount) threads.push(new FileThread());
  const [thread] = threads.toSorted((a, b) => a.taskCount - b.taskCount);
  return (thread as FileThread).run(task);
}

interface PendingTask {
  answers: Answer[];
  resolve(answers: Answer[]): void;
  reject(error: Error): void;
}

/** Reads and copies files, and leaves the process free for everything else. */
class FileThread {
  /** Answers come in the order of the tasks. */
  private readonly pending: PendingTask[] = [];
  private readonly worker = new Worker(`const __name = (value) => value; (${workInThread})()`, {
    eval: true,
  });

  constructor() {
    this.worker.on("message", (answer: Answer) => this.handleAnswer(answer));
    this.worker.unref();
  }

  get taskCount(): number {
    return this.pending.length;
  }

  run(task: Task): Promise<Answer[]> {
    this.worker.ref();
    this.worker.postMessage(task);
    return new Promise((resolve, reject) => this.pending.push({ answers: [], resolve, reject }));
  }

  private handleAnswer(answer: Answer): void {
    const task = this.pending[0];
    task?.answers.push(answer);
    if ("files" in answer && !answer.isLastPart) return;
    this.pending.shift();
    if (this.pending.length === 0) this.worker.unref();
    if ("error" in answer) {
      task?.reject(Object.assign(new Error(answer.error.message), answer.error));
    } else {
      task?.resolve(task.answers);
    }
  }
}
