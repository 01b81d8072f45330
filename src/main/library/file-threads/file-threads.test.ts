/*
 * Tests the thread's code directly with replaced modules, and the folder listing and the pool with
 * real worker threads, on a temporary file made anew for each test.
 */
import { EventEmitter } from "node:events";
import fs from "node:fs";
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { FileThreadPool } from "./file-thread-pool.ts";
import { listFilesWithin } from "./file-threads.ts";
import { type Task, workInThread } from "./thread-work.ts";

/**
 * 3,000 is no multiple of 251, so a part that lands in the wrong place changes the content.
 */
const content = Buffer.from(Array.from({ length: 10_000 }, (_, index) => index % 251));
let folderPath: string;
let filePath: string;

beforeEach(async () => {
  folderPath = await mkdtemp(path.join(tmpdir(), "retrovane-threads-"));
  filePath = path.join(folderPath, "Game.gb");
  await writeFile(filePath, content);
});

afterEach(() => rm(folderPath, { recursive: true }));

it("copies a file whole from a disk that hands it out in parts", async () => {
  const parentPort = Object.assign(new EventEmitter(), { postMessage: vi.fn() });
  // Gives at most 3,000 bytes a call, so the 10,000 bytes take four reads, the last one of 1,000.
  const readSync = (
    file: number,
    buffer: Buffer,
    start: number,
    length: number,
    position: number,
  ) => fs.readSync(file, buffer, start, Math.min(length, 3_000), position);
  const modules: Record<string, unknown> = {
    "node:fs": { ...fs, readSync },
    "node:worker_threads": { parentPort },
  };
  const getBuiltinModule = process.getBuiltinModule;
  const spy = vi
    .spyOn(process, "getBuiltinModule")
    .mockImplementation((name: string) => modules[name] ?? getBuiltinModule(name));
  // It fetches its modules once, at the start, so the spy can go before the task arrives.
  workInThread();
  spy.mockRestore();

  const copyPath = path.join(folderPath, "copy", "Game.gb");
  // `emit` calls the listener synchronously, so the copy is finished when it returns.
  parentPort.emit("message", [{ kind: "copy", path: filePath, copyPath }] satisfies Task[]);

  expect(await readFile(copyPath)).toEqual(content);
});

it("lists files under the paths that others have for them, also in a drive's root", async () => {
  const files = await listFilesWithin(folderPath + path.sep);
  expect(files.map((file) => file.filePath)).toEqual([filePath]);
});

it("fails what a thread was doing when it ends, and goes on in another one", async () => {
  const pool = new FileThreadPool(1);
  // Without a path, `Buffer.from` throws outside the `try` in `run`, which ends the thread instead
  // of sending an error answer. The pool's limit of one puts both tasks in that thread.
  const endingTask = { kind: "read" } as Task;
  const task: Task = { kind: "read", path: filePath, byteLength: content.length };

  const results = await Promise.allSettled([pool.run(endingTask), pool.run(task)]);

  expect(results.map(({ status }) => status)).toEqual(["rejected", "rejected"]);
  expect(await pool.run(task)).toHaveLength(1);
});
