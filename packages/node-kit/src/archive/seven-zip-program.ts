import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { access, chmod, constants, open } from "node:fs/promises";
import path from "node:path";
import type { Readable } from "node:stream";
import sevenZip from "7zip-bin";
import { toDiskPath } from "../disk-names.ts";

export interface SevenZipOutput {
  succeeded: boolean;
  bytes: Buffer;
  /** There was more than the limit. */
  truncated: boolean;
}

/** Entry paths are given as the archive stores them. */
export function createSevenZipArguments(
  command: "l" | "x",
  switches: readonly string[],
  archivePath: string,
  storedEntryPaths: readonly string[] = [],
): string[] {
  return [
    command,
    ...switches,
    // Names are names: neither patterns, nor switches, nor (as plain arguments would be) list files.
    "-spd",
    ...storedEntryPaths.map((entryPath) => `-i!${entryPath}`),
    "-sccUTF-8",
    // An empty password: the program would ask for one on the terminal, and wait for ever.
    "-p",
    "--",
    path.resolve(archivePath),
  ];
}

export async function captureSevenZipOutput(
  args: readonly string[],
  limit: { bytes: number; stopThere: boolean },
): Promise<SevenZipOutput> {
  const { child, output } = await startSevenZip(args);
  const chunks: Buffer[] = [];
  let room = limit.bytes;
  let truncated = false;
  output.on("data", (chunk: Buffer) => {
    chunks.push(chunk.subarray(0, room));
    truncated ||= chunk.length > room;
    room -= Math.min(room, chunk.length);
    if (truncated && limit.stopThere) child.kill();
  });
  const succeeded = await waitForSuccess(child);
  return {
    succeeded: succeeded || (truncated && limit.stopThere),
    bytes: Buffer.concat(chunks),
    truncated,
  };
}

export async function startSevenZip(
  args: readonly string[],
): Promise<{ child: ChildProcess; output: Readable }> {
  // A program's arguments are text: a file whose name is none is handed over open.
  const archivePath = toDiskPath(args.at(-1) ?? "");
  const openArchive = typeof archivePath === "string" ? undefined : await open(archivePath);
  const textArgs = openArchive ? [...args.slice(0, -1), "/dev/fd/3"] : args;
  try {
    const child = spawn(await prepareProgram(), textArgs, {
      env: { ...process.env, LC_ALL: process.platform === "darwin" ? "en_US.UTF-8" : "C.UTF-8" },
      stdio: ["ignore", "pipe", "ignore", openArchive?.fd],
      windowsHide: true,
    });
    // Fails here when there is no such program, so that nobody waits for a process that never was.
    await once(child, "spawn");
    return { child, output: child.stdout as Readable };
  } finally {
    // Nobody waits for this: a quick program would end before its output is listened to.
    openArchive?.close().catch(() => {});
  }
}

export async function waitForSuccess(child: ChildProcess): Promise<boolean> {
  const [exitCode] = await once(child, "close");
  return exitCode === 0;
}

/** Programs can't run from inside the application's packed archive; they lie unpacked beside it. */
export function resolveSevenZipBinaryPath(packagedPath = sevenZip.path7za): string {
  return packagedPath.replace(/(?<=[/\\]app\.asar)(?=[/\\])/, ".unpacked");
}

let preparedProgram: Promise<string> | undefined;

/** Package managers may drop the mark that makes the file a program. */
function prepareProgram(): Promise<string> {
  preparedProgram ??= (async () => {
    const programPath = resolveSevenZipBinaryPath();
    await access(programPath, constants.X_OK).catch(() =>
      chmod(programPath, 0o755).catch(() => {}),
    );
    return programPath;
  })();
  return preparedProgram;
}
