import type { ChildProcess } from "node:child_process";
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { readdir, rm } from "node:fs/promises";
import path from "node:path";
import { setTimeout as delay } from "node:timers/promises";
import {
  createTestFolder,
  readFiles,
  type TestFiles,
  writeFiles,
} from "@retrovane/node-kit/testing/test-files";
import { beforeEach, expect, it } from "vitest";
import { forkLibraryProcess } from "../../../../tests/library-process/fork-library.ts";
import { DesktopBackupArchiveCodec } from "./backup-archive-codec.ts";

const momentCount = 10;
const gameCount = 40;
const programPath = path.resolve("tests/library-process/back-up.ts");

let folder: string;
let archivePath: string;
let library: TestFiles;

beforeEach(async () => {
  folder = await createTestFolder();
  archivePath = path.join(folder, "backups", "All.rvbackup");
  library = {};
  for (let number = 0; number < gameCount; number += 1) {
    const id = randomBytes(20).toString("hex");
    Object.assign(library, {
      [`roms/${id}/Game ${number}.gba`]: randomBytes(60_000),
      [`core-data/saves/mgba/${id}/battery.srm`]: `battery ${number}`,
      [`save-states/${id}/mgba/slot-1.ss`]: `slot ${number}`,
      [`screenshots/${id}/one.png`]: `screenshot ${number}`,
    });
  }
  await writeFiles(path.join(folder, "old", "managed-library"), library);
  await writeFiles(folder, { "backups/nothing": "" });
  await run(await start("export", "old"));
});

async function start(action: "export" | "import", profile: string): Promise<ChildProcess> {
  const program = forkLibraryProcess(programPath, path.join(folder, profile), action, archivePath);
  await once(program, "message");
  return program;
}

async function run(program: ChildProcess): Promise<number> {
  const startedAt = performance.now();
  program.send("go on");
  await once(program, "message");
  program.kill();
  return performance.now() - startedAt;
}

async function interrupt(program: ChildProcess, afterMs: number): Promise<void> {
  const exited = once(program, "exit");
  program.send("go on");
  await delay(afterMs);
  program.kill("SIGKILL");
  await exited;
}

/** What belongs to the user, without what the library keeps for itself. */
async function readLibrary(profile: string): Promise<Record<string, string>> {
  const files = await readFiles(path.join(folder, profile, "managed-library"));
  return Object.fromEntries(
    Object.entries(files).filter(([name]) => !/^(?:metadata|preferences)/.test(name)),
  );
}

it('keeps the former backup through "kill -9" at ten moments of the next', async () => {
  const codec = new DesktopBackupArchiveCodec();
  const durationMs = await run(await start("export", "old"));
  for (let moment = 0; moment < momentCount; moment += 1) {
    await interrupt(await start("export", "old"), (durationMs * moment) / momentCount);
    await codec.readAndValidateArchive(archivePath);
  }
  await run(await start("export", "old"));
  expect(await readdir(path.dirname(archivePath))).toEqual(["All.rvbackup", "nothing"]);
}, 600_000);

it('completes an import after "kill -9" at ten moments, and doubles nothing', async () => {
  const expected = await readLibrary("old");
  const durationMs = await run(await start("import", "first"));
  expect(await readLibrary("first")).toEqual(expected);
  for (let moment = 0; moment < momentCount; moment += 1) {
    await interrupt(await start("import", "new"), (durationMs * moment) / momentCount);
    await run(await start("import", "new"));
    expect(await readLibrary("new")).toEqual(expected);
    await rm(path.join(folder, "new"), { recursive: true });
  }
}, 600_000);
