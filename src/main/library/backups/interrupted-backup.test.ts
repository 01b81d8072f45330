/*
 * Kills a real library process in the middle of an export or an import and checks what is left on
 * the disk. Before each test a library of 40 games is written and exported once. The child process
 * and the test take turns by messages: the child reports that it is ready, is told to go on, and
 * reports again when it is done, so a kill can be aimed at the work between the last two.
 */
import type { ChildProcess } from "node:child_process";
import { randomBytes } from "node:crypto";
import { once } from "node:events";
import { readdir, rm } from "node:fs/promises";
import path from "node:path";
import {
  createTestFolder,
  readFiles,
  type TestFiles,
  writeFiles,
} from "@retrovane/node-kit/testing/test-files";
import { beforeEach, expect, it } from "vitest";
import { forkLibraryProcess } from "../../../../tests/library-process/fork-library.ts";
import { interruptEvenly } from "../../../../tests/library-process/interrupt-evenly.ts";
import { DesktopBackupArchiveCodec } from "./backup-archive-codec.ts";

const gameCount = 40;
const programPath = path.resolve("tests/library-process/back-up.ts");

let folder: string;
let archivePath: string;
let library: TestFiles;

beforeEach(async () => {
  folder = await createTestFolder();
  archivePath = path.join(folder, "backups", "All.rvbackup");
  library = {};
  // Random ROMs don't compress, so the archive holds about 2.4 MB (40 times 60,000 bytes) and
  // takes time to write.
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
  // A neighbour of the archive, which must still be there at the end.
  await writeFiles(folder, { "backups/nothing": "" });
  await run("export", "old");
});

/**
 * Resolves when the child has sent its first message, before the work begins.
 */
async function start(action: "export" | "import", profile: string): Promise<ChildProcess> {
  const profileFolder = path.join(folder, profile);
  const program = await forkLibraryProcess(programPath, profileFolder, action, archivePath);
  await once(program, "message");
  return program;
}

/**
 * Resolves with the child's next message, which it sends after being told to go on.
 */
async function work(program: ChildProcess): Promise<void> {
  program.send("go on");
  await once(program, "message");
}

async function run(action: "export" | "import", profile: string): Promise<void> {
  const program = await start(action, profile);
  await work(program);
  program.kill();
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
  await interruptEvenly(10, 1, async () => ({
    start: () => start("export", "old"),
    work,
    // Whatever the moment of the kill, a complete archive must lie at the path.
    check: () => codec.readAndValidateArchive(archivePath),
  }));
  await run("export", "old");
  // After an export that ran to its end, no partial file of the killed ones may remain.
  expect(await readdir(path.dirname(archivePath))).toEqual(["All.rvbackup", "nothing"]);
}, 600_000);

it('completes an import after "kill -9" at ten moments, and doubles nothing', async () => {
  const expected = await readLibrary("old");
  await run("import", "first");
  expect(await readLibrary("first")).toEqual(expected);
  let profileCount = 0;
  await interruptEvenly(10, 5, async () => {
    profileCount += 1;
    // A profile for each call, so that no import finds what another one brought.
    const profile = `new ${profileCount}`;
    return {
      start: async () => {
        await rm(path.join(folder, profile), { force: true, recursive: true });
        return start("import", profile);
      },
      work,
      check: async () => {
        // The second import starts from what the killed one left; equality shows that nothing is
        // missing and no file was added twice.
        await run("import", profile);
        expect(await readLibrary(profile)).toEqual(expected);
      },
    };
  });
}, 600_000);
