/*
 * Runs the check against a live process and a temporary profile folder: the lock may go only when
 * its process id no longer belongs to a program started with that folder.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, readdir, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import path from "node:path";
import { expect, test } from "vitest";
import { removeStaleBrowserLock } from "./stale-browser-lock.ts";

test.runIf(process.platform === "linux")(
  "only the lock of a browser that is gone is removed",
  async () => {
    const folder = await mkdtemp(path.join(tmpdir(), "retrovane-browser-"));
    const lockedBy = async (processId: number | undefined) => {
      await symlink(`other-host-${processId}`, path.join(folder, "SingletonLock"));
      await writeFile(path.join(folder, "SingletonCookie"), "");
      removeStaleBrowserLock(folder);
      const left = await readdir(folder);
      for (const name of left) await rm(path.join(folder, name));
      return left;
    };
    // The folder is passed as an argument only so that it shows in the command line of the
    // process.
    const running = spawn(process.execPath, ["-e", "setInterval(() => {}, 1000)", folder]);
    await once(running, "spawn");
    expect(await lockedBy(running.pid)).toHaveLength(2);
    running.kill("SIGKILL");
    await once(running, "exit");
    expect(await lockedBy(running.pid)).toEqual([]);
    // This process is alive, but its command line lacks the folder, so a reused process id doesn't
    // keep the lock.
    expect(await lockedBy(process.pid)).toEqual([]);
    await rm(folder, { recursive: true });
  },
);
