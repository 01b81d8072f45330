import { readFileSync, readlinkSync, rmSync } from "node:fs";
import path from "node:path";
import { explainFailure } from "@retrovane/node-kit/system-reason";

const lockNames = ["SingletonLock", "SingletonSocket", "SingletonCookie"];

/**
 * A browser that was killed leaves its lock behind. Under another host name the next one takes that
 * for a program on another computer, and asks the user in place of opening its window.
 */
export function removeStaleBrowserLock(profileFolder: string): void {
  const owner = readLockOwner(path.join(profileFolder, "SingletonLock"));
  if (owner === null || isBrowserOf(profileFolder, owner)) return;
  try {
    for (const name of lockNames) rmSync(path.join(profileFolder, name), { force: true });
  } catch (error) {
    throw explainFailure(error as Error, `Nothing can be written to ${profileFolder}`);
  }
}

/** The lock is a link to "<host>-<process id>"; Windows has none. */
function readLockOwner(lock: string): number | null {
  try {
    const target = readlinkSync(lock);
    return Number(target.slice(target.lastIndexOf("-") + 1));
  } catch {
    return null;
  }
}

function isBrowserOf(profileFolder: string, processId: number): boolean {
  try {
    process.kill(processId, 0);
    if (process.platform !== "linux") return true;
    return readFileSync(`/proc/${processId}/cmdline`, "utf8").includes(profileFolder);
  } catch {
    return false;
  }
}
